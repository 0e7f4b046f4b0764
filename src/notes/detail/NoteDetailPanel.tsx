import { type MouseEvent, useEffect, useRef, useState } from "react";
import { classes, useIsMobile } from "@/core/ui";
import type { NoteEditorHandle } from "../composer/NoteMarkdownEditor";
import { linkedNoteId, NoteText } from "../markdown/NoteText";
import { ConflictBanner } from "../open-note/ConflictBanner";
import { NoteTimeField } from "../open-note/NoteTimeField";
import { OpenNoteEditor } from "../open-note/OpenNoteEditor";
import { SaveStatus } from "../open-note/SaveStatus";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { countNoteChars } from "../stream/note-facts";
import { DetailTabs } from "./DetailTabs";
import { DetailTools } from "./DetailTools";
import { NotePanel } from "./NotePanel";

/** The open note's text, which saves itself, with its links and its earlier versions. */
export function NoteDetailPanel({ noteId }: { noteId: number }) {
  const store = useNotesStore();
  const isPhone = useIsMobile();
  const editor = useRef<NoteEditorHandle>(null);
  const uploading = useRef(false);
  const [isPreview, setIsPreview] = useState(false);
  useEffect(() => {
    if (!isPhone) editor.current?.focus();
  }, [isPhone]);

  function close() {
    if (uploading.current) return;
    // The time field hands over its value when it is left.
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
    store.closeOpenNote();
  }

  return (
    <NotePanel title="编辑原记录" closeLabel="关闭笔记详情" status={<SaveStatus />} onClose={close}>
      <div className="flex items-center justify-between pt-2 text-faint text-xs">
        <NoteTimeField />
        <CharacterCount />
      </div>
      <DetailTools
        isPreview={isPreview}
        onPreview={setIsPreview}
        format={(kind) => editor.current?.format(kind)}
      />
      <ConflictBanner />
      {/* Hidden, not gone: it keeps what can be undone, and images go on uploading. */}
      <div className={classes("pt-2", isPreview && "hidden")}>
        <OpenNoteEditor
          ref={editor}
          busy={(isUploading) => {
            uploading.current = isUploading;
          }}
        />
      </div>
      {isPreview && <Preview />}
      <DetailTabs noteId={noteId} />
    </NotePanel>
  );
}

function CharacterCount() {
  const count = useNotes((state) => countNoteChars(state.editorText));
  return <span className="tabular-nums">{count} 字</span>;
}

function Preview() {
  const store = useNotesStore();
  const text = useNotes((state) => state.editorText);
  function followLink({ target }: MouseEvent) {
    const linked = linkedNoteId(target);
    if (linked) store.openLinkedNote(linked);
  }
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a link answers its keys by a click
    // biome-ignore lint/a11y/noStaticElementInteractions: only the links inside are pressed
    <div onClick={followLink} className="min-h-40 pt-2">
      <NoteText text={text} className="text-lg" />
    </div>
  );
}
