import type { ChangeSpec, Line, Text } from "@codemirror/state";
import type { EditorView } from "@codemirror/view";

const LIST_ITEM_PATTERN = /^(\s*)(?:[-*+]|\d+[.)])\s/;
const ORDERED_ITEM_PATTERN = /^(\s*)(\d+)[.)]\s+/;
const LIST_MARKER_PATTERN = /^\s*(?:[-*+]|\d+[.)])\s+/;

const indentOf = (text: string) => text.length - text.trimStart().length;

/** The nearest line above that is indented no deeper than this; a blank line ends the search. */
function lineAbove(document: Text, { number }: Line, deepest: number): string | undefined {
  for (let above = number - 1; above > 0; above--) {
    const { text } = document.line(above);
    if (!text.trim()) return undefined;
    if (indentOf(text) <= deepest) return text;
  }
  return undefined;
}

/** The line at a new indent. An ordered item also takes the number that follows there. */
function moveTo(document: Text, line: Line, indent: number): ChangeSpec {
  const start = " ".repeat(indent);
  const [, before = "", number] = ORDERED_ITEM_PATTERN.exec(line.text) ?? [];
  if (!number) return { from: line.from, to: line.from + indentOf(line.text), insert: start };
  const above = lineAbove(document, line, indent) ?? "";
  const previous = indentOf(above) === indent ? Number(ORDERED_ITEM_PATTERN.exec(above)?.[2] ?? 0) : 0;
  const to = line.from + before.length + number.length;
  return { from: line.from, to, insert: start + (previous + 1) };
}

function selectedLines({ state }: EditorView): Line[] {
  const numbers = new Set<number>();
  for (const { from, to } of state.selection.ranges) {
    const last = state.doc.lineAt(to).number;
    for (let number = state.doc.lineAt(from).number; number <= last; number++) numbers.add(number);
  }
  return [...numbers].sort((a, b) => a - b).map((number) => state.doc.line(number));
}

/** Puts the selected list items below the item above them. Leaves any other selection to the next key binding. */
export function indentListItems(view: EditorView): boolean {
  const document = view.state.doc;
  const changes: ChangeSpec[] = [];
  for (const line of selectedLines(view)) {
    if (!LIST_ITEM_PATTERN.test(line.text)) return false;
    const indent = indentOf(line.text);
    const marker = LIST_MARKER_PATTERN.exec(lineAbove(document, line, indent) ?? "")?.[0];
    const target = marker?.length ?? indent + 2;
    if (target > indent) changes.push(moveTo(document, line, target));
  }
  if (changes.length === 0) return false;
  view.dispatch({ changes, userEvent: "input.indent" });
  return true;
}

/** Puts the selected list items beside the item that they lie below. */
export function outdentListItems(view: EditorView): boolean {
  const document = view.state.doc;
  const changes: ChangeSpec[] = [];
  for (const line of selectedLines(view)) {
    const indent = indentOf(line.text);
    if (!LIST_ITEM_PATTERN.test(line.text) || indent === 0) return false;
    const above = lineAbove(document, line, indent - 1) ?? "";
    changes.push(moveTo(document, line, LIST_ITEM_PATTERN.test(above) ? indentOf(above) : 0));
  }
  view.dispatch({ changes, userEvent: "delete.dedent" });
  return true;
}
