import { Copy, Link2 } from "lucide-react";
import { Button, classes, useToast } from "@/core/ui";
import type { InlineFormat } from "../composer/inlineFormats";
import { NoteFormatToolbar } from "../composer/NoteFormatToolbar";
import { copyText } from "../copyText";
import { useNotesStore } from "../state/NotesProvider";
import { messageOf } from "../state/page";
import { linkToNote } from "./note-links";

interface DetailToolsProps {
  isPreview: boolean;
  onPreview(isPreview: boolean): void;
  format(kind: InlineFormat): void;
}

export function DetailTools({ isPreview, onPreview, format }: DetailToolsProps) {
  const store = useNotesStore();
  const toast = useToast();

  function copyContent() {
    const { selectedNote, editorText } = store.getState();
    if (selectedNote) store.copyNoteMarkdown({ ...selectedNote, content: editorText });
  }

  async function copyLink() {
    const { selectedNote } = store.getState();
    if (!selectedNote) return;
    try {
      await copyText(linkToNote(selectedNote));
      toast.success("已复制笔记链接");
    } catch (error) {
      toast.error(messageOf(error, "复制失败"));
    }
  }

  return (
    <div className="md:-mx-5 md:sticky top-0 z-10 flex flex-wrap items-center gap-x-3 gap-y-1 bg-page py-2 md:px-5">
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
          onClick={copyContent}
        >
          复制正文
        </Button>
        <Button
          kind="quiet"
          size="sm"
          title="复制后粘贴到另一篇笔记，即可建立双向链接"
          icon={<Link2 size={14} />}
          onClick={copyLink}
        >
          复制链接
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

const ModeButton = ({ active, ...rest }: ModeButtonProps) => (
  <button
    type="button"
    aria-pressed={active}
    {...rest}
    className={classes(
      "h-7 rounded-md px-2.5 text-sm transition-colors max-md:h-11 max-md:px-3.5",
      active ? "bg-accent-soft font-medium text-accent" : "text-muted hover:bg-hover hover:text-ink",
    )}
  />
);
