/*
 * Draws the formatting buttons of an editor from one table, `TOOLS`. The `run` of each entry only
 * adds its command to the chain it is handed, so one function serves both the dry run that greys a
 * button out and the click that changes the text. `useEditorState` derives the pressed and idle
 * flags from the editor, and rendering joins them to the tools by index.
 */
import { type ChainedCommands, type Editor, useEditorState } from "@tiptap/react";
import {
  Bold,
  Heading1,
  Heading2,
  Heading3,
  Italic,
  List,
  ListOrdered,
  type LucideIcon,
  Redo2,
  Strikethrough,
  TextQuote,
  Underline,
  Undo2,
} from "lucide-react";
import { Fragment } from "react";
import { IconButton } from "../../core/kit/Button";
import { Separator } from "../../core/kit/display";
import { messages } from "../../locales";

interface Tool {
  label: string;
  Icon: LucideIcon;
  /**
   * Must hand the chain back unexecuted: the caller decides whether it is a trial or the real
   * thing, and calls `.run()` itself.
   */
  run(chain: ChainedCommands): ChainedCommands;
  /** The mark or block that shows it as pressed. */
  active?: [name: string, attributes?: object];
  /** Disabled while its command can do nothing. */
  isChecked?: boolean;
  beginsGroup?: boolean;
}

type Named = "bold" | "italic" | "strikethrough" | "underline" | "bulletList" | "orderedList";
/**
 * Called while `TOOLS` is being built, so each text is looked up once, when the module loads.
 */
const named = (name: Named) => messages[`pages.createEmail.editor.menuBar.${name}`]();

/**
 * The level is part of `active`, so with the caret in an H1 the H2 button is not pressed.
 */
const heading = (level: 1 | 2 | 3, Icon: LucideIcon): Tool => ({
  label: `H${level}`,
  Icon,
  run: (chain) => chain.toggleHeading({ level }),
  active: ["heading", { level }],
});

/**
 * `name` is the mark in the schema and `label` the key of its text. They can differ, as with
 * "strike" and "strikethrough".
 */
const mark = (name: string, label: Named, Icon: LucideIcon): Tool => ({
  label: named(label),
  Icon,
  run: (chain) => chain.toggleMark(name),
  active: [name],
  isChecked: name !== "underline",
});

const list = (name: "bulletList" | "orderedList", Icon: LucideIcon): Tool => ({
  label: named(name),
  Icon,
  run: (chain) => chain.toggleList(name, "listItem"),
  active: [name],
});

/**
 * Order here is order on screen. Labels double as React keys, so no two tools may share one.
 */
const TOOLS: Tool[] = [
  { label: "Undo", Icon: Undo2, run: (chain) => chain.undo(), isChecked: true },
  { label: "Redo", Icon: Redo2, run: (chain) => chain.redo(), isChecked: true },
  heading(1, Heading1),
  heading(2, Heading2),
  heading(3, Heading3),
  { ...mark("bold", "bold", Bold), beginsGroup: true },
  mark("italic", "italic", Italic),
  mark("strike", "strikethrough", Strikethrough),
  mark("underline", "underline", Underline),
  { ...list("bulletList", List), beginsGroup: true },
  list("orderedList", ListOrdered),
  { label: "Block Quote", Icon: TextQuote, run: (chain) => chain.toggleBlockquote(), active: ["blockquote"] },
];

export function ComposerToolbar({ editor, disabled }: { editor: Editor; disabled: boolean }) {
  const states = useEditorState({
    editor,
    // `can().chain()` tries the command without dispatching it. Undo and Redo have no `active`, so
    // `isPressed` stays undefined and React leaves `aria-pressed` off them.
    selector: () =>
      TOOLS.map(({ run, active, isChecked }) => ({
        isPressed: active && editor.isActive(...active),
        isIdle: isChecked && !run(editor.can().chain()).run(),
      })),
  });
  return (
    <div role="toolbar" aria-label="Formatting" className="flex flex-wrap items-center gap-0.5">
      {TOOLS.map(({ label, Icon, run, beginsGroup }, index) => (
        <Fragment key={label}>
          {beginsGroup && <Separator orientation="vertical" className="m-1.5 max-md:hidden" />}
          <IconButton
            label={label}
            tabIndex={-1}
            aria-pressed={states[index]?.isPressed}
            disabled={disabled || states[index]?.isIdle}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => run(editor.chain().focus()).run()}
          >
            <Icon />
          </IconButton>
        </Fragment>
      ))}
    </div>
  );
}
