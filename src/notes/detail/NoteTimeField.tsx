import { useNotes, useNotesStore } from "../state/NotesProvider";

/** When the open note was written. A new time is stored as soon as the field is left. */
export function NoteTimeField() {
  const store = useNotesStore();
  const time = useNotes((state) => state.selectedNote?.created_at.slice(0, 16).replace(" ", "T"));
  return (
    <input
      // Made anew when the time changes elsewhere, so that leaving the field never brings an old one back.
      key={time}
      type="datetime-local"
      aria-label="笔记记录时间"
      defaultValue={time}
      onBlur={(event) => store.changeNoteTime(event.target.value)}
      className="-mx-1.5 h-7 rounded-md bg-transparent px-1.5 text-muted text-sm tabular-nums hover:bg-hover max-md:h-11"
    />
  );
}
