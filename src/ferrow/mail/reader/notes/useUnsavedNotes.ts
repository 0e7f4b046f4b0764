import { isRecord } from "common/json";
import { atom, useAtom } from "jotai";
import type { SetStateAction } from "react";
import { sessionStore } from "@/core/storage";
import { pageUser } from "../../../core/page-user";
import { NO_NEW_NOTE } from "./NewNote";

interface Unsaved {
  newNote: typeof NO_NEW_NOTE;
  edited?: { id: string; content: string };
}
type ByThread = Record<string, Unsaved>;

const NOTHING: Unsaved = { newNote: NO_NEW_NOTE };

const storageKey = () => `mail-unsaved-notes:${pageUser()}`;
const isByThread = (value: unknown): value is ByThread => isRecord(value);

const changedAtom = atom<ByThread>();
/** Stored too: the workspace removes the frame, and all that it holds, with each look at another page. */
const byThreadAtom = atom(
  (get) => get(changedAtom) ?? sessionStore.readJson(storageKey(), isByThread) ?? {},
  (get, set, threadId: string, patch: (now: Unsaved) => Partial<Unsaved>) => {
    const all = get(byThreadAtom);
    const now = all[threadId] ?? NOTHING;
    const next = { ...all, [threadId]: { ...now, ...patch(now) } };
    sessionStore.writeJson(storageKey(), next);
    set(changedAtom, next);
  },
);

/** What is being typed about a thread stays while the user looks something up elsewhere. */
export function useUnsavedNotes(threadId: string) {
  const [byThread, change] = useAtom(byThreadAtom);
  return {
    ...(byThread[threadId] ?? NOTHING),
    setNewNote: (newNote: Unsaved["newNote"]) => change(threadId, () => ({ newNote })),
    setEdited: (next: SetStateAction<Unsaved["edited"]>) =>
      change(threadId, ({ edited }) => ({ edited: typeof next === "function" ? next(edited) : next })),
  };
}
