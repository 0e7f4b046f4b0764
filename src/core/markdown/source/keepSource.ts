import { difference, sharedEnds } from "common/difference";
import { readCellLines } from "../cell-lines";
import { carryOver, type KeepText, type Rewrite } from "./carryOver";
import { findOrigins } from "./findOrigins";
import { keepRow } from "./keepRow";
import { keepSigns } from "./keepSigns";
import { type Line, splitLine, type WrittenBlock } from "./lines";

/** A block of the Markdown that was loaded, and where it stands there. */
export interface SourceBlock extends WrittenBlock {
  from: number;
  to: number;
}

export interface SourceLine extends Line {
  kind: string;
  isFirst: boolean;
  /** What stands between it and the line before. */
  gap: string;
  space: number | undefined;
  /** As it was loaded. None for what only the writer adds: the end of an open code block, a line in an empty one. */
  stored: string | undefined;
  source: Line;
  /** Its text after the latest edit, and the source that this edit made. */
  latest: { text: string; source: string };
}

/** Parts a block from any other. */
const EMPTY_LINE = /\n\s*\n/;
/** Two fences with nothing between them. */
const EMPTY_CODE = /^(`+)(?!`)[^\n]*\n\1[^\n]*$/;

/** In the parts of the written line: a sign that was read as text belongs to the text. */
function splitSource(kind: string, stored: string, written: Line): Line {
  const { indent, sign, text } = splitLine(kind, stored);
  return written.sign ? { indent, sign, text } : { indent, sign: "", text: sign + text };
}

function readLines(markdown: string, blocks: SourceBlock[]): SourceLine[][] {
  let end = 0;
  return blocks.map(({ kind, lines, space, from, to }) => {
    const gap = markdown.slice(end, from);
    const stored = markdown.slice(from, to);
    const storedLines: (string | undefined)[] = stored.split("\n");
    // It is written with an empty line.
    if (kind === "codeBlock" && EMPTY_CODE.test(stored)) storedLines.splice(1, 0, undefined);
    end = to;
    return lines.map((line, at) => {
      const stored = storedLines[at];
      const source = splitSource(kind, stored?.replace(/\r$/, "") ?? line.text, line);
      const latest = { text: line.text, source: source.text };
      return { ...line, kind, space, isFirst: at === 0, gap: at === 0 ? gap : "\n", stored, source, latest };
    });
  });
}

const isSame = (line: Line, old: Line | undefined) =>
  line.text === old?.text && line.indent === old.indent && line.sign === old.sign;

const isSameBlock = ({ lines, space }: WrittenBlock, { lines: old, space: oldSpace }: WrittenBlock) =>
  space === oldSpace &&
  (lines === old || (lines.length === old.length && lines.every((line, at) => isSame(line, old[at]))));

const distance = (text: string, other: string) => {
  const { removed, added } = difference(text, other);
  return removed.length + added.length;
};

/** A line of a paragraph may begin with an escape, which is text in any other block. */
type RewriteLine = (text: string, kind: string) => string;

function keepText(kind: string, origin: SourceLine, text: string, rewriteLine: RewriteLine): string {
  // Other lines have no bars that a row could keep.
  if (kind === "table" && origin.kind !== "table") return text;
  const rewrite: Rewrite = (line) => rewriteLine(line, kind);
  const first = { text: origin.text, source: origin.source.text };
  // An edit may have been undone since.
  const base = distance(first.text, text) < distance(origin.latest.text, text) ? first : origin.latest;
  if (text === base.text) return base.source;
  const keepWith =
    (rewrite: Rewrite): KeepText =>
    (...texts) =>
      carryOver(...texts, rewrite) ?? texts[2];
  let source = text;
  if (kind === "table") {
    const rewriteCell: Rewrite = (cell) => readCellLines(cell).map(rewrite).join("\n");
    source = keepRow(base.source, base.text, text, keepWith(rewriteCell));
  } else if (kind !== "codeBlock") source = keepWith(rewrite)(base.source, base.text, text);
  origin.latest = { text, source };
  return source;
}

interface Neighbours {
  above: WrittenBlock | undefined;
  block: WrittenBlock;
  /** Whether they stood one behind the other. */
  follows: boolean;
}

/** What stands between two blocks, of which the second begins at `place` in the source, and the first near `near`. */
function findGap(old: SourceLine[], place: number, near: number, { above, block, follows }: Neighbours) {
  const origin = old[place]?.isFirst && old[place].space === block.space ? old[place] : undefined;
  if (origin && EMPTY_LINE.test(origin.gap)) return origin.gap;
  if (block.space) return "\n\n".repeat(1 + block.space);
  // The table would take in the line.
  if (above?.kind === "table" && block.lines[0]?.text.includes("|")) return "\n\n";
  if (origin && follows) return origin.gap;
  // New neighbours stand as close together as blocks of their kinds did there.
  const alike = [place, near + 1, near].find((at) => {
    const isLike = old[at]?.isFirst && old[at]?.kind === block.kind && old[at - 1]?.kind === above?.kind;
    return isLike && !EMPTY_LINE.test(old[at]?.gap ?? "");
  });
  return old[alike ?? -1]?.gap ?? "\n\n";
}

/**
 * Gives the way to write any later state of a document that was read from `markdown`: all that was not touched stands
 * as it stood there, byte for byte.
 */
export function keepSource(markdown: string, loaded: SourceBlock[], rewrite: RewriteLine) {
  const loadedLines = readLines(markdown, loaded);

  function keepLines({ kind, lines }: WrittenBlock, origins: (SourceLine | undefined)[]): string[] {
    if (lines.every((line, at) => isSame(line, origins[at])))
      return lines.flatMap(({ text }, at) => origins[at]?.stored ?? (text || []));
    const signs = keepSigns(lines, origins);
    return lines.map(({ text }, at) => {
      const origin = origins[at];
      const ending = origin?.stored?.endsWith("\r") ? "\r" : "";
      return signs[at] + (origin ? keepText(kind, origin, text, rewrite) : text) + ending;
    });
  }

  return (blocks: WrittenBlock[]): string => {
    // The blocks in front of the first change and behind the last stay as one piece each, but for the neighbours.
    const shared = sharedEnds(blocks, loaded, isSameBlock);
    if (shared.start === blocks.length && blocks.length === loaded.length) return markdown;
    const start = Math.max(0, shared.start - 2);
    const end = Math.max(0, shared.end - 1);
    const changed = blocks.slice(start, blocks.length - end);
    const old = loadedLines.slice(start, loaded.length - end).flat();
    const places = findOrigins(
      changed.flatMap(({ lines }) => lines),
      old,
    );
    let written = markdown.slice(0, loaded[start - 1]?.to ?? 0);
    let at = 0;
    /** The last place known so far. */
    let near = -1;
    let above: WrittenBlock | undefined;
    for (const block of changed) {
      const ownPlaces = places.slice(at, at + block.lines.length);
      const origins = ownPlaces.map((place) => old[place ?? -1]);
      const [place = Number.NaN] = ownPlaces;
      const follows = place === near + 1 && (!above || places[at - 1] === near);
      if (above || follows) written += findGap(old, place, near, { above, block, follows });
      at += block.lines.length;
      near = ownPlaces.findLast((known) => known !== undefined) ?? near;
      above = block;
      const lines = keepLines(block, origins);
      const last = block.kind === "codeBlock" ? origins.at(-1) : undefined;
      // A code block that was left open is closed once something follows.
      if (last && last.stored === undefined && at === places.length) lines.pop();
      written += lines.join("\n");
    }
    const hasRest = places.length > 0 && old.length > 0;
    return hasRest ? written + markdown.slice(loaded[loaded.length - end - 1]?.to) : written;
  };
}
