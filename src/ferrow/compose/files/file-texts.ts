/** The pictures that stand in the text when they are dropped or pasted there. */
export const INLINE_IMAGE_TYPES = ["image/png", "image/jpeg", "image/gif", "image/webp"];

export const filesWord = (count: number) => (count === 1 ? "file" : "files");

export function fileSymbol(type: string) {
  if (type.includes("pdf")) return "📄";
  if (/excel|spreadsheetml/.test(type)) return "📊";
  // Both "msword" and "wordprocessingml" contain this.
  return type.includes("word") ? "📝" : "📎";
}

const LONGEST_STEM = 22;

/**
 * Cuts only the stem, by code points, and keeps the extension with its dot: "archive.tar.gz" gives
 * "archive.tar" and ".gz". A name without a dot comes back whole, however long.
 */
export function shortFileName(name: string) {
  const dot = name.lastIndexOf(".");
  if (dot < 0) return { stem: name, extension: "" };
  const signs = [...name.slice(0, dot)];
  const stem = signs.slice(0, LONGEST_STEM).join("") + (signs.length > LONGEST_STEM ? "…" : "");
  return { stem, extension: name.slice(dot) };
}
