import { oncePerState, type StoredCloudNote } from "./records";

type Order = (a: StoredCloudNote, b: StoredCloudNote) => number;

const DIGITS = "零一二三四五六七八九";
const UNITS: Record<string, number> = { 十: 10, 百: 100, 千: 1000 };
const CHINESE = "[零〇一二两三四五六七八九十百千]+";
const ARABIC = String.raw`\d+(?:\.\d+)*`;
/** A Chinese numeral counts only where it numbers something: "一些想法" is no first chapter. */
const NUMBER = new RegExp(
  String.raw`(?<=[第卷]\s*)${CHINESE}|(?<=^\(?)${CHINESE}(?=[、.)\s]|$)|(?<=\()${CHINESE}(?=\))|${ARABIC}`,
  "g",
);

/** Reads both "一百零二" and "一〇二". */
function chineseNumber(text: string) {
  let total = 0;
  let digits = 0;
  for (const sign of text.replaceAll("〇", "零").replaceAll("两", "二")) {
    const unit = UNITS[sign];
    if (unit) total += (digits || 1) * unit;
    digits = unit ? 0 : digits * 10 + DIGITS.indexOf(sign);
  }
  return total + digits;
}

const chapterOf = oncePerState(({ title }) =>
  (title.normalize("NFKC").trim().match(NUMBER) ?? []).flatMap((number) =>
    /\d/.test(number) ? number.split(".").map(Number) : chineseNumber(number),
  ),
);

/** Like the order of names, with "2" before "10". */
const compareTitles = new Intl.Collator("zh-CN", { numeric: true }).compare;
const byTitle: Order = (a, b) => compareTitles(a.title, b.title) || a.id - b.id;

/** Notes without a number follow the chapters. */
export const byChapter: Order = (a, b) => {
  const [first, second] = [chapterOf(a), chapterOf(b)];
  if (first.length === 0 || second.length === 0) return second.length - first.length || byTitle(a, b);
  for (let place = 0; place < Math.max(first.length, second.length); place++) {
    const distance = (first[place] ?? -1) - (second[place] ?? -1);
    if (distance) return distance;
  }
  return byTitle(a, b);
};

// All times are written in one form, which sorts as text.
const compareTimes = (a: string, b: string) => (a < b ? -1 : Number(a > b));

export const latestFirst: Order = (a, b) => compareTimes(b.updated_at, a.updated_at) || b.id - a.id;

const ORDERS = new Map<string, Order>([
  ["updated_desc", latestFirst],
  ["updated_asc", (a, b) => latestFirst(b, a)],
  ["created_desc", (a, b) => compareTimes(b.created_at, a.created_at) || b.id - a.id],
  ["chapter_asc", byChapter],
  ["title_asc", byTitle],
]);

/** Any other key is the smart order: a notebook reads as a book. */
export const orderFor = (sort = "", isInNotebook = false) =>
  ORDERS.get(sort) ?? (isInNotebook ? byChapter : latestFirst);
