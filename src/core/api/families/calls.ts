import { type RequestOptions, request } from "../request";

export type Id = number | string;

/** The fields to change; with a revision the server refuses to change a newer record. */
export type Change<Entity> = Partial<Entity> & { expected_revision?: number };

/** Neither read from the request cache nor put into it. */
export const FRESH = { cache: "no-store" } as const;

/** A write that is sent again under the same key gives what the first one made. */
export const underKey = (key?: string) => (key ? { headers: { "Idempotency-Key": key } } : undefined);

const write =
  (method: string) =>
  <Answer = unknown>(path: string, body?: object, options?: RequestOptions) =>
    request<Answer>(path, { ...options, method, body: JSON.stringify(body) });

export const get = <Answer = unknown>(path: string, options?: RequestOptions) =>
  request<Answer>(path, options);
export const post = write("POST");
export const put = write("PUT");
export const patch = write("PATCH");
export const remove = write("DELETE");

type QueryValue = string | number | boolean | null | undefined;

/** Every member as a form-encoded key, in the given order. */
export function members(values: Record<string, QueryValue>): string {
  const given = Object.entries(values).filter(([, value]) => value !== undefined);
  return new URLSearchParams(given.map(([key, value]) => [key, String(value)])).toString();
}

/** A query of those keys that have a value; empty, 0 and false count as none. */
export function query(values: Record<string, QueryValue>): string {
  const text = members(Object.fromEntries(Object.entries(values).filter(([, value]) => value)));
  return text && `?${text}`;
}

/** Lets `query` write a value that is 0 or false. */
export const evenFalse = (value: QueryValue) =>
  value === undefined || value === null ? undefined : String(value);

/** A query of one key, percent-encoded, or nothing when the value is empty. */
export const encodedQuery = (key: string, value?: string) =>
  value ? `?${key}=${encodeURIComponent(value)}` : "";

/** Waits; a cancellation ends the wait with an "AbortError". */
export function pause(milliseconds: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const cancel = () => {
      clearTimeout(timer);
      reject(new DOMException("Aborted", "AbortError"));
    };
    const timer = setTimeout(() => {
      signal?.removeEventListener("abort", cancel);
      resolve();
    }, milliseconds);
    if (signal?.aborted) cancel();
    else signal?.addEventListener("abort", cancel, { once: true });
  });
}
