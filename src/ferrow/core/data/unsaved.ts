import { isRecord } from "common/json";
import { atom, type SetStateAction, useAtom, type WritableAtom } from "jotai";
import { sessionStore, TYPED } from "@/core/storage";
import { pageUser } from "../page-user";

type UnsavedAtom = WritableAtom<object | undefined, [SetStateAction<object | undefined>], void>;

const known = new Map<string, UnsavedAtom>();

/** Stored too: the workspace removes the frame, and all that it holds, with each look at another page. */
function createUnsaved(form: string): UnsavedAtom {
  const storageKey = `${TYPED}mail-form:${pageUser()}:${form}`;
  const current = atom<object | undefined>(sessionStore.readJson(storageKey, isRecord) ?? undefined);
  return atom(
    (get) => get(current),
    (get, set, next) => {
      const value = typeof next === "function" ? next(get(current)) : next;
      sessionStore.writeJson(storageKey, value ?? null);
      set(current, value);
    },
  );
}

/**
 * What somebody has half done in a form, for this tab and user: it is there when they come back, until it is saved or
 * given up. Undefined while there is nothing.
 */
export function useUnsaved<Value extends object>(form: string) {
  const unsaved = known.get(form) ?? createUnsaved(form);
  known.set(form, unsaved);
  return useAtom(unsaved) as [Value | undefined, (next: SetStateAction<Value | undefined>) => void];
}
