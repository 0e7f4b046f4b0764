import { createStore } from "zustand/vanilla";
import type { ToastContext } from "@/core/ui";
import type { NotesState } from "./state";

/** What the quick-notes page gets from around it. */
export interface PageServices {
  userId: number;
  toast: Pick<ToastContext, "success" | "error" | "info">;
  isPhone(): boolean;
  /** Whether requests still go out in the name of the user whose page this is. */
  isSignedIn(): boolean;
}

/** What every part of the store works with. */
export type Page = PageServices & ReturnType<typeof createState>;

export function createState(initial: NotesState) {
  const { getState, getInitialState, setState, subscribe } = createStore<NotesState>(() => initial);
  return {
    getState,
    getInitialState,
    subscribe,
    setState: (change: Partial<NotesState> | ((state: NotesState) => Partial<NotesState>)) =>
      setState(change),
  };
}
