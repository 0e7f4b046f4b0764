/*
 * Lists the notes in the trash, each clipped to a few lines beside a button that restores it by
 * its id.
 */
import { Trash2 } from "lucide-react";
import { Button, EmptyState } from "@/core/ui";
import { NoteText } from "../markdown/NoteText";
import { useNotes, useNotesStore } from "../state/NotesProvider";

export function TrashList() {
  const store = useNotesStore();
  const notes = useNotes((state) => state.trash);
  // An empty list proves nothing while it is loading or after a failure, so only a settled load
  // may say that the trash is empty.
  const isKnown = useNotes((state) => !state.viewLoading && !state.viewError);
  if (notes.length === 0 && isKnown)
    return <EmptyState icon={<Trash2 size={28} strokeWidth={1.5} />} title="回收站是空的" />;
  return (
    <ul className="divide-y divide-line">
      {notes.map(({ id, content }) => (
        <li key={id} className="flex items-start gap-4 py-4">
          <NoteText text={content} className="max-h-26 min-w-0 flex-1 overflow-hidden text-muted" />
          <Button size="sm" onClick={() => store.restoreFromTrash(id)}>
            恢复
          </Button>
        </li>
      ))}
    </ul>
  );
}
