import { asPlainText, fencedCode, tableOfRows } from "../../../core/markdownOf";
import type { Placed } from "./createJoining";
import { LARGER, spaces, type Type } from "./line";

const NUMBERED = /^(?:\d{1,2}(?:\.\d{1,2}){0,3}|[A-Z]|[IVX]{1,5})[.、]?\s+\p{L}/u;
const LONGEST_HEADING = 100;

/** Lines that belong together. */
export interface Block {
  kind: "text" | "heading" | "contents" | "code" | "rows";
  /** A paragraph and a heading are one text, the others one for each line. */
  texts: string[];
  lines: Placed[];
}

export function isHeading({ kind, texts: [text = ""], lines }: Block, type: Type) {
  // A wide gap may stand behind its number.
  if (kind !== "text" && !(kind === "rows" && lines.length === 1)) return kind === "heading";
  if (lines.length > 3 || text.length > LONGEST_HEADING || /[。；，.,;]$/.test(text)) return false;
  const { size = 0, font = "" } = lines[0] ?? {};
  if (size > type.size * LARGER) return true;
  return size * LARGER > type.size && lines.length === 1 && NUMBERED.test(text) && !type.fonts.has(font);
}

function codeOf({ texts, lines }: Block) {
  const left = lines.reduce((least, line) => Math.min(least, line.left), Number.POSITIVE_INFINITY);
  const longest = lines.reduce((most, line) => (line.spaced.length > most.spaced.length ? line : most));
  const sign = (longest.right - longest.left) / longest.spaced.length;
  const indent = (index: number) => spaces(((lines[index]?.left ?? left) - left) / sign);
  return fencedCode(texts.map((text, index) => text && indent(index) + text).join("\n"));
}

export function writeBlock(block: Block, type: Type): string {
  const { kind, texts } = block;
  if (isHeading(block, type)) return `## ${texts.join(" ").replace(/\s+/g, " ")}`;
  if (kind === "code") return codeOf(block);
  if (kind === "rows" && texts.length > 1) return tableOfRows(texts.map((row) => row.split("\t")));
  return kind === "contents" ? texts.join("\n") : asPlainText(texts.join("\n"));
}
