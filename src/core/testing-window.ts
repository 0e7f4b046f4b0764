import { vi } from "vitest";
import { startBackend } from "../../server/testing";
import { clearRequestCache } from "./api";
import { memoryStorage } from "./testing";

type Fault = {
  pattern: RegExp;
  until?: Promise<void>;
  isCut?: boolean;
  neverArrives?: boolean;
  answerLost?: boolean;
};

/** A window without pages before the real backend, with a clock and a network in the test's hands. */
export function createTestWindow() {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const backend = startBackend(new Date());
  const me = backend.enter("chenyu");
  /** The writes that were sent: "PUT /notes/7 {…}". */
  const writes: string[] = [];
  const messages: string[] = [];
  let faults: Fault[] = [];
  let underWay = 0;

  async function send(url: string, init: RequestInit): Promise<Response> {
    const { method = "GET", body } = init;
    const line = [method, url.slice("/api".length), body].filter(Boolean).join(" ");
    const fault = faults.find(({ pattern }) => pattern.test(line));
    faults = faults.filter((other) => other !== fault);
    if (method !== "GET") writes.push(line);
    if (fault?.isCut) throw new TypeError("Failed to fetch");
    if (fault?.neverArrives) await new Promise(() => {});
    const response = await backend.app.request(url, init);
    await fault?.until;
    if (fault?.answerLost) throw new TypeError("Failed to fetch");
    return response;
  }

  vi.stubGlobal("localStorage", memoryStorage({ token: me.token }));
  vi.stubGlobal("sessionStorage", memoryStorage());
  vi.stubGlobal("window", Object.assign(new EventTarget(), { confirm: vi.fn(() => true), prompt: vi.fn() }));
  vi.stubGlobal("document", Object.assign(new EventTarget(), { hidden: false }));
  vi.stubGlobal("requestAnimationFrame", (callback: () => void) => callback());
  vi.stubGlobal("fetch", (url: string, init: RequestInit) => {
    underWay++;
    return send(url, init).finally(() => underWay--);
  });
  clearRequestCache();

  /** Lets time pass until every request that is not held has its answer. */
  async function pass(milliseconds = 0) {
    await vi.advanceTimersByTimeAsync(milliseconds);
    for (let calm = 0; calm < 4; calm = underWay > held ? 0 : calm + 1)
      await new Promise((resolve) => setImmediate(resolve));
  }
  let held = 0;

  return {
    me,
    writes,
    messages,
    pass,
    /** The next request that fits finds no network. */
    cut: (pattern: RegExp) => void faults.push({ pattern, isCut: true }),
    /** The next request that fits neither arrives nor fails. */
    stall(pattern: RegExp) {
      faults.push({ pattern, neverArrives: true });
      held += 1;
    },
    /** The next request that fits does its work, but nobody hears of it. */
    loseAnswer: (pattern: RegExp) => void faults.push({ pattern, answerLost: true }),
    /** The next request that fits is answered, or loses its answer, when the function it gives is called. */
    hold(pattern: RegExp, answerLost = false) {
      let release = () => {};
      const until = new Promise<void>((resolve) => {
        release = resolve;
      });
      faults.push({ pattern, until, answerLost });
      held += 1;
      return async () => {
        held -= 1;
        release();
        await pass();
      };
    },

    /** After what its pages still do at their end, which needs the window. */
    async close() {
      await pass();
      backend.close();
      vi.useRealTimers();
      vi.unstubAllGlobals();
    },
  };
}
