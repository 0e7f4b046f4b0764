/*
 * Checks when a remote image and a rewrite are asked for again after a refusal, and with what
 * result they end. `serverAnswering` replaces `fetch` and notes the moment of each request on a
 * fake clock, so waits of seconds pass at once.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ai } from "./ai";
import { mail } from "./mail";

// Date is faked along with the timers because the noted times are differences of `Date.now()`.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

type Answer = [status: number, retryAfter?: string];

/** Answers in turn, and notes how many milliseconds after the start each request came. */
function serverAnswering(answers: Answer[]) {
  const start = Date.now();
  const times: number[] = [];
  vi.stubGlobal("fetch", async () => {
    // Past the end of the list the status is undefined, which Response takes as 200; a surplus
    // request still shows up as an extra time.
    const [status, retryAfter] = answers[times.length] ?? [];
    times.push(Date.now() - start);
    const headers = new Headers(retryAfter ? { "Retry-After": retryAfter } : {});
    return new Response('{"text":"短"}', { status, headers });
  });
  return times;
}

// Without a usable number of seconds the waits are 400 and then 800 ms, hence requests at 0, 400
// and 1200; the third 429 is final. A wish for 30 seconds is cut to 5.
it.each<[string, Answer[], number[], string | undefined]>([
  ["as long as the server asks", [[429, "2"], [200]], [0, 2000], undefined],
  ["at most five seconds", [[429, "30"], [200]], [0, 5000], undefined],
  [
    "longer each time without a word of the server",
    [[429], [429, "Wed, 21 Oct 2026 07:28:00 GMT"], [429]],
    [0, 400, 1200],
    "图片请求过于频繁，请稍后重试",
  ],
  ["not at all after a time-out", [[504]], [0], "图片加载超时"],
  ["not at all for a missing image", [[404]], [0], "图片加载失败"],
])("waits with a remote image %s", async (_, answers, expectedTimes, failure) => {
  const times = serverAnswering(answers);
  const outcome = mail.loadRemoteImage(9, "k").then(
    () => undefined,
    (error: Error) => error.message,
  );
  await vi.runAllTimersAsync();
  expect(await outcome).toBe(failure);
  expect(times).toEqual(expectedTimes);
});

// The cancel at 100 ms falls within the first wait of 400 ms. Running the remaining timers then
// proves that no second request follows.
it("ends the wait for a remote image when the caller cancels", async () => {
  const times = serverAnswering([[429], [200]]);
  const caller = new AbortController();
  const outcome = mail.loadRemoteImage(9, "k", caller.signal).catch((error: Error) => error.name);
  await vi.advanceTimersByTimeAsync(100);
  caller.abort();
  expect(await outcome).toBe("AbortError");
  await vi.runAllTimersAsync();
  expect(times).toHaveLength(1);
});

// A 502 is tried once more after a second, a 500 not at all.
it.each<[Answer[], number[], object]>([
  [[[502], [200]], [0, 1000], { text: "短" }],
  [[[502], [502]], [0, 1000], { status: 502, message: "服务连接异常，请稍后重试" }],
  [[[500]], [0], { status: 500 }],
])("a rewrite answered %j is asked for at %j ms", async (answers, expectedTimes, result) => {
  const times = serverAnswering(answers.map(([status]) => [status]));
  const outcome = ai.rewrite("长", "短些").catch((error: Error) => error);
  await vi.runAllTimersAsync();
  expect(await outcome).toMatchObject(result);
  expect(times).toEqual(expectedTimes);
});
