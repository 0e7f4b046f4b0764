import { expect, test } from "vitest";
import { createTurns } from "./createTurns";

// Five pieces of work share two places, and the odd ones throw.
test("whoever came last is next, and one that fails leaves no place taken", async () => {
  const inTurn = createTurns(2);
  const begun: number[] = [];
  const all = [1, 2, 3, 4, 5].map((name) =>
    inTurn(async () => {
      begun.push(name);
      await new Promise(setImmediate);
      if (name % 2) throw new Error("stop");
    }),
  );
  await Promise.allSettled(all);
  // 1 and 2 start at once while 3, 4 and 5 wait; each place given back goes to the latest one
  // waiting, so 5 begins first.
  expect(begun).toEqual([1, 2, 5, 4, 3]);
});
