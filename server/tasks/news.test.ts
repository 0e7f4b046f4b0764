import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";
import { forgetHeldLists, newsJson } from "./news";

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
});
afterEach(() => server.close());

const [ALICE, BOB] = [1, 2];

/** For tasks that travel as their states, the name of the list and what came. */
function ask(user: number, states: string[], since = ""): [name: string, ...news: unknown[]] {
  const trees = states.map((state) => ({ parts: [Buffer.from(JSON.stringify(state))], state }));
  return JSON.parse(newsJson(server.backend, user, trees, since).toString());
}

test.each([
  ["abc", "abc", [[0, 3]]],
  ["abc", "abxc", [[0, 2], "x", [2, 3]]],
  ["abc", "xbc", ["x", [1, 3]]],
  [
    "abcd",
    "ad",
    [
      [0, 1],
      [3, 4],
    ],
  ],
  [
    "abcd",
    "cdab",
    [
      [2, 4],
      [0, 2],
    ],
  ],
  ["", "ab", ["a", "b"]],
  ["ab", "", []],
])("who has the tasks %j gets of %j what is new", (before, now, news) => {
  const [first] = ask(ALICE, [...before]);
  expect(ask(ALICE, [...now], first).slice(1)).toEqual(news);
  // An answer may have been lost.
  expect(ask(ALICE, [...now], first).slice(1)).toEqual(news);
});

test("all tasks travel to who names no list, another's or one that is no longer held", () => {
  const [mine] = ask(ALICE, ["a"]);
  for (const [user, since] of [
    [ALICE, ""],
    [ALICE, "long-ago"],
    [BOB, mine],
  ] as const)
    expect(ask(user, ["a"], since).slice(1)).toEqual(["a"]);

  forgetHeldLists(server.backend);
  expect(ask(ALICE, ["a"], mine).slice(1)).toEqual(["a"]);

  // The server holds so much and no more, of whomever it is.
  const [old] = ask(ALICE, ["a"]);
  const [large] = ask(BOB, ["b".repeat(9_000_000)]);
  expect(ask(ALICE, ["a"], old).slice(1)).toEqual([[0, 1]]);
  ask(BOB, ["c".repeat(9_000_000)]);
  expect(ask(BOB, ["b".repeat(9_000_000)], large)[1]).toHaveLength(9_000_000);
});
