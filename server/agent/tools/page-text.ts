import { decodePage } from "../../core/decodeText";

const ENTITIES: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'", nbsp: " " };

function signOf(entity: string, name: string) {
  if (!name.startsWith("#")) return Object.hasOwn(ENTITIES, name) ? (ENTITIES[name] ?? entity) : entity;
  const code = Number(name.replace("#", "0"));
  return code <= 0x10ffff ? String.fromCodePoint(code) : entity;
}

/** The words of a page, for a model to read. Never shown as markup. No pattern here goes over the text twice. */
export function pageText(bytes: Buffer, contentType: string): string {
  const text = decodePage(bytes, contentType);
  if (!contentType.includes("html")) return text;
  return text
    .replace(/<!--[\s\S]*?(?:-->|$)|<(script|style|noscript|svg|template)\b[\s\S]*?(?:<\/\1\s?>|$)/gi, "")
    .replace(/<\/?(?:p|div|br|li|tr|h[1-6]|title|section|article)\b[^<>]*>/gi, "\n")
    .replace(/<[a-z/!][^<>]*>/gi, "")
    .replace(/&(#x[\da-f]{1,6}|#\d{1,7}|[a-z]{2,4});/gi, signOf)
    .replace(/\s+/g, (blanks) => (blanks.includes("\n") ? "\n" : " "))
    .trim();
}
