import { difference, sharedEnds } from "common/difference";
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
  isFirst: boolean;
  /** What stands between it and the line before. */
  gap: string;
  /** As it was loaded. None for the end of a code block that was left open. */
  stored: string | undefined;
  source: Line;
  /** Its text after the latest edit, and the source that this edit made. */
  latest: { text: string; source: string };
}

/** Parts a block from any other. */
const EMPTY_LINE = /\n\s*\n/;

function readLines(markdown: string, blocks: SourceBlock[]): SourceLine[][] {
  let end = 0;
  return blocks.map(({ kind, lines, from, to }) => {
    const gap = markdown.slice(end, from);
    const storedLines = markdown.slice(from, to).split("\n");
    end = to;
    return lines.map((line, at) => {
      const stored = storedLines[at];
      const source = splitLine(kind, stored?.replace(/\r$/, "") ?? line.text);
      const latest = { text: line.text, source: source.text };
      return { ...line, isFirst: at === 0, gap: at === 0 ? gap : "\n", stored, source, latest };
    });
  });
}

const isSame = (line: Line, old: Line | undefined) =>
  line.text === old?.text && line.indent === old.indent && line.sign === old.sign;

const isSameBlock = ({ lines }: WrittenBlock, { lines: old }: WrittenBlock) =>
  lines === old || (lines.length === old.length && lines.every((line, at) => isSame(line, old[at])));

const distance = (text: string, other: string) => {
  const { removed, added } = difference(text, other);
  return removed.length + added.length;
};

function keepText(kind: string, origin: SourceLine, text: string, rewrite: Rewrite): string {
  const first = { text: origin.text, source: origin.source.text };
  // An edit may have been undone since.
  const base = distance(first.text, text) < distance(origin.latest.text, text) ? first : origin.latest;
  if (text === base.text) return base.source;
  const keep: KeepText = (...texts) => carryOver(...texts, rewrite) ?? texts[2];
  let source = text;
  if (kind === "table") source = keepRow(base.source, base.text, text, keep);
  else if (kind !== "codeBlock") source = keep(base.source, base.text, text);
  origin.latest = { text, source };
  return source;
}

/**
 * Gives the way to write any later state of a document that was read from `markdown`: all that was not touched stands
 * as it stood there, byte for byte.
 */
export function keepSource(markdown: string, loaded: SourceBlock[], rewrite: Rewrite) {
  const loadedLines = readLines(markdown, loaded);

  function keepLines({ kind, lines }: WrittenBlock, origins: (SourceLine | undefined)[]): string[] {
    if (lines.every((line, at) => isSame(line, origins[at])))
      return origins.map((origin, at) => origin?.stored ?? lines[at]?.text ?? "");
    const signs = keepSigns(lines, origins);
    return lines.map(({ text }, at) => {
      const origin = origins[at];
      const ending = origin?.stored?.endsWith("\r") ? "\r" : "";
      return signs[at] + (origin ? keepText(kind, origin, text, rewrite) : text) + ending;
    });
  }

  return (blocks: WrittenBlock[]): string => {
    // The blocks in front of the first change and behind the last stay as one piece each, but for one neighbour.
    const shared = sharedEnds(blocks, loaded, isSameBlock);
    const start = Math.max(0, shared.start - 1);
    const end = Math.max(0, shared.end - 1);
    const changed = blocks.slice(start, blocks.length - end);
    const old = loadedLines.slice(start, loaded.length - end).flat();
    const places = findOrigins(
      changed.flatMap(({ lines }) => lines),
      old,
    );
    let written = markdown.slice(0, loaded[start - 1]?.to ?? 0);
    let at = 0;
    for (const block of changed) {
      const origins = block.lines.map((_, index) => old[places[at + index] ?? -1]);
      const [origin] = origins;
      const follows = places[at] === (at === 0 ? 0 : (places[at - 1] ?? Number.NaN) + 1);
      const keepsGap = origin?.isFirst && (follows || (at > 0 && EMPTY_LINE.test(origin.gap)));
      const gap = at === 0 ? "" : "\n\n";
      at += block.lines.length;
      const lines = keepLines(block, origins);
      const last = origins.at(-1);
      // A code block that was left open is closed once something follows.
      if (last && last.stored === undefined && at === places.length) lines.pop();
      written += (keepsGap ? origin.gap : gap) + lines.join("\n");
    }
    const endsAsBefore = old.length > 0 && places.at(-1) === old.length - 1;
    return endsAsBefore ? written + markdown.slice(loaded[loaded.length - end - 1]?.to) : written;
  };
}
