/*
 * Connects the Markdown editor and its insert tools to the open note in the store. Both change the
 * text through the same store action, and uploads report to the store as panelUploading, where
 * code outside this component can see them.
 */
import { type Ref, useMemo } from "react";
import { ComposerInsertTools } from "../composer/ComposerInsertTools";
import { type NoteEditorHandle, NoteMarkdownEditor } from "../composer/NoteMarkdownEditor";
import { useNotes, useNotesStore } from "../state/NotesProvider";

/** The open note's text, which saves itself. */
export function OpenNoteEditor({ ref }: { ref: Ref<NoteEditorHandle> }) {
  const store = useNotesStore();
  const text = useNotes((state) => state.editorText);
  const isReread = useNotes((state) => state.isReread);
  const tags = useNotes((state) => state.tags);
  // Each keystroke renders this component anew; the memo keeps the same array of names until the
  // tags change.
  const tagNames = useMemo(() => tags.map(({ name }) => name), [tags]);
  return (
    <ComposerInsertTools
      text={text}
      change={store.editOpenNote}
      busy={(panelUploading) => store.setState({ panelUploading })}
    >
      <NoteMarkdownEditor
        ref={ref}
        value={text}
        isReread={isReread}
        onChange={store.editOpenNote}
        tags={tagNames}
        ariaLabel="编辑随手记"
        placeholder="写下你的想法…"
        className="min-h-40"
      />
    </ComposerInsertTools>
  );
}
