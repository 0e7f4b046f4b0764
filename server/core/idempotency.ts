import type { Context } from "hono";
import type { Backend } from "./backend";
import type { Stored } from "./data";
import { defineKind } from "./kinds";

interface UsedKey extends Stored {
  scope: string;
  key: string;
  record_id: number;
}
const USED_KEY = defineKind<UsedKey>("idempotency_key");

interface Write<T> {
  /** Keeps the keys of different writes apart, such as the name of the kind. Stored. */
  scope: string;
  /** Gives the id of what it made. */
  write(): number;
  find(id: number): T | undefined;
}

export const idempotencyKey = (context: Context) => context.req.header("Idempotency-Key");

/**
 * Clients that got no answer send a write again under the same key. They get what was made the first time, for as
 * long as `find` finds it. Without a key every call writes.
 */
export function writeOnce<T>(
  { data }: Backend,
  user: number,
  key: string | undefined,
  { scope, write, find }: Write<T>,
): T {
  const keys = data.collection(USED_KEY);
  return data.transaction(() => {
    const used = key
      ? keys.list(user).findLast((each) => each.key === key && each.scope === scope)
      : undefined;
    const known = used && find(used.record_id);
    if (known) return known;
    const record_id = write();
    if (key) keys.insert(user, { scope, key, record_id });
    const made = find(record_id);
    if (!made) throw new Error(`The new ${scope} ${record_id} is not found`);
    return made;
  });
}
