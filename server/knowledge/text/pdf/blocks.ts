import { asPlainText, fencedCode, tableOfRows } from "../../../core/markdownOf";
import type { Placed } from "./createJoining";
import { LARGER, spaces, type Type } from "./line";
import { tidy } from "./tidy";

const NUMBERED = /^(?:\d{1,2}(?:\.\d{1,2}){0,3}|[A-Z]|[IVX]{1,5})[.、]?\s+\p{L}/u;
const LONGEST_HEADING = 100;
/** The letters of an index are large too, or even in the document's outline. */
export const WORD = /\p{Script=Han}|[\p{L}\p{N}]{2}/u;
/** So many large lines without any text between them head nothing: a chapter and its first sections are fewer. */
const FEWEST_LABELS = 4;

/** Lines that belong together. */
export interface Block {
  kind: "text" | "heading" | "contents" | "code" | "rows" | "table";
  /** A paragraph and a heading are one text, the others one for each line. */
  texts: string[];
  lines: Placed[];
  /** Of a table, each with its cells. */
  rows?: string[][];
}

export function isHeading({ kind, texts: [text = ""], lines }: Block, type: Type) {
  // A wide gap may stand behind its number.
  if (kind !== "text" && !(kind === "rows" && lines.length === 1)) return kind === "heading";
  if (
    lines.length > 3 ||
    text.length > LONGEST_HEADING ||
    /[。；，.,;]$|https?:/.test(text) ||
    !WORD.test(text)
  )
    return false;
  const { size = 0, font = "" } = lines[0] ?? {};
  if (size > type.size * LARGER) return true;
  // A piece of a formula may begin like it.
  const isNumbered = NUMBERED.test(text) && /\p{Script=Han}|\p{L}{3}/u.test(text);
  return size * LARGER > type.size && lines.length === 1 && isNumbered && !type.fonts.has(font);
}

/** The labels of a figure, or the entries of a list in large type. */
export function labelsAmong(blocks: Block[], type: Type): Set<Block> {
  const labels = new Set<Block>();
  let run: Block[] = [];
  function endRun() {
    // The next section may begin right behind a list of them all.
    if (NUMBERED.test(run.at(-1)?.texts[0] ?? "")) run.pop();
    if (run.length >= FEWEST_LABELS) for (const label of run) labels.add(label);
    run = [];
  }
  for (const block of blocks) {
    const isLarge = block.kind !== "heading" && isHeading(block, type);
    if (!isLarge || run[0]?.lines[0]?.size !== block.lines[0]?.size) endRun();
    if (isLarge) run.push(block);
  }
  endRun();
  return labels;
}

function codeOf(texts: string[], lines: Placed[]) {
  const left = lines.reduce((least, line) => Math.min(least, line.left), Number.POSITIVE_INFINITY);
  const longest = lines.reduce((most, line) => (line.spaced.length > most.spaced.length ? line : most));
  const sign = (longest.right - longest.left) / longest.spaced.length;
  const indent = (index: number) => spaces(((lines[index]?.left ?? left) - left) / sign);
  return fencedCode(texts.map((text, index) => text && indent(index) + text).join("\n"));
}

export function writeBlock({ kind, texts, lines, rows }: Block, isTitle: boolean): string {
  if (isTitle) return `## ${texts.join(" ").replace(/\s+/g, " ")}`;
  if (kind === "code") return codeOf(texts, lines);
  if (rows) return tableOfRows(rows);
  if (kind === "rows" && texts.length > 1) return tableOfRows(texts.map((row) => row.split("\t")));
  const text = texts.join("\n");
  // Only a line of its own has cells. In a paragraph, wide gaps come from spreading its lines to the margin.
  return kind === "contents" ? text : asPlainText(lines.length > 1 ? tidy(text.replaceAll("\t", " ")) : text);
}
