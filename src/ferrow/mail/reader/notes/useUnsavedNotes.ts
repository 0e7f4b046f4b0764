import type { SetStateAction } from "react";
import { useUnsaved } from "../../../core/data/unsaved";
import { NO_NEW_NOTE } from "./NewNote";

interface Unsaved {
  newNote: typeof NO_NEW_NOTE;
  edited?: { id: string; content: string };
}

const NOTHING: Unsaved = { newNote: NO_NEW_NOTE };

/** What is being typed about a thread stays while the user looks something up elsewhere. */
export function useUnsavedNotes(threadId: string) {
  const [unsaved = NOTHING, change] = useUnsaved<Unsaved>(`notes:${threadId}`);
  return {
    ...unsaved,
    setNewNote: (newNote: Unsaved["newNote"]) => change((now = NOTHING) => ({ ...now, newNote })),
    setEdited: (next: SetStateAction<Unsaved["edited"]>) =>
      change((now = NOTHING) => ({ ...now, edited: typeof next === "function" ? next(now.edited) : next })),
  };
}
