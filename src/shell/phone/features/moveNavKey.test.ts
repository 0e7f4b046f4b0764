/*
 * Checks `moveNavKey` as a pure function on two fixed states: moves that succeed, moves that leave
 * the state alone, and reordering in a full bottom bar. The states are shared between the cases,
 * so a move that changed its input would upset later ones.
 */
import { describe, expect, test } from "vitest";
import { moveNavKey, type NavZone } from "./moveNavKey";

const state = { bottom: ["agent", "todos", "notes"], all: ["mail", "habits", "reading"] };
/**
 * Six keys fill the bottom bar: one more from the other zone is refused with "full", while a move
 * among the six still works.
 */
const full = { bottom: ["agent", "todos", "notes", "mail", "habits", "reading"], all: ["matrix"] };

describe("moveNavKey", () => {
  // Each row gives the key, the zone it goes to and the key whose place it takes, then both zones
  // as expected afterwards.
  test.each<[string, string, NavZone, string | undefined, string[], string[]]>([
    ["forward, lands after the target", "agent", "bottom", "notes", ["todos", "notes", "agent"], state.all],
    ["back, lands before the target", "notes", "bottom", "agent", ["notes", "agent", "todos"], state.all],
    ["to the end of its own zone", "agent", "bottom", undefined, ["todos", "notes", "agent"], state.all],
    [
      "into the other zone, before a tile",
      "mail",
      "bottom",
      "todos",
      ["agent", "mail", "todos", "notes"],
      ["habits", "reading"],
    ],
    [
      "to the end of the other zone",
      "agent",
      "all",
      undefined,
      ["todos", "notes"],
      ["mail", "habits", "reading", "agent"],
    ],
  ])("%s", (_, key, zone, beforeKey, bottom, all) => {
    expect(moveNavKey(state, key, zone, beforeKey)).toEqual({ state: { bottom, all } });
  });

  // The last column is the expected error. It is undefined for a tile dropped on its own place,
  // which changes nothing but is no mistake.
  test.each<[string, Parameters<typeof moveNavKey>, string | undefined]>([
    ["its own place", [state, "todos", "bottom", "todos"], undefined],
    ["no such module", [state, "journal", "bottom"], "invalid"],
    ["a module in both zones", [{ bottom: ["mail"], all: ["mail"] }, "mail", "all"], "invalid"],
    ["a target in the other zone", [state, "agent", "bottom", "mail"], "invalid"],
    ["a full bottom bar", [full, "matrix", "bottom", "agent"], "full"],
  ])("leaves the state alone: %s", (_, move, error) => {
    const result = moveNavKey(...move);
    // `toBe` asks for the very same object, so an equal copy would fail here.
    expect(result.state).toBe(move[0]);
    expect(result.error).toBe(error);
  });

  test("a full bottom bar can still be reordered", () => {
    expect(moveNavKey(full, "reading", "bottom", "agent").state.bottom).toEqual([
      "reading",
      "agent",
      "todos",
      "notes",
      "mail",
      "habits",
    ]);
  });
});
