import { afterEach, expect, test, vi } from "vitest";
import { createCall } from "../testing";
import { useAction } from "./actions";
import { renderHook, step } from "./testing";

const toast = vi.hoisted(() => ({ error: vi.fn() }));
vi.mock("../ui/toast", () => ({ useToast: () => toast }));

const useSaving = (inline: boolean) => useAction("保存失败", { inline });

afterEach(() => {
  toast.error.mockClear();
  vi.unstubAllGlobals();
});

test("two clicks before a render do the work once", async () => {
  const action = await renderHook(useSaving, false);
  const call = createCall();
  const work = vi.fn(() => call.promise);
  const outcomes: Promise<boolean>[] = [];
  await step(() => outcomes.push(action.now.run(work, 7), action.now.run(work, 8)));
  expect(action.now).toMatchObject({ isBusy: true, busyWith: 7 });
  await step(() => call.answer(null));
  expect(work).toHaveBeenCalledOnce();
  expect(await Promise.all(outcomes)).toEqual([true, false]);
  expect(action.now).toMatchObject({ isBusy: false, busyWith: undefined });
});

test.each([
  { inline: false, reason: new Error("名称已存在"), toasts: ["名称已存在"], error: "" },
  { inline: false, reason: "no text", toasts: ["保存失败"], error: "" },
  { inline: false, reason: new TypeError("Failed to fetch"), toasts: ["保存失败"], error: "" },
  { inline: true, reason: new Error("名称已存在"), toasts: [], error: "名称已存在" },
])("a failure is told once and can be tried again: %j", async ({ inline, reason, toasts, error }) => {
  const action = await renderHook(useSaving, inline);
  const outcomes: Promise<boolean>[] = [];
  await step(() => outcomes.push(action.now.run(() => Promise.reject(reason))));
  expect(action.now).toMatchObject({ isBusy: false, error });
  await step(() => outcomes.push(action.now.run(() => {})));
  expect(await Promise.all(outcomes)).toEqual([false, true]);
  expect(action.now.error).toBe("");
  expect(toast.error.mock.calls.flat()).toEqual(toasts);
});
