import { useEffect, useRef, useState } from "react";
import { classes, useIsMobile } from "@/core/ui";
import type { NoteEditorHandle } from "../composer/NoteMarkdownEditor";
import { NoteText } from "../markdown/NoteText";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { countNoteChars } from "../stream/note-facts";
import { ConflictBanner } from "./ConflictBanner";
import { DetailTabs } from "./DetailTabs";
import { DetailTools } from "./DetailTools";
import { NotePanel } from "./NotePanel";
import { NoteTimeField } from "./NoteTimeField";
import { OpenNoteEditor } from "./OpenNoteEditor";
import { SaveStatus } from "./SaveStatus";

/** The open note's text, which saves itself, with its links and its earlier versions. */
export function NoteDetailPanel({ noteId }: { noteId: number }) {
  const store = useNotesStore();
  const isPhone = useIsMobile();
  const editor = useRef<NoteEditorHandle>(null);
  const [isPreview, setIsPreview] = useState(false);
  useEffect(() => {
    if (!isPhone) editor.current?.focus();
  }, [isPhone]);

  function close() {
    // The time field hands over its value when it is left.
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
    store.closeOpenNote();
  }

  return (
    <NotePanel title="编辑原记录" closeLabel="关闭笔记详情" status={<SaveStatus />} onClose={close}>
      <div className="flex items-center justify-between pt-2 text-faint text-xs">
        <NoteTimeField noteId={noteId} />
        <CharacterCount />
      </div>
      {/* In sight wherever a long text is being written. */}
      <div className="-mx-5 max-md:-mx-4 sticky top-0 z-10 flow-root bg-page px-5 max-md:px-4">
        <DetailTools
          isPreview={isPreview}
          onPreview={setIsPreview}
          format={(kind) => editor.current?.format(kind)}
        />
        <ConflictBanner />
      </div>
      {/* Hidden, not gone: it keeps what can be undone, and images go on uploading. */}
      <div className={classes("pt-2", isPreview && "hidden")}>
        <OpenNoteEditor ref={editor} />
      </div>
      {isPreview && <Preview />}
      <DetailTabs noteId={noteId} />
    </NotePanel>
  );
}

function CharacterCount() {
  const text = useNotes((state) => state.editorText);
  return <span className="tabular-nums">{countNoteChars(text)} 字</span>;
}

function Preview() {
  const text = useNotes((state) => state.editorText);
  return <NoteText text={text} className="min-h-40 pt-2" />;
}
