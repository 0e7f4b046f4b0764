/*
 * The bar above the open note's text: the switch between writing and preview, the format buttons,
 * and copying of text or link. It holds no state of its own. Mode and formatting go to the parent
 * through props, whereas copying goes straight to the store.
 */
import { Copy, Link2 } from "lucide-react";
import { Button, classes } from "@/core/ui";
import type { InlineFormat } from "../composer/inline-formats";
import { NoteFormatToolbar } from "../composer/NoteFormatToolbar";
import { useNotesStore } from "../state/NotesProvider";

interface DetailToolsProps {
  isPreview: boolean;
  onPreview(isPreview: boolean): void;
  /**
   * Passed on to the toolbar, which is there only while editing, since a preview has nothing to
   * format.
   */
  format(kind: InlineFormat): void;
}

export function DetailTools({ isPreview, onPreview, format }: DetailToolsProps) {
  const store = useNotesStore();

  // The editor may be ahead of the selected note, so its text replaces the note's content in the
  // copy. Reading the state at the click also spares this bar a render on each keystroke.
  function copyContent() {
    const { selectedNote, editorText } = store.getState();
    if (selectedNote) store.copyNoteMarkdown({ ...selectedNote, content: editorText });
  }

  // Takes the selected note as the store has it, without the editor's current text.
  function copyLink() {
    const { selectedNote } = store.getState();
    if (selectedNote) store.copyNoteLink(selectedNote);
  }

  return (
    <div className="flex flex-wrap items-center py-2 md:gap-x-3 max-md:py-1 print:hidden">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms */}
      <div role="group" aria-label="笔记显示模式" className="flex gap-0.5">
        <ModeButton title="继续编辑 Markdown" active={!isPreview} onClick={() => onPreview(false)}>
          编辑
        </ModeButton>
        <ModeButton title="预览 Markdown 排版" active={isPreview} onClick={() => onPreview(true)}>
          预览
        </ModeButton>
      </div>
      {!isPreview && <NoteFormatToolbar format={format} />}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms */}
      <div role="group" aria-label="笔记复制操作" className="-mr-2 ml-auto flex">
        <Button
          kind="quiet"
          size="sm"
          title="复制当前 Markdown 正文"
          icon={<Copy size={14} />}
          className="max-md:w-11"
          onClick={copyContent}
        >
          <span className="max-md:sr-only">复制正文</span>
        </Button>
        <Button
          kind="quiet"
          size="sm"
          title="复制后粘贴到另一篇笔记，即可建立双向链接"
          icon={<Link2 size={14} />}
          className="max-md:w-11"
          onClick={copyLink}
        >
          <span className="max-md:sr-only">复制链接</span>
        </Button>
      </div>
    </div>
  );
}

interface ModeButtonProps {
  title: string;
  active: boolean;
  onClick(): void;
  children: string;
}

/**
 * active is taken out of the props because a button has no such attribute; it becomes aria-pressed
 * and the colours. The rest, children included, goes to the button as it is.
 */
const ModeButton = ({ active, ...rest }: ModeButtonProps) => (
  <button
    type="button"
    aria-pressed={active}
    {...rest}
    className={classes(
      "h-7 rounded-md px-2.5 text-sm transition-colors max-md:h-11 max-md:min-w-11",
      active ? "bg-accent-soft font-medium text-accent" : "text-muted hover:bg-hover hover:text-ink",
    )}
  />
);
