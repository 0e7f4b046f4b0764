/*
 * Turns Word's numbering definitions into the label in front of a paragraph, such as "第三章" or
 * "2.1". The XML is parsed once into lists with their levels, and the function handed back then
 * resolves each paragraph's list and depth, advances a count and fills the level's pattern. Those
 * counts live in the closure and change with every numbered paragraph, so call it once for each,
 * in document order.
 */
import { all, type createStyles, type Element, ownSetting, rootOf, settingOf } from "./settings";

interface Level {
  start: number;
  format: string;
  /** "%1.%2" stands for the numbers of the first two levels. */
  text: string;
  style: string;
  /** Writes every number in digits: "1.1" below "第一章". */
  isInDigits: boolean;
}

interface List {
  /** Lists of one kind go on counting where another left off. */
  kind: string;
  levels: Level[];
  restarts: Map<number, number>;
}

const DIGITS = "〇一二三四五六七八九";
const LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";
const ROMAN: [string, number][] = [
  ["X", 10],
  ["IX", 9],
  ["V", 5],
  ["IV", 4],
  ["I", 1],
];

/**
 * Meant for numbers below 100: 20 gives "二十", 12 gives "十二" without a leading "一", and 0 gives an
 * empty text.
 */
function chinese(number: number) {
  const tens = Math.floor(number / 10);
  return `${tens > 1 ? DIGITS[tens] : ""}${tens ? "十" : ""}${number % 10 ? DIGITS[number % 10] : ""}`;
}

function roman(number: number) {
  let [rest, text] = [number, ""];
  for (const [sign, value] of ROMAN) for (; rest >= value; rest -= value) text += sign;
  return text;
}

/**
 * Whatever a format cannot express falls back to digits: the 27th letter is undefined and so
 * becomes "27".
 */
function written(number: number, format: string) {
  if (/chinese|japanese|taiwanese|ideographDigital/i.test(format) && number < 100) return chinese(number);
  if (format === "ideographTraditional") return "甲乙丙丁戊己庚辛壬癸"[number - 1] ?? `${number}`;
  if (/enclosedCircle/i.test(format) && number <= 20) return String.fromCodePoint(0x245f + number);
  const text = /Letter$/.test(format)
    ? LETTERS[number - 1]
    : /Roman$/.test(format)
      ? roman(number)
      : undefined;
  return (format.startsWith("lower") ? text?.toLowerCase() : text) ?? `${number}`;
}

const levelOf = (element: Element): Level => ({
  start: Number(settingOf(element, "w:start") || 1),
  format: settingOf(element, "w:numFmt"),
  text: settingOf(element, "w:lvlText"),
  style: settingOf(element, "w:pStyle"),
  isInDigits: all(element, "w:isLgl").some(
    (sign) => !/^(?:0|false|off)$/.test(sign.getAttribute("w:val") ?? ""),
  ),
});

function listsOf(numbering: string) {
  const root = rootOf(numbering);
  const kinds = new Map(
    all(root, "w:abstractNum").map((kind) => [
      kind.getAttribute("w:abstractNumId"),
      all(kind, "w:lvl").map(levelOf),
    ]),
  );
  return new Map(
    all(root, "w:num").map((list): [string, List] => {
      const kind = settingOf(list, "w:abstractNumId");
      // Kept as text until tested, so a start of "0" counts as a restart while a missing one is
      // dropped.
      const restarts = all(list, "w:lvlOverride").flatMap((change): [number, number][] => {
        const start = settingOf(change, "w:startOverride");
        return start ? [[Number(change.getAttribute("w:ilvl")), Number(start)]] : [];
      });
      return [
        list.getAttribute("w:numId") ?? "",
        { kind, levels: kinds.get(kind) ?? [], restarts: new Map(restarts) },
      ];
    }),
  );
}

/** Tells the number that Word shows before each paragraph. It takes their properties in the order of the document. */
export function createNumbers(numbering: string, inherit: ReturnType<typeof createStyles>) {
  const lists = listsOf(numbering);
  const counts = new Map<string, number[]>();
  const begun = new Set<string>();

  return (properties: string): string => {
    const { value, styles } = inherit(ownSetting(properties, "w:pStyle") ?? "", "w:numId");
    // The paragraph's own list wins over its style's. An id that no list has, as "0" usually is,
    // leaves it without a number.
    const id = ownSetting(properties, "w:numId") ?? value;
    const list = lists.get(id);
    if (!list) return "";
    const ofStyles = styles.map((style) => list.levels.findIndex((level) => level.style === style));
    // Without a depth of its own, a paragraph takes the level tied to the nearest style in its
    // chain, else the first.
    const depth = Number(ownSetting(properties, "w:ilvl") ?? ofStyles.find((found) => found >= 0) ?? 0);
    const level = list.levels[depth];
    // Returns before any count is touched, so bullets neither advance nor reset the numbers around
    // them.
    if (!level || level.format === "bullet" || level.format === "none") return "";

    const count = counts.get(list.kind) ?? [];
    counts.set(list.kind, count);
    // A restart holds only for the first paragraph of this list at this depth; later ones count
    // on.
    const restart = begun.has(`${id} ${depth}`) ? undefined : list.restarts.get(depth);
    begun.add(`${id} ${depth}`);
    count[depth] = restart ?? (count[depth] ?? level.start - 1) + 1;
    // Forgets deeper levels: after 2.3, counts [2, 3] become [3], and the next paragraph below
    // starts afresh as 3.1.
    count.length = depth + 1;
    return level.text.replace(/%(\d)/g, (_, place) => {
      const outer = list.levels[place - 1];
      // An outer level that no paragraph has used yet shows its start value.
      return outer
        ? written(count[place - 1] ?? outer.start, level.isInDigits ? "decimal" : outer.format)
        : "";
    });
  };
}
