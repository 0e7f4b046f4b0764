import { request } from "../api";

/** Makes a record. Sent again under the same key, as after a lost answer, it makes no second one. */
export const createOnce = <Entity>(path: string, fields: object, key: string) =>
  request<Entity>(path, {
    method: "POST",
    body: JSON.stringify(fields),
    headers: { "Idempotency-Key": key },
  });
