import type { PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { type Line, ranked, spaces } from "./line";
import { monospacedIn } from "./monospacedIn";
import { type Row, type Run, rowsOf } from "./rowsOf";
import { withoutLineNumbers } from "./withoutLineNumbers";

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
  const marked = new Set<string>();
  const read: Row[][] = [];
  for await (const page of pages) read.push(await rowsOf(page, marked));
  const rows = withoutLineNumbers(read);
  const monospaced = monospacedIn(
    rows.flat().flatMap(({ runs }) => runs),
    marked,
  );
  return rows.map((page) => page.map((row) => lineOf(row, monospaced)).filter(({ text }) => text));
}
