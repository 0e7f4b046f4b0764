import { syntaxTree } from "@codemirror/language";
import { EditorSelection, type EditorState } from "@codemirror/state";
import type { EditorView } from "@codemirror/view";
import { FORMATTABLE, findMarkup, HAIR_SPACE } from "common/typed-markup";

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

function gapBefore({ doc }: EditorState, position: number, token: string) {
  const { from, text } = doc.lineAt(position);
  const before = text.slice(0, position - from);
  const isMarkup = (start: string) =>
    findMarkup(`${start}${token}字${token}`).some(({ from }) => from === start.length);
  const isNeeded = !/[*~]$/.test(before) && !isMarkup(before) && isMarkup(before + HAIR_SPACE);
  return isNeeded ? HAIR_SPACE : "";
}

/** Takes the format off around the selection, or puts it on. */
export function toggleInlineFormat(view: EditorView, kind: InlineFormat): true {
  const { state } = view;
  const { main } = state.selection;
  const { token } = INLINE_FORMATS[kind];
  const marks = findMarks(view, kind) ?? findTypedMarks(view, token);
  if (marks) {
    const changes = marks.map(({ from, to }) => ({
      from: state.sliceDoc(Math.max(0, from - 1), from) === HAIR_SPACE ? from - 1 : from,
      to,
    }));
    view.dispatch({ changes, userEvent: "delete" });
    return true;
  }
  const selected = state.sliceDoc(main.from, main.to);
  // Commas and blanks at the ends of the words stay outside: beside these the marks would be text.
  const words = (kind !== "code" && FORMATTABLE.exec(selected)?.[0].replace(/[\s,，、]+$/, "")) || selected;
  const from = main.from + selected.indexOf(words);
  const gap = gapBefore(state, from, token);
  const start = from + gap.length + token.length;
  const end = start + words.length;
  view.dispatch({
    changes: [
      { from, insert: gap + token },
      { from: from + words.length, insert: token },
    ],
    selection:
      main.head < main.anchor ? EditorSelection.range(end, start) : EditorSelection.range(start, end),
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
 * Marks right around the selection that the parser does not take for a format: a pair without text, or single stars
 * inside a sentence ("很*重要*的").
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
