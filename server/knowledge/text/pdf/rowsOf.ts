import type { PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { ranked } from "./line";
import { type Item, withTyped } from "./withTyped";

/** Signs that were written in one go. */
export interface Run {
  text: string;
  size: number;
  font: string;
  /** Of its baseline, growing upwards. */
  height: number;
  left: number;
  width: number;
  /** Of one sign, in parts of the type's height. */
  signWidth: number;
}

/** What stands on one line. */
export interface Row {
  runs: Run[];
  /** Of its largest type. */
  size: number;
  height: number;
  left: number;
  right: number;
}

/** Whether a run stands on a line, or so near that it can only be an index. */
function isOn(row: Row, { text, size, height }: Run) {
  // In a table the next cell may be half a line higher.
  const alike = text !== " " && size === row.size && row.runs.findLast((run) => run.size === size);
  if (alike) return Math.abs(alike.height - height) <= size * 0.45;
  // An index may stand below another one, so the type of the whole line counts.
  return Math.abs(row.height - height) <= Math.max(row.size, size) * 0.6;
}

/** What fonts of TeX have in the places of control characters. Some files do not tell what these mean. */
const TYPESET: Record<string, string> = {
  "\x10": "“",
  "\x11": "”",
  "\x15": "–",
  "\x16": "—",
  "\x1b": "ff",
  "\x1c": "fi",
  "\x1d": "fl",
  "\x1e": "ffi",
  "\x1f": "ffl",
};

/** In the fonts of formulas the same characters are Greek letters and signs, but these stand among no words. */
const withLigatures = (text: string) =>
  /[a-z]{3}|\d\p{Cc}\d/iu.test(text) ? text.replace(/\p{Cc}/gu, (sign) => TYPESET[sign] ?? sign) : text;

/** In quarter turns against the clock. */
const turnOf = ({ transform: [a, b] }: Item) => (Math.round(Math.atan2(b, a) / (Math.PI / 2)) + 4) % 4;

/**
 * Where things stand once the page is held so that they can be read. Most of a page may lie on its side, such as a wide
 * table below the usual running head. A few signs that do, such as those beside a diagram, stay where they are.
 */
function placesOn(page: PDFPageProxy, items: Item[]) {
  const [[usual] = [0]] = ranked(items.map((item) => [turnOf(item), item.str.length]));
  const [left = 0, bottom = 0, right = 0, top = 0] = usual ? page.view : [];
  return (item: Item): [left: number, height: number] => {
    const [x, y] = item.transform.slice(4) as [number, number];
    const turn = usual && turnOf(item);
    if (turn === 1) return [y - bottom, right - x];
    if (turn === 2) return [right - x, top - y];
    return turn === 3 ? [top - y, x - left] : [x, y];
  };
}

/** Also marks the fonts of which the file says that they are the type of code. */
export async function rowsOf(page: PDFPageProxy, marked: Set<string>, isTypedOn = false): Promise<Row[]> {
  const rows: Row[] = [];
  const { items, styles } = await page.getTextContent();
  for (const [font, { fontFamily }] of Object.entries(styles))
    if (fontFamily === "monospace") marked.add(font);
  const written = items.filter((item): item is Item => "str" in item && item.str !== "");
  const all = isTypedOn ? await withTyped(page, written) : written;
  const placeOf = placesOn(page, all);
  for (const item of all) {
    const [left, height] = placeOf(item);
    const row = rows.at(-1);
    const last = row?.runs.at(-1);
    // A gap comes without a size.
    const size = item.str === " " && last ? last.size : Math.round(item.height * 2) / 2;
    const signWidth = item.width / item.height / item.str.length;
    const text = withLigatures(item.str);
    const run = { text, size, font: item.fontName, height, left, width: item.width, signWidth };
    if (row && left > row.left - size && isOn(row, run)) {
      row.runs.push(run);
      row.size = Math.max(row.size, size);
      row.right = Math.max(row.right, left + item.width);
    } else rows.push({ runs: [run], size, height, left, right: left + item.width });
  }
  page.cleanup();
  return rows;
}
