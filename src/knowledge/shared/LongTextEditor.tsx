import { history, historyKeymap, standardKeymap } from "@codemirror/commands";
import { EditorView, keymap } from "@codemirror/view";
import { useLayoutEffect, useRef } from "react";
import type { TextFieldProps } from "./TextField";

const look = EditorView.theme({
  "&": { height: "100%" },
  "&.cm-focused": { outline: "none" },
  ".cm-scroller": { fontFamily: "inherit", lineHeight: "inherit" },
  ".cm-content": { padding: "0", caretColor: "var(--accent)" },
  ".cm-line": { padding: "0" },
});

/** A text area that lays out only what is in sight. */
export default function LongTextEditor(props: TextFieldProps) {
  const { label, rows, start, autoFocus, disabled, onChange } = props;
  const box = useRef<HTMLDivElement>(null);
  const latest = useRef({ label, start, autoFocus, onChange });
  latest.current.onChange = onChange;

  useLayoutEffect(() => {
    const { label, start, autoFocus } = latest.current;
    const attributes = { "aria-label": label, autocorrect: "on", autocapitalize: "on", spellcheck: "true" };
    const view = new EditorView({
      doc: start,
      parent: box.current ?? undefined,
      extensions: [
        history(),
        keymap.of([...standardKeymap, ...historyKeymap]),
        EditorView.lineWrapping,
        EditorView.contentAttributes.of(attributes),
        EditorView.updateListener.of(({ docChanged, state: { doc } }) => {
          // To join the lines of a long text at every key would take longer than the key itself.
          if (docChanged) latest.current.onChange(doc.length < 1000 ? doc.toString() : doc);
        }),
        look,
      ],
    });
    if (autoFocus) view.focus();
    return () => view.destroy();
  }, []);

  return (
    <div
      ref={box}
      inert={disabled}
      className="kit-field kit-text-area resize-y overflow-hidden inert:opacity-60"
      style={{ height: `${rows + 1}lh` }}
    />
  );
}
