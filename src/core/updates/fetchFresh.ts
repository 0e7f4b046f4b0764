import { appUrl } from "../host";

/** What the server answers now, past every cache. Failures carry a text for the user. */
export async function fetchFresh<Answer>(
  path: string,
  unavailable: string,
  signal?: AbortSignal,
): Promise<Answer> {
  const response = await fetch(appUrl(path), { cache: "no-store", signal }).catch(() => undefined);
  if (!response) throw new Error("请检查网络连接");
  const answer = response.ok ? await response.json().catch(() => undefined) : undefined;
  if (!answer) throw new Error(unavailable);
  return answer;
}
