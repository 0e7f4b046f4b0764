import { createPace } from "./createPace";

/** One buffer of many pieces. Copying tens of megabytes in one go would hold up the server. */
export async function joinPieces(source: Iterable<Uint8Array> | AsyncIterable<Uint8Array>) {
  const pieces: Uint8Array[] = [];
  for await (const piece of source) pieces.push(piece);
  const whole = Buffer.allocUnsafe(pieces.reduce((size, piece) => size + piece.length, 0));
  const pace = createPace();
  let at = 0;
  for (const piece of pieces) {
    if (pace.isDue()) await pace.giveWay();
    whole.set(piece, at);
    at += piece.length;
  }
  return whole;
}
