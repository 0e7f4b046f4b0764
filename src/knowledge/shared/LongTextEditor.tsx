/*
 * Wraps a CodeMirror editor, which keeps its own document, as a React field with a value and an
 * onChange. Typing goes out through a handover that may wait for a pause; a value set from outside
 * comes in as a change to the document. What was last exchanged is remembered, which keeps the two
 * directions from echoing each other. The editor is built once, on mount.
 */
import { history, historyKeymap, standardKeymap } from "@codemirror/commands";
import { Transaction } from "@codemirror/state";
import { EditorView, keymap } from "@codemirror/view";
import { difference } from "common/difference";
import { useLayoutEffect, useRef } from "react";
import { createHandover } from "./createHandover";
import type { LongTextProps } from "./TextField";

const look = EditorView.theme({
  "&": { height: "100%" },
  "&.cm-focused": { outline: "none" },
  ".cm-scroller": { fontFamily: "inherit", lineHeight: "inherit" },
  ".cm-content": { padding: "0", caretColor: "var(--accent)" },
  ".cm-line": { padding: "0" },
});

/** A text area that lays out only what is in sight. */
export default function LongTextEditor(props: LongTextProps) {
  const { rows, value, disabled } = props;
  const box = useRef<HTMLDivElement>(null);
  const view = useRef<EditorView>(undefined);
  /** What the editor was given or has told last. */
  const told = useRef(value);
  // The editor outlives the render that built it; through this ref it calls the onChange of the
  // latest one.
  const latest = useRef(props);
  latest.current = props;

  useLayoutEffect(() => {
    const { label, value, autoFocus, caret } = latest.current;
    const attributes = { "aria-label": label, autocorrect: "on", autocapitalize: "on", spellcheck: "true" };
    const telling = createHandover(() => {
      // After the cleanup has cleared the ref, a pause that ends late tells nobody.
      if (view.current !== editor) return;
      told.current = editor.state.doc.toString();
      latest.current.onChange(told.current);
    });
    const editor = new EditorView({
      doc: value,
      parent: box.current ?? undefined,
      extensions: [
        history(),
        keymap.of([...standardKeymap, ...historyKeymap]),
        EditorView.lineWrapping,
        EditorView.contentAttributes.of(attributes),
        EditorView.updateListener.of(({ transactions, state: { doc } }) => {
          if (transactions.some((change) => change.docChanged && !change.annotation(Transaction.remote)))
            telling.handOnAfterKey(doc.length);
        }),
        // Before a button is pressed.
        EditorView.domEventHandlers({ blur: telling.flush }),
        look,
      ],
    });
    view.current = editor;
    // Compared with undefined, because 0 is a caret position too.
    if (autoFocus || caret !== undefined) editor.focus();
    if (caret !== undefined) editor.dispatch({ selection: { anchor: caret }, scrollIntoView: true });
    const life = new AbortController();
    // Before anybody else hears that the page may end, and stores what was handed on.
    for (const type of ["visibilitychange", "pagehide"])
      window.addEventListener(type, telling.flush, { capture: true, signal: life.signal });
    return () => {
      // Takes both window listeners away at once.
      life.abort();
      view.current = undefined;
      editor.destroy();
    };
  }, []);

  useLayoutEffect(() => {
    const editor = view.current;
    // What the editor told comes back as the new value; writing it in again would be needless
    // work.
    if (!editor || value === told.current) return;
    told.current = value;
    const { state } = editor;
    // The editor has its own line breaks.
    const { start, removed, added } = difference(state.doc.toString(), state.toText(value).toString());
    // Replaces only the stretch that differs, so the caret can stay where it is. From "abcd" to
    // "abXd", "c" gives way to "X" between 2 and 3. The annotation keeps the update listener from
    // handing the change back.
    editor.dispatch({
      changes: { from: start, to: start + removed.length, insert: added },
      annotations: Transaction.remote.of(true),
    });
  }, [value]);

  return (
    <div
      ref={box}
      inert={disabled}
      className="kit-field kit-text-area resize-y overflow-hidden inert:opacity-60"
      style={{ height: `${rows + 1}lh` }}
    />
  );
}
