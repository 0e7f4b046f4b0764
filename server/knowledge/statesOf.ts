import { randomUUID } from "node:crypto";
import type { Stored } from "../core/data";
import { perBackend } from "../core/jobs";

/**
 * Numbers what is shown of records, in the order in which it is first seen. A change gives another record, so whoever
 * has seen all up to a number lacks just what has a higher one.
 */
export const statesOf = perBackend(() => {
  const run = randomUUID();
  const known = new WeakMap<Stored, { workedOut: string; number: number }>();
  let last = 0;

  return {
    name: () => `${run}.${last}`,
    /** 0, and so before all others, for a name from before a restart. */
    numberOf(name: string) {
      const [itsRun, number] = name.split(".");
      return (itsRun === run && Number(number)) || 0;
    },
    /** `workedOut` is what the record is shown with that comes from other records. */
    isAfter(number: number, record: Stored, workedOut: unknown = "") {
      const text = JSON.stringify(workedOut);
      let state = known.get(record);
      if (state?.workedOut !== text) {
        last += 1;
        state = { workedOut: text, number: last };
        known.set(record, state);
      }
      return state.number > number;
    },
  };
});
