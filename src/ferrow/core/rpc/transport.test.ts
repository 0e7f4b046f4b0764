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
