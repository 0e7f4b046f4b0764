import type { PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { type Line, ranked, spaces } from "./line";
import { monospacedIn } from "./monospacedIn";
import { type Row, type Run, rowsOf } from "./rowsOf";
import { withoutLineNumbers } from "./withoutLineNumbers";
import { type Table, withTables } from "./withTables";

const textOf = (runs: Run[], gapOf: (run: Run) => string) =>
  runs
    .map((run) => (run.text === " " ? gapOf(run) : run.text))
    .join("")
    .replaceAll("\0", "")
    .trim();

/** A gap wider than a character parts the cells of a table. As a space it would be dropped between Chinese words. */
const gapOf = ({ width, size }: Run) => (width > size * 1.1 ? "\t" : " ");

const signsIn = (runs: Run[]) => runs.reduce((count, { text }) => count + text.replace(/\s/g, "").length, 0);

/** It may have little but names of files or commands: "请参考 http://localhost。" */
const SENTENCE = /^(?:[•·●■◆▶]\s|\p{Script=Han}.*[，。])/u;

/** Whether it is in the type of code. */
const isTyped = (runs: Run[], monospaced: Set<string>) =>
  signsIn(runs.filter(({ font }) => monospaced.has(font))) > signsIn(runs) * 0.8;

function lineOf({ runs, ...place }: Row, monospaced: Set<string>): Line {
  const typed = runs.filter(({ font }) => monospaced.has(font));
  const [longest] = typed.toSorted((first, second) => second.text.length - first.text.length);
  const sign = longest ? longest.width / longest.text.length : 0;
  const text = textOf(runs, gapOf);
  return {
    ...place,
    text,
    spaced: textOf(runs, (gap) => spaces(gap.width / sign) || " "),
    beginsAsCode: runs[0] === typed[0] && /[!-~]/.test(runs[0]?.text ?? ""),
    isCode: isTyped(runs, monospaced) && !(runs[0] !== typed[0] && SENTENCE.test(text)),
    size: ranked(runs.map((run) => [run.size, run.text.length]))[0]?.[0] ?? 0,
    font: ranked(runs.map((run) => [run.font, run.text.length]))[0]?.[0] ?? "",
  };
}

/** A whole table takes the place of a line. */
function lineOfTable(table: Table, monospaced: Set<string>): Line {
  const lines = table.flat(2);
  const [first] = lines as [Row];
  const texts = table.map((row) => row.map((cell) => cell.map(({ runs }) => textOf(runs, gapOf))));
  const text = texts.map((row) => row.map((cell) => cell.join(" ")).join("\t")).join("\t");
  const left = lines.reduce((least, line) => Math.min(least, line.left), first.left);
  const right = lines.reduce((most, line) => Math.max(most, line.right), first.right);
  const place = { left, right, isCode: false, beginsAsCode: false };
  return { ...lineOf(first, monospaced), ...place, text, spaced: text, table: texts };
}

/** `isTypedOn` where a form may have been filled in, or notes written: looking for these takes as long as the text. */
export async function linesOf(pages: AsyncIterable<PDFPageProxy>, isTypedOn = false): Promise<Line[][]> {
  const marked = new Set<string>();
  const read: Row[][] = [];
  for await (const page of pages) read.push(await rowsOf(page, marked, isTypedOn));
  const rows = withoutLineNumbers(read);
  const monospaced = monospacedIn(
    rows.flat().flatMap(({ runs }) => runs),
    marked,
  );
  const isCode = ({ runs }: Row) => isTyped(runs, monospaced);
  return rows.map((page) =>
    withTables(page, isCode)
      .map((each) => (Array.isArray(each) ? lineOfTable(each, monospaced) : lineOf(each, monospaced)))
      .filter(({ text }) => text),
  );
}
