import { afterEach, expect, test, vi } from "vitest";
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
