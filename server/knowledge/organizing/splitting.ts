import { groupBy } from "common/groupBy";
import { cutText } from "common/text";
import { plainText, wordsOf } from "common/typed-markup";
import { createPace, type Pace } from "../../core/createPace";

/** Whatever the plain rules make says so. */
export const WITHOUT_MODEL = "按标题和段落拆分，未使用 AI";

const SHORTEST = 200;
const LONGEST = 1500;
const MOST_CARDS = 100;
const TITLE_LENGTH = 80;
const SENTENCE_TITLE_LENGTH = 30;
/** From so many headings above one on, its own does not tell any more what it is about. */
const DEEP = 3;

/** How good a place is for a cut; the highest wins. */
const ANYWHERE = 0;
const SENTENCE = 1;
const LINE = 2;
const PARAGRAPH = 3;
const HEADING = 4;

interface Cut {
  at: number;
  rank: number;
  /** Of the section that begins here. */
  heading?: Heading;
}

interface Heading {
  text: string;
  /** How many "#" stand before it. */
  marks: number;
}

const NUMBERED =
  /^(?:第\s*[〇零一二三四五六七八九十百\d]+\s*[章节篇部]|[一二三四五六七八九十]+、)[^。！？；]{0,40}$/;

/** A row of a table, or an entry of a table of contents. */
const ROW = /^\||(?<![.…])(?:\.{4,}|…{2,})\s*(?:\d{1,4}|[ivxlc]{1,7})$/i;
/** What stands behind a single blank is text that only looks like code. */
const FENCE = /^(?: {2,}|\t+)?(`{3,}(?![^`]*`)|~{3,})/;

/** Behind a blank, "# " is text. */
function headingOf(line: string): Heading | undefined {
  const bare = line.trim();
  if (ROW.test(bare)) return undefined;
  const [, marks = "", marked] = /^(#{1,6})\s+(?=\S)(.*\S)/.exec(line) ?? [];
  const text = marked ?? (NUMBERED.test(bare) ? bare : undefined);
  return text === undefined ? undefined : { text, marks: marks.length };
}

/**
 * Every place where the text may be cut, in order. None lies inside code or a table, and none inside a line that is
 * shorter than `longLine`.
 */
async function cutsOf(text: string, longLine: number, pace: Pace): Promise<Cut[]> {
  const cuts: Cut[] = [];
  let [start, previous, lead, fence] = [0, "", "", ""];
  let isUnderHeading = false;
  while (start < text.length) {
    if (pace.isDue()) await pace.giveWay();
    const end = text.indexOf("\n", start);
    const line = text.slice(start, end < 0 ? undefined : end);
    const bare = line.trim();
    const isRow = ROW.test(bare);
    if (fence) {
      if (bare.startsWith(fence) && /^[`~]+$/.test(bare)) fence = "";
    } else if (bare && !(isRow && ROW.test(previous))) {
      const heading = headingOf(line);
      // What a colon announces belongs to it.
      const rank = heading ? HEADING : previous || /[：:]$/.test(lead) ? LINE : PARAGRAPH;
      cuts.push({ at: start, rank: isUnderHeading ? ANYWHERE : rank, heading });
      isUnderHeading = heading !== undefined;
      fence = FENCE.exec(line)?.[1] ?? "";
      if (!fence && !isRow && line.length >= longLine) {
        for (const found of line.matchAll(/([。！？]+[”’」』）]*|[.!?] )|(?:(?![.!?] )[^。！？]){1,100}/gu)) {
          if (pace.isDue()) await pace.giveWay();
          const at = found.index + found[0].length;
          if (at < line.length) cuts.push({ at: start + at, rank: found[1] ? SENTENCE : ANYWHERE });
        }
      }
    }
    start += line.length + 1;
    previous = bare;
    lead = bare || lead;
  }
  return cuts;
}

/** Pieces of at most `longest` characters, each ending at the best place. Only code or a table makes one longer. */
export async function cutIntoPieces(text: string, longest: number, pace = createPace()): Promise<string[]> {
  const shortest = (longest * SHORTEST) / LONGEST;
  // A line's beginning is the better place, and shorter lines leave one within every reach.
  const cuts = text.length > longest ? await cutsOf(text, longest - 2 * shortest, pace) : [];
  const pieces: string[] = [];
  let [start, next] = [0, 0];
  while (text.length - start > longest) {
    if (pace.isDue()) await pace.giveWay();
    const latest = Math.min(start + longest, text.length - shortest);
    let best: Cut | undefined;
    for (let index = next; index < cuts.length; index++) {
      const cut = cuts[index] as Cut;
      if (cut.at < start + shortest) continue;
      if (best && cut.at > latest) break;
      if (!best || cut.rank >= best.rank) [best, next] = [cut, index + 1];
    }
    if (!best) break;
    pieces.push(text.slice(start, best.at));
    start = best.at;
  }
  return [...pieces, text.slice(start)].filter((piece) => piece.trim());
}

interface Piece {
  heading?: string;
  title?: string;
  /** A section within another one has a greater depth. */
  depth: number;
  text: string;
  /** The pieces that were joined to it, itself included, as they stand in the text. */
  pieces: string[];
  /** The sections that were joined to it and are no part of the one before. */
  others?: Piece[];
}

const withoutBlankLines = (text: string) => text.replace(/^\s*\n/, "").trimEnd();

function atFirstLine(text: string) {
  const end = text.indexOf("\n");
  return end < 0 ? [text, ""] : [text.slice(0, end), text.slice(end + 1)];
}

const shortened = (text: string, length: number) =>
  text.length > length ? `${cutText(text, length).trimEnd()}…` : text;

const CHAPTER = /^(?:第|附录|(?:chapter|appendix)\s+[\da-z]+\b)/i;
/** The sections of an appendix have a letter for its number: "B.4.5". */
const LEVEL_NUMBER = /^(?:[一二三四五六七八九十]+、|(?:\d+|[A-Z](?=\.\d))(?:\.\d+)*)/;
const levelNumberOf = (text: string) => (CHAPTER.exec(text) ?? LEVEL_NUMBER.exec(text))?.[0];

/** Many documents have one kind of heading, and only the number tells the level: "第三章", "1.2". */
function depthsOf(headings: Heading[]): number[] {
  const numbers = headings.map(({ text }) => levelNumberOf(text));
  const areNumbered = numbers.filter((number) => number).length * 2 > headings.length;
  return headings.map(({ marks }, index) => {
    const number = numbers[index];
    if (!areNumbered || (number && CHAPTER.test(number))) return marks * 10;
    return marks * 10 + (number?.split(".").length ?? 9);
  });
}

/**
 * The title of each section. A heading that comes again in the document, such as "示例", says too little alone, and so
 * does one that stands deep within its chapter and has no number. A picture alone gives none.
 */
function titlesOf(headings: Heading[], depths: number[]): string[] {
  const texts = headings.map(({ text }) => plainText(text).trim());
  const times = groupBy(texts, (text) => text);
  const above: { text: string; depth: number; isUnique: boolean }[] = [];
  return texts.map((text, index) => {
    const depth = depths[index] ?? 0;
    while ((above.at(-1)?.depth ?? -1) >= depth) above.pop();
    const parent = above.findLast((each) => each.isUnique);
    const isUnique = text !== "" && times.get(text)?.length === 1;
    const isClear = isUnique && (above.length < DEEP || levelNumberOf(text) !== undefined);
    above.push({ text, depth, isUnique });
    const title =
      isClear || !parent || !text
        ? text
        : `${shortened(parent.text, TITLE_LENGTH / 2)}：${text.replace(/[:：]$/, "")}`;
    return shortened(title, TITLE_LENGTH);
  });
}

/** A heading with nothing under it stays with the next section. */
async function* sectionsOf(text: string, pace: Pace): AsyncGenerator<Omit<Piece, "pieces">> {
  const cuts = (await cutsOf(text, Number.POSITIVE_INFINITY, pace)).filter(({ heading }) => heading);
  const headings = cuts.flatMap(({ heading }) => heading ?? []);
  const depths = depthsOf(headings);
  const titles = titlesOf(headings, depths);
  let start = 0;
  for (const [index, { at, heading }] of [{ at: 0, heading: undefined }, ...cuts].entries()) {
    if (pace.isDue()) await pace.giveWay();
    const end = cuts[index]?.at ?? text.length;
    const [, below] = atFirstLine(withoutBlankLines(text.slice(at, end)));
    if (end === at || (heading && !below && end < text.length)) continue;
    const own = { heading: heading?.text, title: titles[index - 1], depth: depths[index - 1] ?? 0 };
    yield { ...own, text: text.slice(start, end) };
    start = end;
  }
}

type Joins = (above: Piece, below: Piece) => boolean;
/** What belongs together, the closest first: a section with those within it, then its neighbours, then any two. */
const JOINS: [joins: Joins, longest: number][] = [
  [(above, below) => above.depth < below.depth, LONGEST],
  [(above, below) => above.depth <= below.depth, LONGEST],
  [() => true, Number.POSITIVE_INFINITY],
];

const withoutCount = (title = "") => title.replace(/（\d+）$/, "");

/** Parts of the last section that has a name, and the rest of a long one, need none. */
const needsName = (piece: Piece, last: Piece) =>
  withoutCount(piece.title) !== withoutCount(last.title) && (!last.title || piece.depth <= last.depth);

function join(above: Piece, { others = [], ...below }: Piece): Piece {
  const named = [...(above.others ?? [])];
  for (const piece of [below, ...others]) if (needsName(piece, named.at(-1) ?? above)) named.push(piece);
  const pieces = [...above.pieces, ...below.pieces];
  return { ...above, text: above.text + below.text, pieces, others: named };
}

/** Joins the shortest neighbours first; the raised bound keeps that quick for a very long text. */
async function atMost(count: number, pieces: Piece[], pace: Pace): Promise<Piece[]> {
  let joined = pieces;
  for (const [joins, longest] of JOINS)
    for (let bound = SHORTEST; joined.length > count && bound < longest; bound *= 1.2) {
      const fewer: Piece[] = [];
      let tooMany = joined.length - count;
      for (const piece of joined) {
        if (pace.isDue()) await pace.giveWay();
        const last = fewer.at(-1);
        if (last && tooMany > 0 && last.text.length + piece.text.length <= bound && joins(last, piece)) {
          fewer.push(join(fewer.pop() as Piece, piece));
          tooMany--;
        } else fewer.push(piece);
      }
      joined = fewer;
    }
  return joined;
}

/** The point behind the number of "1. 买菜" or "No. 5" ends none. */
const SENTENCE_END = /[。！？\n]|(?<!^[\d.]*\d|\bNo(?=\. \d))[.!?] /;

/** The first sentence of a text, short enough to be its title. */
export function titleFrom(text: string): string {
  const beginning = wordsOf(text);
  const line = /^(?!```|~~~).*[\p{L}\p{N}].*/mu.exec(beginning)?.[0] ?? beginning;
  const words = line.slice(0, 500).replace(/^(?:[\s#>|*-]|\[[ xX]\]\s)+|`/g, "");
  return shortened(words.split(SENTENCE_END)[0]?.trim() || "未命名", SENTENCE_TITLE_LENGTH);
}

/** Names all sections or, where that is too long, the first and the last. */
function titleOf(titles: string[]) {
  const all = titles.join("、");
  if (titles.length === 1 || all.length <= TITLE_LENGTH) return all;
  const ends = [titles[0], titles.at(-1)].map((title = "") => shortened(title, TITLE_LENGTH / 2 - 3));
  return ends.join(titles.length === 2 ? "、" : " 至 ");
}

function cardOf({ heading, title, text, pieces, others = [] }: Piece) {
  const content = withoutBlankLines(text);
  const [line = "", below = ""] = atFirstLine(content);
  const body = below.replace(/^\s*\n/, "");
  const isHeaded = heading !== undefined && headingOf(line)?.text === heading;
  const titles = [title || titleFrom(content), ...others.flatMap((other) => other.title || [])];
  return {
    title: titleOf(titles),
    content: body && isHeaded && others.length === 0 ? body : content,
    pieces,
  };
}

/** What a card each can be made of: the sections, in the order of the text, that `isNews` wants. */
export async function piecesOf(text: string, isNews: (piece: string) => boolean, pace = createPace()) {
  const pieces: Piece[] = [];
  for await (const section of sectionsOf(text, pace)) {
    const { title } = section;
    for (const [index, piece] of (await cutIntoPieces(section.text, LONGEST, pace)).entries())
      if (isNews(piece))
        pieces.push({
          ...section,
          title: title && (index === 0 ? title : `${title}（${index + 1}）`),
          text: piece,
          pieces: [piece],
        });
  }
  return pieces;
}

/** Cards in the text's own words: nothing is added, and no news is dropped. */
export async function splitIntoCards(
  text: string,
  isNews: (piece: string) => boolean = () => true,
): Promise<{ title: string; content: string; pieces: string[] }[]> {
  const pace = createPace();
  return (await atMost(MOST_CARDS, await piecesOf(text, isNews, pace), pace)).map(cardOf);
}
