import { createHook } from "node:async_hooks";

/** Counts the callbacks of the event loop, microtasks among them. Each is a turn, so no two requests share one. */
let turn = 0;
let isChecking = false;

/**
 * For tests: from now on a database refuses a second write of one turn outside a transaction, since a kill between the
 * two would leave half of a change.
 */
export function refuseLoneWrites() {
  if (isChecking) return;
  isChecking = true;
  createHook({ before: () => void turn++ }).enable();
}

/** One for each database, which calls it at every write outside a transaction. */
export function createLoneWriteCheck() {
  let last = -1;
  return () => {
    if (isChecking && last === turn)
      throw new Error("A second write of one turn wants a transaction around both");
    last = turn;
  };
}
