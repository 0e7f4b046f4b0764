export interface WrittenBlock {
  kind: string;
  /** What the writer makes of the block. */
  written: string;
}

/** A block of the Markdown that was loaded, and where it stands there. */
export interface SourceBlock extends WrittenBlock {
  from: number;
  to: number;
}

const MARKER = /^\s*(?:- \[[ xX]\] |(?:\d+\.|[-+*])\s+)?/;
const markerOf = (line: string) => MARKER.exec(line)?.[0] ?? "";
const indentOf = (line: string) => /^\s*/.exec(line)?.[0] ?? "";

/** For each block the place of the old one that it is, or that it was before an edit. */
function findOrigins(blocks: WrittenBlock[], old: SourceBlock[]): (number | undefined)[] {
  const origins: (number | undefined)[] = Array(blocks.length).fill(undefined);
  const isSame = (at: number, oldAt: number) => blocks[at]?.written === old[oldAt]?.written;
  let [start, end, oldEnd] = [0, blocks.length, old.length];
  for (; start < Math.min(end, oldEnd) && isSame(start, start); start += 1) origins[start] = start;
  while (start < Math.min(end, oldEnd) && isSame(end - 1, oldEnd - 1)) origins[--end] = --oldEnd;

  const unused = new Map<string | undefined, number[]>();
  for (let at = start; at < oldEnd; at += 1) {
    const places = unused.get(old[at]?.written) ?? [];
    places.push(at);
    unused.set(old[at]?.written, places);
  }
  for (let at = start; at < end; at += 1) origins[at] = unused.get(blocks[at]?.written)?.shift();

  const taken = new Set(origins);
  for (let at = start, previous = start - 1; at < end; at += 1) {
    const next = previous + 1;
    if (origins[at] === undefined && !taken.has(next) && old[next]?.kind === blocks[at]?.kind) {
      origins[at] = next;
      taken.add(next);
    }
    previous = origins[at] ?? previous;
  }
  return origins;
}

/** An edited row keeps its own padding, as long as its cells are the ones that were read. */
function keepCells(keptLine: string, oldLine: string, line: string): string {
  const [kept = [], before = [], after = []] = [keptLine, oldLine, line].map((row) => row.split(/(?<!\\)\|/));
  if (kept.length !== before.length || before.length !== after.length) return line;
  const cells = kept.map((cell, at) => {
    const text = after[at] ?? "";
    if (text === before[at]) return cell;
    return cell.trim() && text.trim() ? cell.replace(cell.trim(), () => text.trim()) : text;
  });
  return cells.join("|");
}

/** In an edited block of the same shape the other lines stay, and so do a list's own bullets and indents. */
function keepLines(source: string, old: WrittenBlock, written: string): string {
  const [kept = [], before = [], after = []] = [source, old.written, written].map((text) => text.split("\n"));
  if (kept.length !== before.length || before.length !== after.length) return written;
  const isList = old.kind.endsWith("List");
  if (isList && after.some((line, at) => indentOf(line) !== indentOf(before[at] ?? ""))) return written;
  function keepLine(keptLine: string, oldLine: string, line: string) {
    if (line === oldLine) return keptLine;
    if (old.kind === "table") return keepCells(keptLine, oldLine, line);
    if (!isList) return line;
    const marker = markerOf(line);
    if (marker !== markerOf(oldLine)) return indentOf(keptLine) + line.trimStart();
    return markerOf(keptLine) + line.slice(marker.length);
  }
  const lines = kept.map((keptLine, at) => {
    const ending = keptLine.endsWith("\r") ? "\r" : "";
    return keepLine(keptLine.replace(/\r$/, ""), before[at] ?? "", after[at] ?? "") + ending;
  });
  return lines.join("\n");
}

function closeFence(code: string): string {
  const fence = /^`+/.exec(code)?.[0] ?? "";
  return code.includes(`\n${fence}`) ? code : `${code}\n${fence}`;
}

/** The Markdown of a document in which all that was not touched stands as it stood in `markdown`, byte for byte. */
export function keepSource(markdown: string, old: SourceBlock[], current: WrittenBlock[]): string {
  const blocks = current.filter((block) => block.written.trim());
  const origins = findOrigins(blocks, old);
  let text = "";
  let previous: SourceBlock | undefined;
  blocks.forEach(({ kind, written }, at) => {
    const place = origins[at] ?? -1;
    const origin = old[place];
    if (at === 0) text += place === 0 ? markdown.slice(0, origin?.from) : "";
    else text += previous && previous === old[place - 1] ? markdown.slice(previous.to, origin?.from) : "\n\n";

    let source = origin ? markdown.slice(origin.from, origin.to) : written;
    if (origin && origin.written !== written) source = keepLines(source, origin, written);
    text += kind === "codeBlock" && at < blocks.length - 1 ? closeFence(source) : source;
    previous = origin;
  });
  return previous && previous === old.at(-1) ? text + markdown.slice(previous.to) : text;
}
