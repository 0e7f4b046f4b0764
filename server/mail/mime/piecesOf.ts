const PIECE_BYTES = 256 * 1024;

/** For work that must pause now and then. */
export function* piecesOf(bytes: Buffer) {
  for (let at = 0; at < bytes.length; at += PIECE_BYTES) yield bytes.subarray(at, at + PIECE_BYTES);
}
