import { closeCompletion, completionStatus } from "@codemirror/autocomplete";
import { Compartment, type Extension } from "@codemirror/state";
import { EditorView, placeholder as showPlaceholder } from "@codemirror/view";
import { type Ref, use, useImperativeHandle, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { classes, LAYERS, useBackDismiss } from "@/core/ui";
import { editorSetup } from "./editorSetup";
import { EnclosingTools } from "./enclosing-tools";
import { followValue } from "./followValue";
import { type InlineFormat, toggleInlineFormat } from "./inline-formats";

export interface NoteEditorHandle {
  focus(): void;
  /** Also while another window or tab is in front. */
  hasFocus(): boolean;
  format(kind: InlineFormat): void;
  insertTag(name: string): void;
}

interface NoteMarkdownEditorProps {
  value: string;
  /** The value was written elsewhere: undoing leads to no text from before it. */
  isReread?: boolean;
  onChange(text: string): void;
  placeholder?: string;
  ariaLabel: string;
  /** For its size: it takes the height of its text up to a maximum, and scrolls inside then. */
  className?: string;
  /** Cmd+Enter and Ctrl+Enter. The owner has the last text by then. */
  onSubmit?(): void;
  /** Sees every key first; the editor leaves alone what it cancels. */
  onKeyDown?(event: KeyboardEvent): void;
  /** Offered after a "#". */
  tags?: readonly string[];
  "aria-expanded"?: boolean;
  "aria-controls"?: string;
  "aria-activedescendant"?: string;
  ref?: Ref<NoteEditorHandle>;
}

type Aria = Pick<NoteMarkdownEditorProps, "aria-expanded" | "aria-controls" | "aria-activedescendant">;

function changing(placeholder: string, ariaLabel: string, aria: Aria): Extension {
  const present = Object.entries(aria).filter(([, value]) => value !== undefined);
  return [
    placeholder ? showPlaceholder(placeholder) : [],
    EditorView.contentAttributes.of({
      "aria-label": ariaLabel,
      "aria-description": "Tab 键用于缩进；按 Ctrl+M（macOS 按 ⌥⇧M）后改为移动焦点",
      autocorrect: "on",
      autocapitalize: "on",
      spellcheck: "true",
      ...Object.fromEntries(present.map(([name, value]) => [name, String(value)])),
    }),
  ];
}

/** The Markdown editor of quick notes. */
export function NoteMarkdownEditor(props: NoteMarkdownEditorProps) {
  const { value, isReread, placeholder = "", ariaLabel, className, ref } = props;
  const expanded = props["aria-expanded"];
  const controls = props["aria-controls"];
  const active = props["aria-activedescendant"];
  const latest = useRef(props);
  latest.current = props;
  const box = useRef<HTMLDivElement>(null);
  const editor = useRef<EditorView>(null);
  const [follower] = useState(() => followValue((text) => latest.current.onChange(text)));
  const [attributes] = useState(() => new Compartment());
  const [completing, setCompleting] = useState(false);
  const tools = use(EnclosingTools);
  // Escape closes the list of tags, not the sheet around the editor.
  useBackDismiss(
    completing,
    () => editor.current && closeCompletion(editor.current),
    LAYERS.completion.priority,
  );

  useLayoutEffect(() => {
    function submit() {
      const { value, onChange } = latest.current;
      const text = follower.text(view);
      if (text !== value) flushSync(() => onChange(text));
      latest.current.onSubmit?.();
    }
    const text = latest.current.value;
    const view = new EditorView({
      doc: text,
      selection: { anchor: text.replace(/\r\n/g, "\n").length },
      parent: box.current ?? undefined,
      extensions: [
        editorSetup({
          tags: () => latest.current.tags ?? [],
          submit,
          keyDown: (event) => latest.current.onKeyDown?.(event),
        }),
        attributes.of([]),
        follower.extension,
        EditorView.updateListener.of(({ state }) => setCompleting(completionStatus(state) === "active")),
      ],
    });
    editor.current = view;
    if (tools) {
      tools.current = {
        text: () => follower.text(view),
        goToEnd: () => view.dispatch({ selection: { anchor: view.state.doc.length }, scrollIntoView: true }),
      };
    }
    return () => {
      if (tools) tools.current = null;
      editor.current = null;
      view.destroy();
    };
  }, [follower, attributes, tools]);

  useLayoutEffect(() => {
    const aria = { "aria-expanded": expanded, "aria-controls": controls, "aria-activedescendant": active };
    editor.current?.dispatch({ effects: attributes.reconfigure(changing(placeholder, ariaLabel, aria)) });
  }, [attributes, placeholder, ariaLabel, expanded, controls, active]);

  useLayoutEffect(() => {
    if (editor.current) follower.take(editor.current, value, isReread);
  });

  useImperativeHandle(
    ref,
    () => ({
      focus: () => editor.current?.focus(),
      hasFocus: () => editor.current?.contentDOM === document.activeElement,
      format(kind) {
        if (editor.current) toggleInlineFormat(editor.current, kind);
        editor.current?.focus();
      },
      insertTag(name) {
        const view = editor.current;
        if (!view) return;
        const { from, to } = view.state.selection.main;
        const apart = /\S/.test(view.state.sliceDoc(Math.max(0, from - 1), from));
        const insert = `${apart ? " " : ""}#${name} `;
        view.dispatch({
          changes: { from, to, insert },
          selection: { anchor: from + insert.length },
          userEvent: "input",
          scrollIntoView: true,
        });
        view.focus();
      },
    }),
    [],
  );

  return <div ref={box} className={classes("flex min-h-0 flex-col text-lg max-md:text-[16px]", className)} />;
}
