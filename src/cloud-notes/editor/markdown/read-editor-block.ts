import { readInline } from "@/core/markdown/read/inline";
import { parseListLine } from "@/core/markdown/read/list";
import { readBlock } from "@/core/markdown/read/markdownToHtml";
import { splitRow, startsTable } from "@/core/markdown/read/table";

const TASK_LINE = /^(\s*)- \[([ xX])\] (.*)$/s;
/** Tags and code are matched only to be passed over. */
const NOTE_LINK = /<code>.*?<\/code>|<[^>]*>|\[\[note:(\d+)(?:\|([^\]\n<]+))?\]\]/g;

function parseItem(line: string | undefined) {
  const [task, space = "", mark, content = ""] = TASK_LINE.exec(line ?? "") ?? [];
  if (task) {
    return {
      indent: space.replaceAll("\t", "  ").length,
      list: 'ul data-type="taskList"',
      attributes: ` data-type="taskItem" data-checked="${mark !== " "}"`,
      number: 1,
      content,
    };
  }
  const item = parseListLine(line);
  return item && { ...item, list: item.ordered ? "ol" : "ul", attributes: "" };
}

type Item = NonNullable<ReturnType<typeof parseItem>>;

/** Unlike the common reader's lists, these hold tasks at any depth. */
function readNestedList(lines: string[], start: number, first: Item): { html: string; next: number } {
  let next = start;
  let items = "";
  let item: Item | undefined = first;
  while (item?.indent === first.indent && item.list === first.list) {
    const { attributes } = item;
    let body = `<p>${readInline(item.content)}</p>`;
    next += 1;
    for (item = parseItem(lines[next]); item && item.indent > first.indent; item = parseItem(lines[next])) {
      const nested = readNestedList(lines, next, item);
      body += nested.html;
      next = nested.next;
    }
    items += `<li${attributes}><div>${body}</div></li>`;
  }
  return { html: `<${first.list} start="${first.number}">${items}</${first.list.slice(0, 2)}>`, next };
}

const withMentions = (html: string) =>
  html.replace(NOTE_LINK, (text, id?: string, label = "笔记") =>
    id ? `<span data-type="mention" data-id="${id}" data-label="${label}"></span>` : text,
  );

/** The HTML of one line's text. */
export const readLine = (text: string) => withMentions(readInline(text));

/** The common reader leaves out what goes beyond the header's columns. Here it would be gone with the next letter. */
function widenHeader(lines: string[], start: number): string[] {
  const header = lines[start] ?? "";
  let width = splitRow(header).length;
  let missing = "";
  for (let row = start + 2; lines[row]?.includes("|"); row += 1)
    for (; width < splitRow(lines[row] ?? "").length; width += 1) missing += " |";
  return missing ? lines.with(start, `${header.trimEnd().replace(/(?<!\\)\|$/, "")}${missing} |`) : lines;
}

/** The block that begins at a line, as the editor reads it. */
export function readEditorBlock(lines: string[], start: number) {
  const line = lines[start] ?? "";
  const isTable = startsTable(line, lines[start + 1]);
  const item = isTable ? undefined : parseItem(line);
  const { html, next } = item
    ? readNestedList(lines, start, item)
    : readBlock(isTable ? widenHeader(lines, start) : lines, start);
  return { html: html.startsWith("<pre") ? html : withMentions(html), next };
}
