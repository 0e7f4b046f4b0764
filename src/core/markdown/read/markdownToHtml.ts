import { escapeNoteHtml } from "common/text";
import { readInline } from "./inline";
import { parseListLine, readList } from "./list";
import { readTable, startsTable } from "./table";

const TASK = /^- \[([ xX])\] (.*)$/s;
const HEADING = /^(#{1,4}) (.*)$/s;
const RULE = /^\s*-{3,}\s*$/;

function readCode(lines: string[], start: number, fence: string) {
  let end = start + 1;
  while (end < lines.length && !lines[end]?.startsWith(fence)) end += 1;
  const code = escapeNoteHtml(lines.slice(start + 1, end).join("\n"));
  const language = escapeNoteHtml(lines[start]?.slice(fence.length).trim() ?? "");
  const attribute = language && ` data-language="${language}"`;
  // The HTML parser drops one line feed right behind the tag.
  return { html: `<pre${attribute}>${code.startsWith("\n") ? "\n" : ""}${code}</pre>`, next: end + 1 };
}

function readQuote(lines: string[], start: number) {
  let end = start;
  while (lines[end]?.startsWith("> ")) end += 1;
  const quoted = lines.slice(start, end).map((line) => readInline(line.slice(2)));
  return { html: `<blockquote>${quoted.join("<br>")}</blockquote>`, next: end };
}

function readTask(text: string, done: boolean) {
  const box = `<input type="checkbox" contenteditable="false"${done ? " checked" : ""}>`;
  return `<div data-note-task="true">${box}<span>${readInline(text)}</span></div>`;
}

const paragraph = (line: string) => `<p>${readInline(line)}</p>`;

/** Takes the backslash away that keeps a line from beginning another block. Before anything else it is text. */
export function withoutEscape(line: string): string {
  const bare = line.replace(/^(\s*\d*)\\+/, "$1");
  const isEscaped = bare !== line && bare.trim() && !readBlock([bare], 0).html.startsWith("<p>");
  return isEscaped ? line.replace("\\", "") : line;
}

/** A line of text, with a backslash before a sign that would make another block of it: "1986\. 那年". */
export const keepParagraph = (line: string) =>
  !line.trim() || readBlock([line], 0).html === paragraph(line) ? line : line.replace(/^\s*\d*/, "$&\\");

/** Reads the block that begins at a line. The order of the tests decides what a doubtful line is. */
export function readBlock(lines: string[], start: number): { html: string; next: number } {
  const line = lines[start] ?? "";
  const fence = /^`{3,}/.exec(line)?.[0];
  if (fence) return readCode(lines, start, fence);

  const [heading, marks = "", title = ""] = HEADING.exec(line) ?? [];
  if (heading) {
    return { html: `<h${marks.length}>${readInline(title)}</h${marks.length}>`, next: start + 1 };
  }

  if (startsTable(line, lines[start + 1])) return readTable(lines, start);

  const [task, mark, text = ""] = TASK.exec(line) ?? [];
  if (task) return { html: readTask(text, mark !== " "), next: start + 1 };

  const item = parseListLine(line);
  if (item) return readList(lines, start, item);

  if (line.startsWith("> ")) return readQuote(lines, start);
  if (RULE.test(line)) return { html: "<hr>", next: start + 1 };
  return { html: line.trim() ? paragraph(withoutEscape(line)) : "", next: start + 1 };
}

/** The HTML that shows a note's Markdown, for display and for editing. */
export function markdownToHtml(markdown: string): string {
  if (!markdown.trim()) return "<p><br></p>";
  const lines = markdown.split("\n");
  let html = "";
  for (let position = 0; position < lines.length; ) {
    const block = readBlock(lines, position);
    html += block.html;
    position = block.next;
  }
  return html;
}
