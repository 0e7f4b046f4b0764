import { contentsEntry } from "../contentsEntry";
import { type Block, isHeading, labelsAmong, WORD, writeBlock } from "./blocks";
import { createJoining, type Placed } from "./createJoining";
import { createMargins } from "./createMargins";
import { ENDS_SENTENCE, LARGER, type Line, typeOf } from "./line";
import { isNoteBelow, isQuoted, listingBefore } from "./listings";
import { tidy, withoutRadicals } from "./tidy";
import { withoutRunningLines } from "./withoutRunningLines";

const SECTION_NUMBER =
  /^(?:第.{1,6}[章节篇]|附录|chapter|appendix|section)?[\da-z一二三四五六七八九十]{0,4}(?:\.\d+)*[.、:：]?$/;
const COMMENT = /^(?:[#%;]|\/[/*]|--)/;
const BEGINS_SENTENCE = /^\p{Lu}\p{Ll}+\s/u;
const CONTENTS = /^(?:目录|contents|tableofcontents)$/;
/** In characters, of a note beside the text. */
const WIDEST_NOTE = 12;

const bare = (text: string) => text.normalize("NFKC").replace(/\s+/g, "").toLowerCase();

/** Whether a text is one of the titles, with or without its number. */
function createTitles(titles: string[]) {
  const all = titles.filter((title) => WORD.test(title)).map(bare);
  return (text: string) => {
    const own = all.length > 0 ? bare(text) : "";
    return all.some((title) => own.endsWith(title) && SECTION_NUMBER.test(own.slice(0, -title.length)));
  };
}

/**
 * The text of a document in the note dialect. A PDF knows places, not paragraphs: these rules find them again, with the
 * headings, tables and code.
 */
export function textOfPages(read: Line[][], outline: string[][] = []): string {
  const type = typeOf(read);
  const { isElsewhere, isBelow, isInset, goesOn, join } = createJoining(read, type);
  const pages = withoutRunningLines(read, type);
  const placeOf = createMargins(pages, type);
  const blocks: Block[] = [];
  /** The last paragraph of the body. A footnote or a note in the margin may stand between its lines. */
  let open: Block | undefined;

  function isAside(line: Placed) {
    const above = open?.lines.at(-1);
    if (line.size * LARGER < type.size) return true;
    if (above && !ENDS_SENTENCE.test(above.text) && isInset(above, line)) return true;
    return (
      above?.page === line.page &&
      (line.right < above.left ||
        (line.left > above.margin && line.margin - line.left < type.size * WIDEST_NOTE))
    );
  }

  function add(kind: Block["kind"], text: string, lines: Placed[]) {
    const block = { kind, texts: [text], lines };
    if (isHeading(block, type)) open = undefined;
    else if (kind === "text" && !isAside(lines[0] as Placed)) open = block;
    blocks.push(block);
  }

  /** Adds a line to the block of its kind that it follows, or else begins one. */
  function follow(kind: Block["kind"], text: string, line: Placed) {
    const last = (kind === "code" && listingBefore(line, blocks, type)) || blocks.at(-1);
    const above = last?.lines.at(-1);
    if (last?.kind !== kind || !above || !(isElsewhere(above, line) || isBelow(above, line, 2)))
      return add(kind, text, [line]);
    const hasGap = kind === "code" && !isElsewhere(above, line) && !isBelow(above, line);
    last.texts.push(...(hasGap ? ["", text] : [text]));
    last.lines.push(...(hasGap ? [line, line] : [line]));
  }

  function paragraphBefore(line: Placed) {
    const last = blocks.at(-1);
    const isText = last?.kind === "text" || last?.kind === "rows";
    const beside = isAside(line);
    if (isText && !(last === open && beside) && goesOn(last.lines.at(-1) as Placed, line)) return last;
    const above = open?.lines.at(-1);
    if (!above || beside || !goesOn(above, line)) return undefined;
    // Behind a figure or code, unlike a footnote, another sentence may begin.
    const isBehindNote = last === open || (last?.lines[0]?.size ?? 0) * LARGER < type.size;
    if (!isBehindNote && BEGINS_SENTENCE.test(line.text)) return undefined;
    return isBelow(above, line) || !ENDS_SENTENCE.test(above.text) ? open : undefined;
  }

  function isCode(line: Placed, following: Placed[]) {
    const last = blocks.at(-1);
    const above = last?.kind === "code" ? last.lines.at(-1) : undefined;
    if (above && isNoteBelow(above, line)) return false;
    if (line.isCode || (above && isQuoted(above, line, following))) return true;
    // A Chinese comment, which is in another type, may also be the first line of all.
    const isComment = COMMENT.test(line.text) && following[0]?.isCode === true;
    return line.beginsAsCode && (isComment || (above !== undefined && isBelow(above, line)));
  }

  /** A sentence may go on with code, but then it ends there, or its lines are as large and as near as any others. */
  const isListing = (above: Placed, line: Placed) =>
    line.isCode &&
    !ENDS_SENTENCE.test(line.text) &&
    (above.size !== line.size ||
      (above.page === line.page && above.height - line.height > type.leading * 1.1));

  function addLine(line: Placed, following: Placed[]) {
    const paragraph = paragraphBefore(line);
    if (paragraph && !isListing(paragraph.lines.at(-1) as Placed, line)) {
      paragraph.texts.push(join(paragraph.texts.pop() ?? "", line.text));
      paragraph.lines.push(line);
    } else if (isCode(line, following)) follow("code", withoutRadicals(line.spaced), line);
    else if (line.text.includes("\t")) follow("rows", line.text, line);
    else add("text", line.text, [line]);
  }

  const cellOf = (lines: string[]) => (lines.length > 0 ? lines.map(tidy).reduce(join) : "");

  /** A table may go on at the head of the next page, where its first row stands again. */
  function addTable(table: string[][][], line: Placed) {
    const last = blocks.at(-1);
    const above = last?.lines.at(-1);
    const head = last?.lines[0]?.table?.[0];
    const [first = [], ...others] = table;
    if (!last?.rows || !above || !isElsewhere(above, line) || head?.length !== first.length) {
      blocks.push({ kind: "table", texts: [], lines: [line], rows: table.map((row) => row.map(cellOf)) });
      return;
    }
    const isHead = head.every((cell, column) => cell.every((text, index) => text === first[column]?.[index]));
    if (isHead) {
      // Below it a cell of the last page may go on.
      const rest = first.map((cell, column) => cellOf(cell.slice(head[column]?.length)));
      const open = last.rows.pop() ?? [];
      last.rows.push(open.map((cell, column) => (rest[column] ? join(cell, rest[column]) : cell)));
    }
    last.rows.push(...(isHead ? others : table).map((row) => row.map(cellOf)));
    last.lines.push(line);
  }

  /** Adds what the first of these lines begins, and tells how many of them that took. */
  function addNext(coming: Placed[], isTitle: (text: string) => boolean): number {
    const [next] = coming as [Placed];
    if (next.table) {
      addTable(next.table, next);
      return 1;
    }
    const end = coming.findIndex((line, index) => index > 0 && !isBelow(coming[index - 1] as Placed, line));
    const lines = end < 0 ? coming : coming.slice(0, end);
    const textOf = (count: number) =>
      lines
        .slice(0, count)
        .map(({ text }) => text)
        .reduce(join);
    const last = blocks.at(-1);
    const isInside = last?.kind === "contents";
    const isExpected = isInside || CONTENTS.test(bare(last?.texts[0]?.slice(0, 30) ?? ""));
    // A long entry takes two lines, and a long title three.
    for (const count of isInside ? [1, 2] : [1]) {
      const entry = contentsEntry(textOf(count), isExpected);
      if (!entry) continue;
      if (isInside) last.texts.push(`- ${entry}`);
      else add("contents", `- ${entry}`, lines.slice(0, count));
      return count;
    }
    for (const count of [1, 2, 3]) {
      if (!isTitle(textOf(count))) continue;
      add("heading", textOf(count), lines.slice(0, count));
      return count;
    }
    const [, title = "", note = ""] = /^(.+)\t([^\t]{1,20})$/.exec(next.text) ?? [];
    if (isTitle(title)) {
      add("heading", title, [next]);
      const place = { size: type.size, left: next.right - type.size };
      blocks.push({ kind: "text", texts: [note], lines: [{ ...next, ...place }] });
    } else addLine(next, lines.slice(1));
    return 1;
  }

  for (const [page, plain] of pages.entries()) {
    const isTitle = createTitles(outline[page] ?? []);
    const lines = plain.map(
      (line): Placed => ({ ...line, text: tidy(line.text), page, ...placeOf(line, page) }),
    );
    for (let at = 0; at < lines.length; ) at += addNext(lines.slice(at, at + 3), isTitle);
  }
  const labels = labelsAmong(blocks, type);
  return blocks.map((block) => writeBlock(block, isHeading(block, type) && !labels.has(block))).join("\n\n");
}
