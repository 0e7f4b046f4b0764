import { atom, getDefaultStore, useAtom } from "jotai";

/** The one store of all atoms, for code outside a component. */
export const store = getDefaultStore();

export interface MailState {
  bulkSelected: string[];
}

export const mailStateAtom = atom<MailState>({ bulkSelected: [] });
export const useMailState = () => useAtom(mailStateAtom);

export const clearBulkSelectionAtom = atom(null, (get, set) => {
  const state = get(mailStateAtom);
  if (state.bulkSelected.length > 0) set(mailStateAtom, { ...state, bulkSelected: [] });
});

/** Waits for the list on screen: "next" after a key has removed the open thread. */
export const listNavigationRequestAtom = atom<"next" | null>(null);

/** The list of one account loads for the first time, or again. */
export const listLoadingAtom = atom(false);

/** The ids of threads that every list leaves out while their move or deletion is on its way. */
export const threadRemovalQueue = atom<ReadonlySet<string>>(new Set<string>());

export const addToRemovalQueue = (ids: string[]) =>
  store.set(threadRemovalQueue, (queue) => new Set([...queue, ...ids]));

export const deleteFromRemovalQueue = (ids: string[]) =>
  store.set(threadRemovalQueue, (queue) => new Set([...queue].filter((id) => !ids.includes(id))));
