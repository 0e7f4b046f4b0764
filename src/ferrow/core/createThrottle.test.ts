import { expect, test, vi } from "vitest";
import { createThrottle } from "./createThrottle";

test("a burst runs at its start and at its end, and nothing runs after a cancel", () => {
  vi.useFakeTimers({ now: 0 });
  const runs: number[] = [];
  const { trigger, cancel } = createThrottle(() => runs.push(Date.now()), 1000);
  for (const pause of [0, 100, 100, 2300, 100]) {
    vi.advanceTimersByTime(pause);
    trigger();
  }
  cancel();
  vi.advanceTimersByTime(5000);
  expect(runs).toEqual([0, 1000, 2500]);
  vi.useRealTimers();
});
