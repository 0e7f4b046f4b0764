import { groupBy } from "common/groupBy";

/** A PDF knows places, not paragraphs. These rules find them again. */

export interface Line {
  text: string;
  size: number;
  /** Of its baseline, growing upwards. */
  height: number;
  left: number;
  right: number;
}

const CHINESE = "\\p{Script=Han}\\u3001-\\u303f\\uff01-\\uff60“”‘’";
const SPREAD = new RegExp(`(?<=[${CHINESE}]) (?=[${CHINESE}])`, "gu");
const TOUCHES_CHINESE = new RegExp(`[${CHINESE}]`, "u");
const NUMBER = /^(?:第.{1,8}?[章节篇]|[一二三四五六七八九十]+、)/;
const LIST_SIGN = /^(?:[•·●■◆*-]\s|\d+[.、)）]\s*\D|[（(][\d一二三四五六七八九十]+[）)])/;

/** Radicals, and below each the simplified character for which Unicode's own mapping does not take it. */
const RADICALS = "⺒⼾⺠⻁⻄⻅⻆⻉⻋⻓⻔⻘⻙⻚⻛⻜⻝⻢⻣⻤⻥⻦⻧⻨⻩⻬⻮⻰⻳";
const SIMPLIFIED = "巳户民虎西见角贝车长门青韦页风飞食马骨鬼鱼鸟卤麦黄齐齿龙龟";

const characterOf = (radical: string) => SIMPLIFIED[RADICALS.indexOf(radical)] ?? radical.normalize("NFKC");

function tidy(text: string) {
  // Some fonts give the look-alike radical for a character, which no search would find.
  const plain = text.replace(/[\u2e80-\u2fdf]/g, characterOf).trim();
  // Justified lines come as "模 块 加 载"; the space after "第三章" is meant.
  const number = NUMBER.exec(plain)?.[0] ?? "";
  return number.replace(SPREAD, "") + plain.slice(number.length).replace(SPREAD, "");
}

function usualSize(lines: Line[]) {
  const counts = new Map<number, number>();
  for (const { size, text } of lines) counts.set(size, (counts.get(size) ?? 0) + text.length);
  return [...counts].sort((first, second) => second[1] - first[1])[0]?.[0] ?? 0;
}

/** The highest and the lowest line of a page, where they are in small type and stand apart from the rest. */
function marginLines(lines: Line[], bodySize: number) {
  const upwards = lines.toSorted((first, second) => first.height - second.height);
  return [upwards.slice(0, 2), upwards.slice(-2).reverse()].flatMap(([line, next]) =>
    line && next && line.size < bodySize && Math.abs(line.height - next.height) > bodySize * 1.5 ? line : [],
  );
}

/** Running heads and page numbers, known by returning on most pages, would stand in the middle of sentences. */
function withoutRunningLines(pages: Line[][], bodySize: number) {
  const alike = groupBy(
    pages.flatMap((lines) => marginLines(lines, bodySize)),
    ({ text, height }) => `${Math.round(height)} ${text.replace(/\d+/g, "0")}`,
  );
  const running = new Set(
    [...alike.values()].filter(({ length }) => length > Math.max(1, pages.length / 2)).flat(),
  );
  return pages.map((lines) => lines.filter((line) => !running.has(line)));
}

/** Whether a line was only broken because the one above it was full. */
function goesOn(above: Line, line: Line, margin: number) {
  // The next word may be a long one.
  const slack = above.size * (TOUCHES_CHINESE.test(line.text[0] ?? "") ? 2.5 : 7);
  return (
    above.right > margin - slack &&
    above.right - above.left > above.size * 12 &&
    Math.abs(above.size - line.size) < 1 &&
    above.height - line.height < above.size * 2.4 &&
    !(line.left > above.left + above.size && /[。！？：.!?:]$/.test(above.text)) &&
    !(above.text.includes("\t") && line.text.includes("\t")) &&
    !NUMBER.test(line.text) &&
    !LIST_SIGN.test(line.text)
  );
}

/** Paragraphs, and headings where the type is larger than that of the body. */
export function textOfPages(pages: Line[][]): string {
  const bodySize = usualSize(pages.flat());
  const paragraphs: string[] = [];
  let above: { line: Line; margin: number } | undefined;
  for (const lines of withoutRunningLines(pages, bodySize)) {
    const margin = lines.reduce((widest, { right }) => Math.max(widest, right), 0);
    for (const line of lines) {
      const text = tidy(line.text);
      if (above && goesOn(above.line, line, above.margin)) {
        const joint = TOUCHES_CHINESE.test(`${above.line.text.at(-1)}${text[0]}`) ? "" : " ";
        paragraphs[paragraphs.length - 1] += joint + text;
      } else paragraphs.push(line.size > bodySize * 1.15 && text.length <= 60 ? `## ${text}` : text);
      above = { line, margin };
    }
  }
  return paragraphs.join("\n\n");
}
