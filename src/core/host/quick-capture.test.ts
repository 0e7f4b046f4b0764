/*
 * Checks that a capture is taken over once, how long its id is remembered, and how captured words
 * join a draft.
 */
import { expect, it, vi } from "vitest";
import { appendCapturedText, isQuickCaptureHandled, markQuickCaptureHandled } from "./quick-capture";

vi.mock(".", () => ({ nativePlugins: { register: () => ({}), isAvailable: () => true } }));
// Taking a capture over dispatches an event on window, so a plain EventTarget is enough here.
vi.stubGlobal("window", new EventTarget());

it("hands a capture over once, and remembers the latest two hundred", () => {
  expect([markQuickCaptureHandled("first"), markQuickCaptureHandled("first")]).toEqual([true, false]);
  // Together with "first" these make 200, the limit; the next id pushes out the oldest alone.
  for (let index = 0; index < 199; index++) markQuickCaptureHandled(`later ${index}`);
  expect(isQuickCaptureHandled("first")).toBe(true);
  markQuickCaptureHandled("one more");
  expect([isQuickCaptureHandled("first"), isQuickCaptureHandled("later 0")]).toEqual([false, true]);
});

it.each([
  ["", " 买牛奶 ", "买牛奶"],
  ["已有", "买牛奶", "已有\n买牛奶"],
  ["已有\n", "买牛奶", "已有\n买牛奶"],
  ["已有", " \n", "已有"],
])("adds to %j the words %j", (draft, words, expected) => {
  expect(appendCapturedText(draft, words)).toBe(expected);
});
