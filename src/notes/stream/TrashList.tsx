import { Button } from "@/core/ui";
import { NoteText } from "../markdown/NoteText";
import { useNotes, useNotesStore } from "../state/NotesProvider";

export function TrashList() {
  const store = useNotesStore();
  const notes = useNotes((state) => state.trash);
  return (
    <ul className="divide-y divide-line">
      {notes.map(({ id, content }) => (
        <li key={id} className="flex items-start gap-4 py-4">
          <NoteText text={content} className="max-h-24 min-w-0 flex-1 overflow-hidden text-muted" />
          <Button size="sm" onClick={() => store.restoreFromTrash(id)}>
            恢复
          </Button>
        </li>
      ))}
    </ul>
  );
}
