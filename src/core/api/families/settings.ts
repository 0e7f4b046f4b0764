import type { RequestOptions } from "../request";
import { encodedQuery, get, put, remove } from "./calls";

/**
 * The user's settings, a flat map from key to text. Writes leave the cached answers alone: who must see a change
 * at once reads with `cache: "no-store"`.
 */
export const settings = {
  get: (prefix?: string, options?: RequestOptions) =>
    get<Record<string, string>>(`/settings${encodedQuery("prefix", prefix)}`, options),
  update: (values: Record<string, string>, options?: RequestOptions) => put("/settings", values, options),
  remove: (key: string) => remove(`/settings/${encodeURIComponent(key)}`),
};
