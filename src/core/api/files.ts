import { ApiError, authorizedFetch, readRecord } from "./request";

/** Raises the server's own text, else the given one, for an answer that is not OK. */
export async function expectOk(response: Response, failure: string): Promise<Response> {
  if (response.ok) return response;
  const { error } = await readRecord(response);
  throw new ApiError(typeof error === "string" && error ? error : failure);
}

/**
 * Posts a form with files. It goes past `request`: there is no time-out, a refusal signs nobody out, and
 * cached answers stay.
 */
export function postForm(path: string, fields: Record<string, string | Blob>, init?: RequestInit) {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  return authorizedFetch(path, { ...init, method: "POST", body: form });
}
