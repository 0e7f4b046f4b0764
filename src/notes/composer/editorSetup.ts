import {
  history,
  historyKeymap,
  indentLess,
  indentMore,
  standardKeymap,
  toggleTabFocusMode,
} from "@codemirror/commands";
import {
  deleteMarkupBackward,
  insertNewlineContinueMarkupCommand,
  markdownLanguage,
} from "@codemirror/lang-markdown";
import { forceParsing, indentUnit, Language } from "@codemirror/language";
import { type Extension, Prec } from "@codemirror/state";
import { EditorView, type KeyBinding, keymap, tooltips, ViewPlugin } from "@codemirror/view";
import type { MarkdownParser } from "@lezer/markdown";
import { webAddresses } from "common/web-address";
import { takeKeysAfterWord } from "@/core/takeKeysAfterWord";
import { editorLook } from "./editorLook";
import { INLINE_FORMAT_KINDS, INLINE_FORMATS, toggleInlineFormat } from "./inline-formats";
import { linkOnPaste } from "./link-on-paste";
import { indentListItems, outdentListItems } from "./list-indentation";
import { noteMarkup } from "./note-markup";
import { tagCompletion } from "./tag-completion";

interface EditorHooks {
  tags(): readonly string[];
  submit(): void;
  /** Sees every key first; the editor leaves alone what it cancels. */
  keyDown(event: KeyboardEvent): void;
}

const continueMarkup = insertNewlineContinueMarkupCommand({ nonTightLists: false });

// The language package's own set-up would bring the grammars of HTML, CSS and JavaScript along.
const markdown: Extension = [
  new Language(
    markdownLanguage.data,
    (markdownLanguage.parser as MarkdownParser).configure([webAddresses, noteMarkup()]),
  ),
  linkOnPaste,
  Prec.high(
    keymap.of([
      {
        key: "Enter",
        run(view) {
          // After each key the editor parses for 20 ms at most: on a slow machine it may not know the last item yet.
          forceParsing(view, view.state.doc.length, 200);
          return continueMarkup(view);
        },
      },
      { key: "Backspace", run: deleteMarkupBackward },
    ]),
  ),
];

const keysAfterWord = ViewPlugin.define((view) => {
  // Its types leave out what is the library's own.
  const library = view as unknown as { inputState: { compositionPendingKey: boolean } };
  const stop = takeKeysAfterWord(view.contentDOM, () => {
    library.inputState.compositionPendingKey = false;
  });
  return { destroy: stop };
});

/** What the on-screen keyboard leaves visible. */
function visibleSpace() {
  const { offsetLeft, offsetTop, width, height } = visualViewport ?? {
    offsetLeft: 0,
    offsetTop: 0,
    width: innerWidth,
    height: innerHeight,
  };
  return { left: offsetLeft, top: offsetTop, right: offsetLeft + width, bottom: offsetTop + height };
}

/** The note editor without what changes while it lives. */
export function editorSetup({ tags, submit, keyDown }: EditorHooks): Extension {
  const run = () => {
    submit();
    return true;
  };
  const bindings: KeyBinding[] = [
    ...INLINE_FORMAT_KINDS.map((kind) => ({
      key: INLINE_FORMATS[kind].key,
      run: (view: EditorView) => toggleInlineFormat(view, kind),
    })),
    { key: "Meta-Enter", run },
    { key: "Ctrl-Enter", run },
    {
      key: "Escape",
      run(view) {
        view.contentDOM.blur();
        return true;
      },
    },
    { key: "Tab", run: indentListItems, shift: outdentListItems },
    { key: "Tab", run: indentMore, shift: indentLess },
    // In a panel Escape closes that: without a mouse this is the way on to what stands below the editor.
    { key: "Ctrl-m", mac: "Shift-Alt-m", run: toggleTabFocusMode },
  ];
  return [
    Prec.highest(EditorView.domEventHandlers({ keydown: (event) => keyDown(event) })),
    keysAfterWord,
    history(),
    indentUnit.of("  "),
    tagCompletion(tags),
    markdown,
    EditorView.lineWrapping,
    // The line being written keeps away from the edge, and from the tools that stay above it.
    EditorView.cursorScrollMargin.of({ x: 5, y: 56 }),
    tooltips({ tooltipSpace: visibleSpace }),
    keymap.of([...bindings, ...standardKeymap, ...historyKeymap]),
    editorLook,
  ];
}
