import { type Ref, useMemo } from "react";
import { ComposerInsertTools } from "../composer/ComposerInsertTools";
import { type NoteEditorHandle, NoteMarkdownEditor } from "../composer/NoteMarkdownEditor";
import { useNotes, useNotesStore } from "../state/NotesProvider";

interface OpenNoteEditorProps {
  /** Told whether images upload: the panel must stay open then. */
  busy(uploading: boolean): void;
  className?: string;
  ref?: Ref<NoteEditorHandle>;
}

/** The open note's text, which saves itself. Give it the note's id as key. */
export function OpenNoteEditor({ busy, className, ref }: OpenNoteEditorProps) {
  const store = useNotesStore();
  const text = useNotes((state) => state.editorText);
  const tags = useNotes((state) => state.tags);
  const tagNames = useMemo(() => tags.map(({ name }) => name), [tags]);
  return (
    <ComposerInsertTools text={text} change={store.editOpenNote} busy={busy} className={className}>
      <NoteMarkdownEditor
        ref={ref}
        value={text}
        onChange={store.editOpenNote}
        tags={tagNames}
        ariaLabel="编辑随手记"
        placeholder="写下你的想法…"
        className="min-h-40"
      />
    </ComposerInsertTools>
  );
}
