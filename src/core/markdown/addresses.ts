import { noteImageUrl } from "@/core/api";

/** The trimmed address when a note may link to it or show it, else the empty text. */
export function safeNoteUrl(url: string, image = false): string {
  const address = url.trim();
  if (address.startsWith("/")) return address.startsWith("//") ? "" : address;
  try {
    const { protocol } = new URL(address);
    const accepted = protocol === "http:" || protocol === "https:" || (protocol === "mailto:" && !image);
    return accepted ? address : "";
  } catch {
    return "";
  }
}

/** The path under which an uploaded image is stored, from any address that it is shown or linked by. The mail client has others. */
export function uploadPathOf(url: string): string | undefined {
  const fileName = /(?:^|(?<!\/ferrow\/api)\/)(?:uploads|api\/notes\/images)\/([^/?#]+)(?:$|[?#])/.exec(
    url.trim(),
  )?.[1];
  return fileName && `/uploads/${fileName}`;
}

export function displayImageUrl(url: string): string {
  const path = uploadPathOf(url);
  return path ? noteImageUrl(path) : url;
}
