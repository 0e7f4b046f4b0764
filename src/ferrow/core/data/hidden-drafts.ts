import { atom, useAtomValue } from "jotai";
import { store } from "./view-state";

/** Drafts that are being discarded or sent, and still stand in their thread. A draft and its message have one id. */
const hiddenDraftIds = atom<string[]>([]);

export const useHiddenDraftIds = () => useAtomValue(hiddenDraftIds);

/** Gives what shows it again. */
export function hideDraft(id: string) {
  store.set(hiddenDraftIds, (ids) => [...ids, id]);
  return () => store.set(hiddenDraftIds, (ids) => ids.filter((other) => other !== id));
}
