import { expect, it, vi } from "vitest";
import { createToasts } from "./toasts";

it("shows each message for its own time", () => {
  vi.useFakeTimers();
  const toasts = createToasts();
  const shown = () => toasts.list.getState().map(({ message }) => message);
  toasts.toast("stays", "info", 0);
  toasts.success("undo me", { label: "撤销", onClick() {} });
  toasts.error("failed");
  expect(shown()).toEqual(["stays", "undo me", "failed"]);
  vi.advanceTimersByTime(3000);
  expect(shown()).toEqual(["stays", "undo me"]);
  vi.advanceTimersByTime(3000);
  expect(shown()).toEqual(["stays"]);
  vi.useRealTimers();
});
