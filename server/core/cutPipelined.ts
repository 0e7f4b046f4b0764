import type { IncomingMessage } from "node:http";
import type { Socket } from "node:net";

/** How much had come over a connection when its last request began. */
const bytesAtLast = new WeakMap<Socket, number>();

/**
 * Ends the connection when a request came in one piece with the one before it, and tells so. Browsers and proxies wait for
 * an answer before they ask on, and of requests in one piece thousands would be worked on at once.
 */
export function cutPipelined({ socket }: IncomingMessage) {
  const isPipelined = bytesAtLast.get(socket) === socket.bytesRead;
  bytesAtLast.set(socket, socket.bytesRead);
  if (!isPipelined) return false;
  socket.destroy();
  // Older versions of Node would still read the rest of the piece, and keep each request in it for a while.
  const { parser } = socket as { parser?: { onIncoming(): number } };
  const STOP = 2;
  if (parser) parser.onIncoming = () => STOP;
  return true;
}
