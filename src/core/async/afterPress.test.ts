import { afterEach, beforeEach, expect, test, vi } from "vitest";

let page: EventTarget;
let afterPress: typeof import("./afterPress").afterPress;

beforeEach(async () => {
  vi.useFakeTimers();
  page = new EventTarget();
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  vi.resetModules();
  ({ afterPress } = await import("./afterPress"));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ["the press that brings the window to the front, until it ends", ["focus", "mousedown"], 0, "mouseup", 0],
  ["in Safari, where it comes first", ["mousedown", "focus"], 0, "mouseup", 0],
  ["a drag that begins so", ["focus", "mousedown"], 0, "dragend", 0],
  ["one whose end never comes", ["focus", "mousedown"], 0, undefined, 5000],
  ["no press in a window that one works in", ["focus", "mousedown"], 1000, undefined, undefined],
  ["no focus without a press", ["focus"], 0, undefined, undefined],
])("news wait for %s", async (_what, events, between, end, wantedMs) => {
  for (const type of events) {
    page.dispatchEvent(new Event(type));
    await vi.advanceTimersByTimeAsync(between);
  }
  const press = afterPress();
  expect(press !== undefined).toBe(wantedMs !== undefined);
  let isOver = false;
  press?.then(() => {
    isOver = true;
  });
  await vi.advanceTimersByTimeAsync(wantedMs ? wantedMs - 1 : 10);
  expect(isOver).toBe(false);
  if (end) page.dispatchEvent(new Event(end));
  await vi.advanceTimersByTimeAsync(10);
  expect(isOver).toBe(press !== undefined);
});
