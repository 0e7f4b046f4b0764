import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCall } from "../testing";
import { createSaver } from "./createSaver";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("steady typing ends in one save, and a save in between ends the pause", async () => {
  const onPauseEnd = vi.fn();
  const saver = createSaver(onPauseEnd);
  for (let key = 0; key < 3; key++) {
    saver.saveAfter(750);
    await vi.advanceTimersByTimeAsync(749);
  }
  expect(onPauseEnd).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  saver.saveAfter(750);
  await saver.inTurn(async () => {});
  await vi.advanceTimersByTimeAsync(1000);
  expect(onPauseEnd).toHaveBeenCalledOnce();
});

test("saves run one after another, also behind a failure, and the same one waits only once", async () => {
  const saver = createSaver<string>(() => {});
  const [first, second] = [createCall<string>(), createCall<string>()];
  const again = vi.fn(() => second.promise);
  const other = vi.fn(async () => "third");
  const turns = [() => first.promise, again, again, other].map((work) =>
    saver.inTurn(work).catch(() => "failed"),
  );
  const outcome = saver.outcome();
  await vi.advanceTimersByTimeAsync(0);
  expect(again).not.toHaveBeenCalled();
  first.fail();
  await vi.advanceTimersByTimeAsync(0);
  expect(other).not.toHaveBeenCalled();
  second.answer("second");
  expect(await Promise.all(turns)).toEqual(["failed", "second", "second", "third"]);
  expect(await outcome).toBe("third");
  expect(again).toHaveBeenCalledOnce();
  expect(saver.isRunning()).toBe(false);
});

test("after starting over, the old record's saves neither hold up nor touch the new one's", async () => {
  const saver = createSaver<boolean>(() => {});
  const [old, current] = [createCall(), createCall<boolean>()];
  const late = saver.inTurn((isCurrent) => old.promise.then(isCurrent));
  const work = vi.fn(() => current.promise);
  const dropped = saver.inTurn(work);
  saver.startOver();
  saver.inTurn(work);
  expect(work).toHaveBeenCalledOnce();
  old.answer(null);
  expect([await late, await dropped]).toEqual([false, undefined]);
  expect(work).toHaveBeenCalledOnce();
  expect(saver.isRunning()).toBe(true);
});
