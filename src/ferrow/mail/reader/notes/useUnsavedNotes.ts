import type { ThreadNote, ThreadNoteColor } from "common/webmail";
import type { SetStateAction } from "react";
import { isSameJson } from "@/core/keep-known";
import { useUnsaved } from "../../../core/data/unsaved";

export interface UnsavedNote {
  isOpen: boolean;
  text: string;
  color: ThreadNoteColor;
  /** Under which it is stored, however often that takes. */
  key?: string;
  /** The note as it was stored while somebody typed on. */
  stored?: Pick<ThreadNote, "id" | "content">;
}

interface EditedNote {
  id: string;
  /** Missing until it is typed into: a note shows what another device has stored meanwhile. */
  content?: string;
  /** What was stored when the typing began, and what was sent since. */
  known?: string[];
}

interface Unsaved {
  newNote: UnsavedNote;
  edited?: EditedNote;
}

export const NO_NEW_NOTE: UnsavedNote = { isOpen: false, text: "", color: "default" };
const NOTHING: Unsaved = { newNote: NO_NEW_NOTE };

/** What is being typed about a thread stays while the user looks something up elsewhere. */
export function useUnsavedNotes(threadId: string) {
  const [unsaved = NOTHING, setUnsaved] = useUnsaved<Unsaved>(`notes:${threadId}`);

  const setterOf =
    <Field extends keyof Unsaved>(field: Field) =>
    (next: SetStateAction<Unsaved[Field]>) =>
      setUnsaved((now = NOTHING) => {
        const value = typeof next === "function" ? next(now[field]) : next;
        const changed = { ...now, [field]: value };
        return isSameJson(changed, NOTHING) ? undefined : changed;
      });

  return { ...unsaved, setNewNote: setterOf("newNote"), setEdited: setterOf("edited") };
}
