/** A line as it stands on its page, in points. */
export interface Line {
  /** A tab parts the cells of a table. */
  text: string;
  /** The same with as many spaces as its gaps have room for. */
  spaced: string;
  /** Whether it is in the type of code, and whether it begins so. */
  isCode: boolean;
  beginsAsCode: boolean;
  font: string;
  size: number;
  /** Of its baseline, growing upwards. */
  height: number;
  left: number;
  right: number;
  /** The lines of each cell, where a whole table stands in the place of a line. */
  table?: string[][][];
}

/** What the body of a document has in common. */
export interface Type {
  size: number;
  /** From one line to the next. */
  leading: number;
  fonts: Set<string>;
}

export const CHINESE = "\\p{Script=Han}\\u3001-\\u303f\\uff01-\\uff60“”‘’";
export const ENDS_SENTENCE = /[。！？：.!?:]$/;
/** From here on it is another size, and no rounding. */
export const LARGER = 1.15;

/** The most frequent first, each counted with its weight. */
export function ranked<Value>(values: Iterable<[value: Value, weight: number]>) {
  const counts = new Map<Value, number>();
  for (const [value, weight] of values) counts.set(value, (counts.get(value) ?? 0) + weight);
  return [...counts].sort((first, second) => second[1] - first[1]);
}

export function typeOf(pages: Line[][]): Type {
  const lines = pages.flat().filter(({ isCode, table }) => !isCode && !table);
  const sizes = ranked(lines.map((line) => [line.size, line.text.length]));
  const [[usual, most] = [0, 0]] = sizes;
  // Comments and references may have more text than the body, but never larger type.
  const size = sizes.find(([each, signs]) => each > usual * LARGER && signs * 4 > most)?.[0] ?? usual;
  const body = lines.filter((line) => line.size === size);
  const gaps = body.flatMap((line, index): [number, number][] => {
    const gap = (body[index - 1]?.height ?? 0) - line.height;
    // The entries of a list may stand further apart than the lines of a paragraph, which are longer.
    return gap > size && gap < size * 3 ? [[Math.round(gap * 2) / 2, line.text.length]] : [];
  });
  const fonts = ranked(body.map(({ font, text }) => [font, text.length]));
  const [[, signsInFirst] = ["", 0]] = fonts;
  return {
    size,
    leading: ranked(gaps)[0]?.[0] ?? size * 1.5,
    // A Chinese text has another one for its Latin letters.
    fonts: new Set(fonts.filter(([, signs]) => signs * 10 > signsInFirst).map(([font]) => font)),
  };
}

/** As many as a gap has room for. What a broken file says of its widths is not to be trusted. */
export const spaces = (count: number) => " ".repeat(Math.min(100, Math.max(0, Math.round(count) || 0)));
