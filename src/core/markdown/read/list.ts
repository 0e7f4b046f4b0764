/*
 * Turns list lines into nested HTML lists. Each reading takes a position and hands back the first
 * unread one, which is how a nested list tells its parent where to go on.
 */
import { readInline } from "./inline";

const LIST_LINE = /^(\s*)(?:(\d+)\.|[-+*])\s+([^\r]*)$/;
/**
 * Leading space is allowed, so an indented task ends the list as well.
 */
const TASK_LINE = /^\s*- \[[ xX]\] /;

interface ListLine {
  indent: number;
  ordered: boolean;
  number: number;
  content: string;
}

export function parseListLine(line: string | undefined): ListLine | undefined {
  if (line === undefined || TASK_LINE.test(line)) return undefined;
  const match = LIST_LINE.exec(line);
  if (!match) return undefined;
  const [, space = "", number, content = ""] = match;
  return {
    indent: space.replaceAll("\t", "  ").length,
    ordered: number !== undefined,
    number: number === undefined ? 1 : Number(number),
    content,
  };
}

/** Reads the list that begins at a list line and gives the position of the first line after it. */
export function readList(lines: string[], start: number, first: ListLine): { html: string; next: number } {
  let position = start;
  // In "1. a", "3. b" the second item meets 3 where 2 is expected and gets value="3".
  let expected = first.number;
  let items = "";

  let line: ListLine | undefined = first;
  // A blank line, a shallower indent or a change between bullets and numbers ends this list.
  while (line && line.indent === first.indent && line.ordered === first.ordered) {
    const value = line.ordered && line.number !== expected ? ` value="${line.number}"` : "";
    expected = line.number + 1;
    items += `<li${value}>${readInline(line.content)}`;

    position += 1;
    line = parseListLine(lines[position]);
    // Deeper lists go into the item that is still open.
    while (line && line.indent > first.indent) {
      const nested = readList(lines, position, line);
      items += nested.html;
      position = nested.next;
      line = parseListLine(lines[position]);
    }
    items += "</li>";
  }

  if (!first.ordered) return { html: `<ul>${items}</ul>`, next: position };
  const startAt = first.number === 1 ? "" : ` start="${first.number}"`;
  return { html: `<ol${startAt}>${items}</ol>`, next: position };
}
