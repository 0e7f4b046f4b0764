import { CHINESE } from "./line";

/** The space behind it is meant. */
export const CHAPTER = /^(?:第.{1,8}?[章节篇]|[一二三四五六七八九十]+、)/;

const SPREAD = new RegExp(`(?<=[${CHINESE}]) (?=[${CHINESE}])`, "gu");
const LIST_GAP = /^([•·●■◆▶*–-]|[[(（]?(?:\d{1,3}|[a-zA-Z]|[ivxIVX]{1,4})[\])）.、]|\d+(?:\.\d+)+)\t/;

/** Radicals, and below each the simplified character for which Unicode's own mapping does not take it. */
const RADICALS = "⺒⼾⺠⻁⻄⻅⻆⻉⻋⻓⻔⻘⻙⻚⻛⻜⻝⻢⻣⻤⻥⻦⻧⻨⻩⻬⻮⻰⻳";
const SIMPLIFIED = "巳户民虎西见角贝车长门青韦页风飞食马骨鬼鱼鸟卤麦黄齐齿龙龟";

const characterOf = (radical: string) => SIMPLIFIED[RADICALS.indexOf(radical)] ?? radical.normalize("NFKC");

/** Some fonts give the look-alike radical for a character, which no search would find. */
export const withoutRadicals = (text: string) => text.replace(/[\u2e80-\u2fdf]/g, characterOf);

/** A line as it was written, without what its typesetting has made of it. */
export function tidy(line: string) {
  const text = withoutRadicals(line)
    // Signs of the private area are the bullets of a symbol font.
    .replace(/^[\ue000-\uf8ff]\s*/, "• ")
    .replace(LIST_GAP, "$1 ")
    .trim();
  // Justified lines come as "模 块 加 载".
  const number = CHAPTER.exec(text)?.[0] ?? "";
  return number.replace(SPREAD, "") + text.slice(number.length).replace(SPREAD, "");
}
