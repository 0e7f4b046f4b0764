import { forceParsing, syntaxTree } from "@codemirror/language";
import { EditorSelection, type EditorState, type Line } from "@codemirror/state";
import type { EditorView } from "@codemirror/view";
import {
  FORMATTABLE,
  findMarkup,
  HAIR_SPACE,
  LINE_SIGNS,
  plainText,
  replaceMarkup,
} from "common/typed-markup";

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

/** Commas and blanks at the ends of the words stay outside: beside these the marks would be text. */
const wordsIn = (selected: string, kind: InlineFormat) =>
  (kind !== "code" && FORMATTABLE.exec(selected)?.[0].replace(/[\s,，、]+$/, "")) || selected;

const textStart = ({ from, text }: Line) => from + (new RegExp(LINE_SIGNS).exec(text)?.[0].length ?? 0);

/** Takes the format off around the selection, or puts it on. */
export function toggleInlineFormat(view: EditorView, kind: InlineFormat): true {
  const { state } = view;
  const { main } = state.selection;
  const { token } = INLINE_FORMATS[kind];
  const firstLine = state.doc.lineAt(main.from);
  if (!main.empty && (main.to > firstLine.to || main.from < textStart(firstLine)))
    return toggleFormatOfLines(view, kind);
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
  const words = wordsIn(selected, kind);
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

const WORDS = /[\p{L}\p{N}\p{Extended_Pictographic}]/u;
/** A gap that parts no signs any more from the word before them. */
const LOOSE_GAP = new RegExp(`${HAIR_SPACE}(?![*~])`, "g");
/** Signs are text there, or make the block. */
const UNFORMATTED = /^(?:FencedCode|CodeBlock|Table)$/;
/** No format begins or ends inside these. */
const WHOLE = /^(?:Emphasis|StrongEmphasis|Strikethrough|InlineCode|Link|Image|URL)$/;

const asRead = (line: string) => plainText(line).replaceAll(HAIR_SPACE, "");

/** Writes the words that have a format in another way. Signs that are none, as in "138****5678", are left alone. */
function replaceFormat(text: string, token: string, write: (words: string) => string) {
  if (token === "`") return text.replace(/`([^`\n]+)`/g, (_, words) => write(words));
  return replaceMarkup(text, (sign, words) => {
    if (sign !== token && !(sign === "***" && sign.startsWith(token))) return sign + words + sign;
    const other = sign.slice(token.length);
    return write(other + words + other);
  });
}

/** Puts the format on the selected words of a line, or takes it off, unless the line would then read otherwise. */
function toggleInLine(state: EditorState, line: Line, kind: InlineFormat) {
  const { token } = INLINE_FORMATS[kind];
  const { main } = state.selection;
  const start = Math.max(main.from, textStart(line));
  const selected = state.sliceDoc(start, Math.max(start, Math.min(main.to, line.to)));
  const words = wordsIn(selected, kind);
  if (!WORDS.test(plainText(words))) return [];
  let from = start + selected.indexOf(words);
  let to = from + words.length;
  let takesFormat = true;
  syntaxTree(state).iterate({
    from,
    to,
    enter(node) {
      if (node.from >= to || node.to <= from) return;
      if (UNFORMATTED.test(node.name)) takesFormat = false;
      if (WHOLE.test(node.name)) [from, to] = [Math.min(from, node.from), Math.max(to, node.to)];
    },
  });
  if (!takesFormat) return [];
  if (kind !== "code" && state.sliceDoc(from - 1, from) === HAIR_SPACE) from -= 1;

  const text = state.sliceDoc(from, to);
  const isFormatted = (text: string) => !WORDS.test(replaceFormat(text, token, () => ""));
  const hasFormat = isFormatted(text);
  const bare = replaceFormat(text, token, (inner) => inner).replace(LOOSE_GAP, "");
  const insert = hasFormat ? bare : gapBefore(state, from, token) + token + bare.trimStart() + token;
  const changed = state.sliceDoc(line.from, from) + insert + state.sliceDoc(to, line.to);
  const readsAlike = kind === "code" || asRead(changed) === asRead(line.text);
  return readsAlike && isFormatted(insert) !== hasFormat ? [{ from, to, insert, hasFormat }] : [];
}

/** Each line gets marks of its own, behind what makes it an item: around several lines they would be text. */
function toggleFormatOfLines(view: EditorView, kind: InlineFormat): true {
  forceParsing(view, view.state.selection.main.to, 200);
  const { state } = view;
  const { from, to, head, anchor } = state.selection.main;
  const found = [];
  for (let at = from; at <= to; at = state.doc.lineAt(at).to + 1)
    found.push(...toggleInLine(state, state.doc.lineAt(at), kind));
  const takesOff = found.every(({ hasFormat }) => hasFormat);
  const changes = state.changes(found.filter(({ hasFormat }) => hasFormat === takesOff));
  const [start, end] = [changes.mapPos(from, -1), changes.mapPos(to, 1)];
  view.dispatch({
    changes,
    selection: head < anchor ? EditorSelection.range(end, start) : EditorSelection.range(start, end),
    userEvent: takesOff ? "delete" : "input",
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
