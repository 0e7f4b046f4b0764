/** What a picture really is, whatever its name or sender claims. */
export function imageFormat(bytes: Buffer): "png" | "jpg" | "gif" | "webp" | "avif" | undefined {
  const text = (from: number, to: number) => bytes.toString("latin1", from, to);
  if (text(0, 8) === "\x89PNG\r\n\x1a\n") return "png";
  if (text(0, 3) === "\xff\xd8\xff") return "jpg";
  if (/^GIF8[79]a$/.test(text(0, 6))) return "gif";
  if (text(0, 4) === "RIFF" && text(8, 12) === "WEBP") return "webp";
  // The brand may stand among the compatible ones, in a box of the length given first.
  if (text(4, 8) === "ftyp" && /avi[fs]/.test(text(8, Math.min(bytes.readUInt32BE(0), 64)))) return "avif";
  return undefined;
}

export const imageType = (format: string) => (format === "jpg" ? "image/jpeg" : `image/${format}`);
