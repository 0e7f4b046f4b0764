import { atom, useAtom } from "jotai";
import type { SetStateAction } from "react";
import { NO_NEW_NOTE } from "./NewNote";

interface Unsaved {
  newNote: typeof NO_NEW_NOTE;
  edited?: { id: string; content: string };
}

const NOTHING: Unsaved = { newNote: NO_NEW_NOTE };
const byThreadAtom = atom<Record<string, Unsaved>>({});

/** What is being typed about a thread stays while the user looks something up in another. */
export function useUnsavedNotes(threadId: string) {
  const [byThread, setByThread] = useAtom(byThreadAtom);
  const change = (patch: (now: Unsaved) => Partial<Unsaved>) =>
    setByThread((all) => {
      const now = all[threadId] ?? NOTHING;
      return { ...all, [threadId]: { ...now, ...patch(now) } };
    });
  return {
    ...(byThread[threadId] ?? NOTHING),
    setNewNote: (newNote: Unsaved["newNote"]) => change(() => ({ newNote })),
    setEdited: (next: SetStateAction<Unsaved["edited"]>) =>
      change(({ edited }) => ({ edited: typeof next === "function" ? next(edited) : next })),
  };
}
