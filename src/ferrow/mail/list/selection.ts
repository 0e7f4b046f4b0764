import { atom, useAtomValue } from "jotai";
import { useMemo } from "react";
import { mailStateAtom, store } from "../../core/data/view-state";

export const readSelection = () => store.get(mailStateAtom).bulkSelected;
export const setSelection = (bulkSelected: string[]) => store.set(mailStateAtom, { bulkSelected });

/** What an action on a row applies to: the selection, while there is one. */
export const targetsOf = (threadId: string) => (readSelection().length > 0 ? readSelection() : [threadId]);

export const useIsBulkSelected = (id: string) =>
  useAtomValue(useMemo(() => atom((get) => get(mailStateAtom).bulkSelected.includes(id)), [id]));
