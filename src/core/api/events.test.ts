/*
 * Checks how the stream readers cope with awkward cuts, an early stop and input that is no event.
 * Each stream is built in memory with one chunk per piece, so a test decides exactly where the
 * cuts fall.
 */
import { expect, it } from "vitest";
import { readChatEvents, readServerSentEvents } from "./events";

const streamOf = (pieces: (string | Uint8Array<ArrayBuffer>)[]) =>
  new ReadableStream<Uint8Array<ArrayBuffer>>({
    start(controller) {
      for (const piece of pieces) {
        controller.enqueue(typeof piece === "string" ? new TextEncoder().encode(piece) : piece);
      }
      controller.close();
    },
  });

async function collect(events: AsyncIterable<unknown>): Promise<unknown[]> {
  const all: unknown[] = [];
  for await (const event of events) all.push(event);
  return all;
}

/**
 * Three bytes in UTF-8: cut after the first, neither part can be decoded alone.
 */
const character = new TextEncoder().encode("好");

it.each([
  ["line ends cut between CR and LF", ['data: {"n":1}\r', "\n\r", "\ndata: 2\r\n\r\n"], [{ n: 1 }, 2]],
  ["several data lines", ["id: 4\ndata: [1,\ndata:2]\n\n"], [[1, 2]]],
  ["events without data", [": ping\n\nevent: end\nid: 5\n\ndata: 1\n\n"], [1]],
  ["a character cut in two", ['data: "', character.slice(0, 1), character.slice(1), '"\n\n'], ["好"]],
  ["an end inside an event", ["data: 1\n\ndata: 2\n"], [1]],
])("reads %s", async (_, pieces, events) => {
  expect(await collect(readServerSentEvents(new Response(streamOf(pieces))))).toEqual(events);
});

it("leaves the body free when the reader stops early", async () => {
  const response = new Response(streamOf(["data: 1\n\ndata: 2\n\n"]));
  for await (const event of readServerSentEvents(response)) {
    expect(event).toBe(1);
    break;
  }
  // `break` ends the generators down to `readText`, whose `finally` releases the lock.
  expect(response.body?.locked).toBe(false);
});

it("refuses an answer that is no stream", async () => {
  // A generator runs nothing until its first `next()`, so the call alone would not throw.
  await expect(readServerSentEvents(new Response("{}", { status: 500 })).next()).rejects.toThrow(
    "事件流连接失败",
  );
});

it("passes over what is no chat event and reads on after [DONE]", async () => {
  const pieces = [
    "data: 1\n\ndata: {oops\n\nevent: note\ndata: 2\n\ndata: [DONE]\n",
    "\n data: 3\n\ndata: 4",
  ];
  // 2 is missing because its block starts with `event:`; 4 counts although no blank line closes
  // it, unlike in `readServerSentEvents`.
  expect(await collect(readChatEvents(streamOf(pieces)))).toEqual([1, 3, 4]);
});
