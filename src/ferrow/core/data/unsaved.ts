import { isRecord } from "common/json";
import { atom, type SetStateAction, useAtom, type WritableAtom } from "jotai";
import { guardUnload } from "@/core/saving";
import { type BrowserStore, localStore, onOtherTabWrite, TYPED } from "@/core/storage";
import { pageUser } from "../page-user";
import { store } from "./view-state";

type UnsavedAtom = WritableAtom<object | undefined, [SetStateAction<object | undefined>], void>;

const known = new Map<string, UnsavedAtom>();

function createUnsaved(form: string, browserStore: BrowserStore): UnsavedAtom {
  // The user comes first: the sign-out of one takes nothing of another's.
  const storageKey = `${TYPED}${pageUser()}:mail-form:${form}`;
  const read = () => browserStore.readJson(storageKey, isRecord) ?? undefined;
  const current = atom<object | undefined>(read());
  let isStored = true;
  guardUnload(() => !isStored);
  // Else a tab would bring back what another one has saved or given up.
  onOtherTabWrite(({ key }) => {
    if (key === storageKey || key === null) store.set(current, read());
  });
  return atom(
    (get) => get(current),
    (get, set, next) => {
      const before = get(current);
      const value = typeof next === "function" ? next(before) : next;
      if (value === before) return;
      isStored = browserStore.writeJson(storageKey, value ?? null);
      set(current, value);
    },
  );
}

/**
 * What somebody has half done in a form, for this user: it is there when they come back, until it is saved or given up.
 * Undefined while there is nothing. It outlasts the tab, and all tabs show the same, unless it is kept in `sessionStore`.
 */
export function useUnsaved<Value extends object>(form: string, browserStore = localStore) {
  const unsaved = known.get(form) ?? createUnsaved(form, browserStore);
  known.set(form, unsaved);
  return useAtom(unsaved) as [Value | undefined, (next: SetStateAction<Value | undefined>) => void];
}
