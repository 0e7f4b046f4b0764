/*
 * Runs the reload budget against fake timers and stubbed browser globals, with a limit of two
 * reloads. Version, route and storage are replaced before each test, so no marker carries over
 * from one test to the next.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { memoryStorage } from "@/core/testing";
import { clearRecoveryMarkers, consumeRecoveryBudget, recoveryKey } from "./budget";

beforeEach(() => {
  vi.useFakeTimers();
  // The stub answers any selector with this version, which then shows up in the keys.
  vi.stubGlobal("document", { querySelector: () => ({ content: "13.28.1" }) });
  vi.stubGlobal("location", { hash: "#/todos?view=week" });
  vi.stubGlobal("sessionStorage", memoryStorage());
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const reload = () => consumeRecoveryBudget(recoveryKey("asset"), 2);

test("five quiet minutes after the last reload the budget is whole again", () => {
  expect(reload()).toBe(true);
  vi.advanceTimersByTime(4 * 60_000);
  expect(reload()).toBe(true);
  vi.advanceTimersByTime(4 * 60_000);
  expect(reload()).toBe(false);
  // The refused attempt at minute 8 wrote nothing, so the window still counts from minute 4. At
  // minute 9 exactly five minutes have passed, which is no longer inside it.
  vi.advanceTimersByTime(60_000);
  expect([reload(), reload(), reload()]).toEqual([true, true, false]);
});

test("every route has a budget of its own, given back after a stable load", () => {
  expect([reload(), reload(), reload()]).toEqual([true, true, false]);
  vi.stubGlobal("location", { hash: "" });
  expect(recoveryKey("render")).toBe("render-recovery:13.28.1:#/");
  expect(reload()).toBe(true);
  clearRecoveryMarkers();
  expect([reload(), reload()]).toEqual([true, true]);
  vi.stubGlobal("location", { hash: "#/todos?view=week" });
  expect(reload()).toBe(false);
});

test("a damaged marker counts for nothing; without a storage nothing reloads by itself", () => {
  sessionStorage.setItem(recoveryKey("asset"), "{");
  expect(reload()).toBe(true);
  vi.stubGlobal("sessionStorage", undefined);
  expect(reload()).toBe(false);
});
