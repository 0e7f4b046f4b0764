import { afterEach, expect, test, vi } from "vitest";
import { hasNoAnswer, rpcClient } from ".";
import { rpcFetch } from "./transport";

afterEach(() => {
  vi.unstubAllGlobals();
});

test("an answer that breaks off halfway fails with a text for the user", async () => {
  const body = new ReadableStream({
    start(stream) {
      stream.enqueue(new TextEncoder().encode('{"result":'));
      stream.error(new DOMException("signal timed out", "TimeoutError"));
    },
  });
  vi.stubGlobal("fetch", async () => new Response(body));
  const response = await rpcFetch("/ferrow/api/trpc/mail.get");
  await expect(response.json()).rejects.toThrow("无法连接邮箱服务，请检查网络后重试");
});

test.each([true, false])(
  "a call that fails may have been carried out, if there was a network: %s",
  async (onLine) => {
    const navigator = { onLine };
    vi.stubGlobal("navigator", navigator);
    vi.stubGlobal("fetch", async () => {
      navigator.onLine = !onLine;
      throw new TypeError("Failed to fetch");
    });
    const error = await rpcClient.drafts.isSent.query({ id: "1" }).catch((error) => error);
    expect([error.message, hasNoAnswer(error)]).toEqual(["无法连接邮箱服务，请检查网络后重试", onLine]);
  },
);

test.each([
  ["mail.listUnifiedInbox", '{"q":"after:2027/1/2"}', true],
  ["brain.generateSummary", '{"threadId":"1"}', true],
  ["mail.listUnifiedInbox", '{"q":"","folder":"inbox"}', false],
  ["mail.listThreads", '{"q":"发票 is:unread"}', false],
])("only what speaks of days waits for the browser to tell its zone: %s %s", async (name, body, isTold) => {
  const fetch = vi.fn(async (..._request: [unknown, RequestInit]) => new Response("{}"));
  vi.stubGlobal("fetch", fetch);
  await rpcFetch(`/ferrow/api/trpc/${name}`, { method: "POST", body });
  const accept = new Headers(fetch.mock.calls[0]?.[1].headers).get("Accept");
  expect(accept?.startsWith("*/*;zone=") ?? false).toBe(isTold);
});
