import { Extension, InputRule } from "@tiptap/core";
import { closeHistory } from "@tiptap/pm/history";
import { Fragment, type Node, type ResolvedPos, Slice } from "@tiptap/pm/model";
import { Plugin, TextSelection, type Transaction } from "@tiptap/pm/state";
import { composeOverSelection } from "@/core/composeOverSelection";
import { enterAfterWord } from "@/core/enterAfterWord";
import { completedMarkup, unmakesItalics } from "@/core/markdown/read/markup-in-text";
import { pressWithoutMoving } from "@/core/pressWithoutMoving";
import { formatMarkup, formatNode, textOf } from "./markdown/format-markup";

/** By the document that it led to: where a single star has just made italics. */
const newItalics = new WeakMap<Node, { start: number; end: number }>();

/** Formats what the sign just typed has completed, and answers whether there was something. */
function formatTyped(tr: Transaction, $caret: ResolvedPos): boolean {
  const text = textOf($caret.parent.content);
  const lineStart = text.slice(0, $caret.parentOffset).lastIndexOf("\n") + 1;
  const markup = completedMarkup(text.slice(lineStart), $caret.parentOffset - lineStart);
  if (!markup) return false;
  formatMarkup(tr, $caret.start() + lineStart, markup);
  // What is typed next stands outside.
  tr.setStoredMarks($caret.marks());
  const start = $caret.start() + lineStart + markup.from;
  if (markup.tags.join() === "em") newItalics.set(tr.doc, { start, end: tr.selection.from });
  return true;
}

/** Gives the stars back that have ended no italics after all. */
function takeBackItalics(before: Node, tr: Transaction, caret: number, next: string): boolean {
  const { start = 0, end } = newItalics.get(before) ?? {};
  if (end !== caret || !unmakesItalics(before.textBetween(start, end), next)) return false;
  tr.removeMark(start, end, tr.doc.type.schema.marks.italic).insertText("*", end).insertText("*", start);
  return true;
}

/** Makes a task of the bullet in whose first line the caret stands, and answers whether it stands in one. */
function bulletToTask(tr: Transaction, $caret: ResolvedPos, checked: boolean): boolean {
  if ($caret.depth < 3) return false;
  const [item, list] = [$caret.node(-1), $caret.node(-2)];
  if (item.type.name !== "listItem" || list.type.name !== "bulletList" || $caret.index(-1) > 0) return false;
  const { taskItem, taskList } = tr.doc.type.schema.nodes;
  if (!taskItem || !taskList) return false;

  const [start, at] = [$caret.before(-2), $caret.index(-2)];
  const parts = [
    list.copy(Fragment.from(list.children.slice(0, at))),
    taskList.create(null, taskItem.create({ checked }, item.content)),
    list.copy(Fragment.from(list.children.slice(at + 1))),
  ].filter(({ childCount }) => childCount > 0);
  const taskStart = at > 0 ? start + (parts[0]?.nodeSize ?? 0) : start;
  tr.replaceWith(start, $caret.after(-2), parts);
  tr.setSelection(TextSelection.create(tr.doc, taskStart + 3));
  // One list with the tasks beside it.
  for (const edge of [taskStart + (parts[at > 0 ? 1 : 0]?.nodeSize ?? 0), taskStart]) {
    const { nodeBefore, nodeAfter } = tr.doc.resolve(edge);
    if (nodeBefore?.type === taskList && nodeAfter?.type === taskList) tr.join(edge);
  }
  return true;
}

/** A piece of a line comes without its block. It is read as a part of the one that it goes into. */
const formatPasted = (content: Fragment, target: Node) =>
  content.firstChild?.isInline
    ? formatNode(target.copy(content)).content
    : Fragment.from(content.content.map(formatNode));

const endsWithSign = (text: string) =>
  /[*~`)]$/.test(text) ? { index: text.length - 1, text: text.slice(-1) } : null;

/** The note dialect's own signs. They are read while typing and in a paste just as they are in a stored text. */
export const noteTyping = Extension.create({
  name: "noteTyping",
  // Before the rules of the lists, which know no task in a bullet.
  priority: 1000,
  addInputRules() {
    const { editor } = this;
    return [
      new InputRule({
        find: endsWithSign,
        handler: ({ state: { tr }, range }) => (formatTyped(tr, tr.doc.resolve(range.to)) ? undefined : null),
      }),
      new InputRule({
        find: (text) =>
          newItalics.has(editor.state.doc) ? { index: text.length - 1, text: text.slice(-1) } : null,
        handler: ({ state: { tr }, range, match }) =>
          takeBackItalics(editor.state.doc, tr, range.from, match[0]) ? undefined : null,
      }),
      new InputRule({
        find: /^\s*\[([ xX]?)\]\s$/,
        handler({ state: { tr }, range, match }) {
          tr.delete(range.from, range.to);
          return bulletToTask(tr, tr.doc.resolve(range.from), /x/i.test(match[1] ?? "")) ? undefined : null;
        },
      }),
    ];
  },
  addProseMirrorPlugins: () => [
    enterAfterWord,
    composeOverSelection,
    pressWithoutMoving,
    new Plugin({
      // An undo takes back what was typed since a conversion, and only the next one the conversion itself.
      appendTransaction: (transactions, _before, { tr }) =>
        transactions.some((transaction) => transaction.getMeta("inputRule")) ? closeHistory(tr) : null,
      props: {
        transformPasted: ({ content, openStart, openEnd }, { state }) =>
          new Slice(formatPasted(content, state.selection.$from.parent), openStart, openEnd),
      },
    }),
  ],
});
