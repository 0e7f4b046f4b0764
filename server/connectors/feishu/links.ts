import type { Stored } from "../../core/data";

/** Ties a record of ours to one of Feishu's. It outlives ours, so that what was deleted here does not come back. */
export interface Link<Fields> extends Stored {
  outside_id: string;
  local_id: number;
  /** What both sides last agreed on: a side that differs from it has changed since. */
  agreed: Fields;
}

/** The fields in which `now` differs from `before`. An empty text and none are the same. */
export function changesBetween<Fields extends object>(before: Fields, now: NoInfer<Fields>): Partial<Fields> {
  const changes: Partial<Fields> = {};
  for (const key of Object.keys(before) as (keyof Fields)[]) {
    if ((before[key] || null) !== (now[key] || null)) changes[key] = now[key];
  }
  return changes;
}

export const isEmpty = (changes: object) => Object.keys(changes).length === 0;
