import { NoteFollowUpDialog } from "../follow-up/NoteFollowUpDialog";
import { useNotes } from "../state/NotesProvider";
import { NoteDetailPanel } from "./NoteDetailPanel";

/** The panel of the open note, made anew for every note. */
export default function OpenNotePanel() {
  const noteId = useNotes((state) => state.selectedNote?.id);
  const mode = useNotes((state) => state.panelMode);
  if (noteId === undefined) return null;
  return mode === "edit" ? (
    <NoteDetailPanel key={noteId} noteId={noteId} />
  ) : (
    <NoteFollowUpDialog key={noteId} noteId={noteId} />
  );
}
