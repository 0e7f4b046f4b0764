import type { PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";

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

/** Also marks the fonts of which the file says that they are the type of code. */
export async function rowsOf(page: PDFPageProxy, marked: Set<string>): Promise<Row[]> {
  const rows: Row[] = [];
  const { items, styles } = await page.getTextContent();
  for (const [font, { fontFamily }] of Object.entries(styles))
    if (fontFamily === "monospace") marked.add(font);
  for (const item of items) {
    if (!("str" in item) || !item.str) continue;
    const [left = 0, height = 0] = item.transform.slice(4) as number[];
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
