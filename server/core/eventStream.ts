import type { Context } from "hono";
import { streamSSE } from "hono/streaming";
import type { Backend } from "./backend";
import { bearerToken, createSessions } from "./sessions";

/** Events that are stored before anybody hears of them. */
interface StoredEvents<Event> {
  /** Those above a sequence, in order. */
  after(sequence: number): Event[];
  /** Asked each time that all stored events are out, with the last one that this stream has sent. */
  isOver(last: Event | undefined): boolean;
  /** Calls `wake` when there may be more. Gives what ends that. */
  watch(wake: () => void): () => void;
}

/** Proxies close a connection that stays silent. */
const KEEP_ALIVE_MS = 15_000;

/**
 * Answers with the events above the query's `after`, and then with each new one. Both come from the store, so there
 * is no gap between replaying and following, and a slow reader holds nothing in memory. It ends with its sign-in.
 */
export function eventStream<Event extends { sequence: number }>(
  backend: Backend,
  context: Context,
  events: StoredEvents<Event>,
  isSignedIn: () => unknown = () => createSessions(backend).find(bearerToken(context)),
) {
  const start = Number(context.req.query("after")) || 0;

  const response = streamSSE(context, async (stream) => {
    let wake = () => {};
    const stopWatching = events.watch(() => wake());
    const keepAlive = setInterval(
      () => (isSignedIn() ? stream.write(":\n\n") : wake()),
      KEEP_ALIVE_MS,
    ).unref();
    stream.onAbort(() => wake());
    try {
      let last: Event | undefined;
      while (!stream.aborted && isSignedIn()) {
        const unsent = events.after(last?.sequence ?? start);
        if (unsent.length > 0) {
          last = unsent.at(-1);
          await stream.write(unsent.map((event) => `data: ${JSON.stringify(event)}\n\n`).join(""));
        } else if (events.isOver(last)) return;
        else await new Promise<void>((resolve) => (wake = resolve));
      }
    } finally {
      stopWatching();
      clearInterval(keepAlive);
    }
  });
  // A browser that may cache an answer lets a second tab wait for the first one's.
  response.headers.set("Cache-Control", "no-store");
  response.headers.set("X-Accel-Buffering", "no");
  return response;
}
