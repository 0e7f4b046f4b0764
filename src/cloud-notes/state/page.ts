import type { CloudNote } from "common/cloud-notes";
import { createStore } from "zustand/vanilla";
import { messageOf } from "@/core/messageOf";
import type { ToastContext } from "@/core/ui";
import { type CloudNotesState, INITIAL_STATE } from "./state";

/** What the cloud-notes page gets from around it. */
export interface PageServices {
  userId: number;
  toast: Pick<ToastContext, "success" | "error" | "info">;
  isPhone(): boolean;
  /** Whether requests still go out in the name of the user whose page this is. */
  isSignedIn(): boolean;
}

/** What every part of the store works with. */
export function createPage(services: PageServices) {
  const { getState, getInitialState, setState, subscribe } = createStore(() => INITIAL_STATE);
  return {
    ...services,
    getState,
    getInitialState,
    subscribe,
    setState: (change: Partial<CloudNotesState> | ((state: CloudNotesState) => Partial<CloudNotesState>)) =>
      setState(change),
    /** The latest full record seen of each note. */
    fullNoteCache: new Map<number, CloudNote>(),
    /** Raised by every change that the page makes on the server: a list asked for before it is out of date. */
    mutationCounter: 0,
    /** The poll keeps away until then. */
    quietUntil: 0,
    /** Runs an operation and tells the user when it fails. True when it was done, which the work itself may deny. */
    async attempt(failure: string, work: () => Promise<unknown>) {
      try {
        return (await work()) !== false;
      } catch (error) {
        services.toast.error(messageOf(error, failure));
        return false;
      }
    },
  };
}

export type Page = ReturnType<typeof createPage>;
