import { syntaxTree } from "@codemirror/language";
import { EditorSelection } from "@codemirror/state";
import type { EditorView } from "@codemirror/view";

/** What `toggleInlineFormat` writes around a selection, and by which syntax nodes it finds that again. */
export const INLINE_FORMATS = {
  bold: {
    token: "**",
    wrapper: "StrongEmphasis",
    delimiter: "EmphasisMark",
    label: "B",
    title: "加粗 (⌘/Ctrl+B)",
    key: "Mod-b",
  },
  italic: {
    token: "*",
    wrapper: "Emphasis",
    delimiter: "EmphasisMark",
    label: "I",
    title: "斜体 (⌘/Ctrl+I)",
    key: "Mod-i",
  },
  strikethrough: {
    token: "~~",
    wrapper: "Strikethrough",
    delimiter: "StrikethroughMark",
    label: "S\u0336",
    title: "删除线 (⌘/Ctrl+Shift+S)",
    key: "Shift-Mod-s",
  },
  code: {
    token: "`",
    wrapper: "InlineCode",
    delimiter: "CodeMark",
    label: "</>",
    title: "行内代码 (⌘/Ctrl+E)",
    key: "Mod-e",
  },
} as const;

export type InlineFormat = keyof typeof INLINE_FORMATS;

export const INLINE_FORMAT_KINDS = Object.keys(INLINE_FORMATS) as InlineFormat[];

/** Takes the format off around the selection, or puts it on. */
export function toggleInlineFormat(view: EditorView, kind: InlineFormat): true {
  const { state } = view;
  const { from, to, head, empty } = state.selection.main;
  const { token } = INLINE_FORMATS[kind];
  const marks = findMarks(view, kind) ?? findTypedMarks(view, token);
  if (marks) {
    view.dispatch({ changes: marks.map((mark) => ({ ...mark, insert: "" })), userEvent: "delete" });
    return true;
  }
  const start = from + token.length;
  view.dispatch({
    changes: [
      { from, insert: token },
      { from: to, insert: token },
    ],
    selection: empty
      ? EditorSelection.cursor(start)
      : EditorSelection.range(head === from ? to + token.length : start, head + token.length),
    userEvent: "input",
    scrollIntoView: true,
  });
  return true;
}

/** The marks of the innermost span of this format around the selection. */
function findMarks({ state }: EditorView, kind: InlineFormat) {
  const { from, to, head, empty } = state.selection.main;
  const { wrapper, delimiter } = INLINE_FORMATS[kind];
  const probes: [position: number, side: -1 | 1][] = empty
    ? [[head, -1]]
    : [
        [head, -1],
        [from, 1],
        [to, -1],
      ];
  for (const [position, side] of probes) {
    for (let node = syntaxTree(state).resolveInner(position, side); node.parent; node = node.parent) {
      const marks = node.name === wrapper ? node.getChildren(delimiter) : [];
      const [first, last] = [marks[0], marks.at(-1)];
      if (first && last && first !== last) return [first, last].map(({ from, to }) => ({ from, to }));
    }
  }
  return undefined;
}

/**
 * Marks right around the selection that the parser does not take for a format: a pair without text, or marks beside
 * Chinese punctuation ("**重点：**后面").
 */
function findTypedMarks({ state }: EditorView, token: string) {
  const { from, to, empty } = state.selection.main;
  const around = (start: number, end: number) => state.sliceDoc(Math.max(0, start), end);
  if (around(from - token.length, from) !== token || around(to, to + token.length) !== token)
    return undefined;
  // One "*" of the "**" around a bold word is no italic mark.
  const longer = around(from - token.length - 1, from - token.length) === token[0];
  if (!empty && longer) return undefined;
  return [
    { from: from - token.length, to: from },
    { from: to, to: to + token.length },
  ];
}
