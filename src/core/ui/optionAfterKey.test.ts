import { expect, test } from "vitest";
import { optionAfterKey } from "./optionAfterKey";

test.each([
  ["ArrowDown", 0, 3, false, 1],
  ["ArrowDown", 2, 3, false, 0],
  ["ArrowUp", 0, 3, false, 2],
  ["ArrowDown", 2, 3, true, 2],
  ["ArrowUp", 0, 3, true, 0],
  ["ArrowDown", -1, 3, false, 0],
  ["ArrowUp", -1, 3, false, 2],
  ["ArrowDown", -1, 0, false, undefined],
  ["Home", 1, 3, false, undefined],
])("%s from %i of %i options (stops at the ends: %s) leads to %s", (key, active, count, stops, next) => {
  expect(optionAfterKey(key, active, count, stops)).toBe(next);
});
