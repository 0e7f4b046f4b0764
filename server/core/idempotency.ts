import { DAY_MS } from "common/days";
import type { Context } from "hono";
import type { Backend } from "./backend";
import type { Stored } from "./data";
import { defineKind } from "./kinds";

interface UsedKey extends Stored {
  scope: string;
  key: string;
  record_id: number;
  used_at: number;
}
const USED_KEY = defineKind<UsedKey>("idempotency_key");

/** Longer than a phone lies in a drawer with a write that it has not sent. */
const KEPT_MS = 180 * DAY_MS;

interface Write<T> {
  /** Keeps the keys of different writes apart, such as the name of the kind. Stored. */
  scope: string;
  /** Gives the id of what it made. */
  write(): number;
  find(id: number): T | undefined;
  /** Takes what a write brings that comes again: its form may have been edited since the answer that it did not get. */
  change?(known: T): unknown;
}

export const idempotencyKey = (context: Context) => context.req.header("Idempotency-Key");

/**
 * Idempotency keys: clients that got no answer send a write again under the same key. They get what was made the first time, for as
 * long as `find` finds it. Without a key every call writes.
 */
export function writeOnce<T>(
  { data, clock }: Backend,
  user: number,
  key: string | undefined,
  { scope, write, find, change }: Write<T>,
): T {
  const keys = data.collection(USED_KEY);
  return data.transaction(() => {
    const used = key
      ? keys.list(user).findLast((each) => each.key === key && each.scope === scope)
      : undefined;
    const known = used && find(used.record_id);
    if (known) {
      change?.(known);
      return find(used.record_id) ?? known;
    }
    const record_id = write();
    if (key) {
      const now = clock.now().getTime();
      for (const { id, used_at } of keys.list(user)) if (used_at < now - KEPT_MS) keys.remove(user, id);
      keys.insert(user, { scope, key, record_id, used_at: now });
    }
    const made = find(record_id);
    if (!made) throw new Error(`The new ${scope} ${record_id} is not found`);
    return made;
  });
}
