/*
 * Puts a note, the form for its next follow-up and its connections into one panel. `useFollowUps`
 * is called once here and its result is shared by the form and the lists, so a saved follow-up
 * appears in the list below without another load of the connections. The original text comes from
 * the store's selected note, the connections from `noteId`. While a request runs, the panel
 * ignores attempts to close it.
 */
import { Button, Spinner } from "@/core/ui";
import { NotePanel } from "../detail/NotePanel";
import { NoteText } from "../markdown/NoteText";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { FailureLine } from "../stream/FailureLine";
import { ConnectionLists } from "./ConnectionLists";
import { FollowUpForm } from "./FollowUpForm";
import { noteTimestamp } from "./short-forms";
import { useFollowUps } from "./useFollowUps";

/** A note to read again: what came of it, what it belongs to, and room for the next thought. */
export function NoteFollowUpDialog({ noteId }: { noteId: number }) {
  const store = useNotesStore();
  const isBusy = useNotes((state) => state.followUpBusy);
  const followUps = useFollowUps(noteId);
  const { isLoading, error, load } = followUps;

  function editNote() {
    // Read at the moment of the press, so the editor gets the note as the store holds it then, and
    // this component need not render again for each change to it.
    const { selectedNote } = store.getState();
    if (selectedNote) store.openNote(selectedNote, "edit");
  }

  // The form stands outside the loading branch, so a draft can be written while the connections
  // load or after they failed. The failure line retries the connections only; it doesn't send the
  // draft.
  return (
    <NotePanel
      title="延伸记录"
      closeLabel="关闭延伸记录"
      busy={isBusy}
      actions={
        <Button kind="quiet" disabled={isBusy} onClick={editNote}>
          编辑原记录
        </Button>
      }
      onClose={() => !isBusy && store.closeOpenNote()}
    >
      <OriginalNote />
      <FollowUpForm followUps={followUps} />
      {error && <FailureLine message={error} onRetry={load} />}
      {isLoading ? (
        <div className="flex justify-center py-8 text-faint">
          <Spinner label="加载记录" />
        </div>
      ) : (
        <ConnectionLists noteId={noteId} followUps={followUps} />
      )}
    </NotePanel>
  );
}

/**
 * Subscribes to the selected note by itself, so a change to it renders this part without the whole
 * dialog. Nothing is shown when no note is selected.
 */
function OriginalNote() {
  const note = useNotes((state) => state.selectedNote);
  if (!note) return null;
  return (
    <section aria-label="原记录" className="pt-4">
      <time dateTime={note.created_at} className="text-faint text-xs tabular-nums">
        {noteTimestamp(note)}
      </time>
      <NoteText text={note.content} className="mt-1" />
    </section>
  );
}
