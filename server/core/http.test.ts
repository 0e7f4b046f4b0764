import { ReadableStream } from "node:stream/web";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { Hono } from "hono";
import { expect, test } from "vitest";
import { readBytes } from "./http";

test("a body that comes byte by byte is read whole, and fills no memory on its way", async () => {
  setFlagsFromString("--expose-gc");
  const collect: () => void = runInNewContext("gc");
  function heapUsed() {
    collect();
    return process.memoryUsage().heapUsed;
  }
  const text = "0123456789".repeat(20_000);
  const before = heapUsed();
  let taken = 0;
  async function* bytes() {
    for (const sign of text) yield Buffer.from(sign);
    taken = heapUsed() - before;
  }
  const app = new Hono().post("/", async (context) => context.body(await readBytes(context, text.length)));
  const sent: object = { method: "POST", body: ReadableStream.from(bytes()), duplex: "half" };
  const answer = await app.request("/", sent);
  expect(await answer.text()).toBe(text);
  expect(taken).toBeLessThan(5 * 2 ** 20);
});
