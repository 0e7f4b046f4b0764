import type { PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { type Line, ranked, spaces } from "./line";

interface Run {
  text: string;
  size: number;
  font: string;
  width: number;
}

interface Row {
  runs: Run[];
  /** Of its largest type. */
  size: number;
  height: number;
  left: number;
  right: number;
}

async function rowsOf(page: PDFPageProxy, monospaced: Set<string>): Promise<Row[]> {
  const rows: Row[] = [];
  const { items, styles } = await page.getTextContent();
  for (const [font, { fontFamily }] of Object.entries(styles))
    if (fontFamily === "monospace") monospaced.add(font);
  for (const item of items) {
    if (!("str" in item) || !item.str) continue;
    const [left = 0, height = 0] = item.transform.slice(4) as number[];
    const row = rows.at(-1);
    const last = row?.runs.at(-1);
    // A gap comes without a size.
    const size = item.str === " " && last ? last.size : Math.round(item.height * 2) / 2;
    const run = { text: item.str, size, font: item.fontName, width: item.width };
    // An index may stand below another one, so the type of the whole line counts.
    const isSameLine =
      row && left > row.left - size && Math.abs(row.height - height) <= Math.max(row.size, size) * 0.6;
    if (isSameLine) {
      row.runs.push(run);
      row.size = Math.max(row.size, size);
      row.right = Math.max(row.right, left + item.width);
    } else rows.push({ runs: [run], size, height, left, right: left + item.width });
  }
  page.cleanup();
  return rows;
}

const textOf = (runs: Run[], gapOf: (run: Run) => string) =>
  runs
    .map((run) => (run.text === " " ? gapOf(run) : run.text))
    .join("")
    .replaceAll("\0", "")
    .trim();

const signsIn = (runs: Run[]) => runs.reduce((count, { text }) => count + text.replace(/\s/g, "").length, 0);

function lineOf({ runs, ...place }: Row, monospaced: Set<string>): Line {
  const typed = runs.filter(({ font }) => monospaced.has(font));
  const [longest] = typed.toSorted((first, second) => second.text.length - first.text.length);
  const sign = longest ? longest.width / longest.text.length : 0;
  return {
    ...place,
    // A gap wider than a character parts the cells of a table. As a space it would be dropped between Chinese words.
    text: textOf(runs, (gap) => (gap.width > gap.size * 1.1 ? "\t" : " ")),
    spaced: textOf(runs, (gap) => spaces(gap.width / sign) || " "),
    beginsAsCode: runs[0] === typed[0] && /[!-~]/.test(runs[0]?.text ?? ""),
    isCode: signsIn(typed) > signsIn(runs) * 0.8,
    size: ranked(runs.map((run) => [run.size, run.text.length]))[0]?.[0] ?? 0,
    font: ranked(runs.map((run) => [run.font, run.text.length]))[0]?.[0] ?? "",
  };
}

export async function linesOf(pages: AsyncIterable<PDFPageProxy>): Promise<Line[][]> {
  const monospaced = new Set<string>();
  const rows: Row[][] = [];
  for await (const page of pages) rows.push(await rowsOf(page, monospaced));
  // In a Chinese font, too, all signs have one width.
  for (const { runs } of rows.flat())
    for (const { text, font } of runs) if (/\p{Script=Han}/u.test(text)) monospaced.delete(font);
  return rows.map((page) => page.map((row) => lineOf(row, monospaced)).filter(({ text }) => text));
}
