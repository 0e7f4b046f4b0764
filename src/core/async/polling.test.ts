import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCall } from "../testing";
import { startPolling, usePolling } from "./polling";
import { renderHook } from "./testing";

const ask = vi.fn();
const take = vi.fn();
let stop: () => void;
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("document", Object.assign(new EventTarget(), { visibilityState: "visible" }));
  vi.stubGlobal("navigator", { onLine: true });
  ask.mockReset().mockResolvedValue("due");
  take.mockReset();
  stop = startPolling({ firstAfterMs: 4000, everyMs: 60_000, events: ["changed"], ask, take });
});
afterEach(() => {
  stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("asks after a while, every minute and when the user comes back, but never offline", async () => {
  await pass(3.9);
  expect(ask).not.toHaveBeenCalled();
  await pass(0.1);
  await pass(56);
  expect(take.mock.calls).toEqual([["due"], ["due"]]);

  for (const type of ["focus", "online", "changed"]) {
    window.dispatchEvent(new Event(type));
    await pass(0);
  }
  document.dispatchEvent(new Event("visibilitychange"));
  await pass(0);
  expect(take).toHaveBeenCalledTimes(6);

  Object.assign(navigator, { onLine: false });
  await pass(120);
  expect(ask).toHaveBeenCalledTimes(6);
});

test("one question at a time; a failure is silent, and an answer after the end is dropped", async () => {
  ask.mockRejectedValueOnce(new Error("offline"));
  await pass(4);
  const { promise, answer } = createCall();
  ask.mockReturnValueOnce(promise);
  window.dispatchEvent(new Event("focus"));
  window.dispatchEvent(new Event("online"));
  expect(ask).toHaveBeenCalledTimes(2);
  stop();
  answer("due");
  await pass(120);
  window.dispatchEvent(new Event("focus"));
  expect(ask).toHaveBeenCalledTimes(2);
  expect(take).not.toHaveBeenCalled();
});

test.each([
  { options: {}, hidden: true, onLine: true, times: 0 },
  { options: { whileHidden: true }, hidden: true, onLine: true, times: 2 },
  { options: { whileOffline: true }, hidden: false, onLine: false, times: 3 },
  { options: { onReturn: false }, hidden: false, onLine: true, times: 1 },
])("of clock, focus and a change of visibility: %j", async ({ options, hidden, onLine, times }) => {
  stop();
  Object.assign(document, { hidden });
  Object.assign(navigator, { onLine });
  stop = startPolling({ everyMs: 1000, ask, ...options });
  await pass(1);
  window.dispatchEvent(new Event("focus"));
  await pass(0);
  document.dispatchEvent(new Event("visibilitychange"));
  expect(ask).toHaveBeenCalledTimes(times);
});

const useWatch = ({ key, label }: { key: number; label: string }) =>
  usePolling({ key, everyMs: 1000, ask, take: (answer) => take(label, answer) });

test("the hook keeps its pace through renders, and drops the answer to an earlier key", async () => {
  stop();
  const watch = await renderHook(useWatch, { key: 1, label: "first" });
  await pass(0.6);
  await watch.render({ key: 1, label: "second" });
  await pass(0.4);
  expect(take.mock.calls).toEqual([["second", "due"]]);

  const { promise, answer } = createCall();
  ask.mockReturnValueOnce(promise);
  await pass(1);
  await watch.render({ key: 2, label: "third" });
  answer("late");
  await pass(1);
  await watch.unmount();
  await pass(5);
  expect(take.mock.calls.slice(1)).toEqual([["third", "due"]]);
});
