import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ApiError } from "../api";
import { memoryStorage } from "../testing";
import { sendLater, sendWhenOnline } from "./sendWhenOnline";

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("localStorage", memoryStorage({ token: "t" }));
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const UNANSWERED = new ApiError("网络连接失败");

test("a save without an answer is tried less and less often, at least once a minute, and told of once", () => {
  const told: boolean[] = [];
  const send = vi.fn(() => void told.push(sendLater("page", UNANSWERED)));
  sendWhenOnline("page", send);
  send();
  vi.advanceTimersByTime(5000 + 10_000 + 20_000 + 40_000);
  expect(send).toHaveBeenCalledTimes(5);
  vi.advanceTimersByTime(10 * 60_000);
  expect(send).toHaveBeenCalledTimes(15);
  expect(told.filter(Boolean)).toHaveLength(1);
});

test.each([
  ["what the server refused", () => sendLater("page", new ApiError("内容过长", { status: 400 }))],
  [
    "what the next page has taken over",
    () => sendLater("page", UNANSWERED) && sendWhenOnline("page", () => {}),
  ],
  ["what nobody is signed in for", () => sendLater("page", UNANSWERED) && localStorage.removeItem("token")],
])("%s is not sent again", (_, end) => {
  const send = vi.fn();
  sendWhenOnline("page", send);
  end();
  vi.advanceTimersByTime(10 * 60_000);
  expect(send).not.toHaveBeenCalled();
});
