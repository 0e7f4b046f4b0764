import { ApiError } from "./request";

/** The text of a body, piece by piece, with CR LF turned into LF. */
async function* readText(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  // A CR at the end of a piece waits for the LF that may begin the next one.
  let heldBack = "";
  try {
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
      const text = heldBack + decoder.decode(piece.value, { stream: true });
      heldBack = text.endsWith("\r") ? "\r" : "";
      yield text.slice(0, text.length - heldBack.length).replaceAll("\r\n", "\n");
    }
  } finally {
    reader.releaseLock();
  }
}

/** The blocks of text between blank lines, and last what no blank line has closed. */
async function* readBlocks(
  body: ReadableStream<Uint8Array>,
): AsyncGenerator<{ text: string; closed: boolean }> {
  let unfinished = "";
  for await (const piece of readText(body)) {
    const blocks = (unfinished + piece).split("\n\n");
    unfinished = blocks.pop() ?? "";
    for (const text of blocks) yield { text, closed: true };
  }
  yield { text: unfinished, closed: false };
}

/** The JSON payloads of a server-sent event stream, read no faster than the caller asks for them. */
export async function* readServerSentEvents<Event = unknown>(
  response: Response,
  failure = "事件流连接失败",
): AsyncGenerator<Event> {
  if (!response.ok || !response.body) throw new ApiError(failure);
  for await (const { text, closed } of readBlocks(response.body)) {
    const payload = text
      .split("\n")
      .filter((line) => line.startsWith("data:"))
      .map((line) => line.slice("data:".length).trimStart())
      .join("\n");
    if (closed && payload) yield JSON.parse(payload);
  }
}

/** The events of a chat answer. What is no JSON is passed over, the closing "[DONE]" among it. */
export async function* readChatEvents<Event = unknown>(
  body: ReadableStream<Uint8Array>,
): AsyncGenerator<Event> {
  for await (const { text } of readBlocks(body)) {
    const event = text.trim();
    if (!event.startsWith("data: ")) continue;
    let payload: Event;
    try {
      payload = JSON.parse(event.slice("data: ".length));
    } catch {
      continue;
    }
    yield payload;
  }
}
