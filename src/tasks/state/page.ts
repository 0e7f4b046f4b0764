import { createStore } from "zustand/vanilla";
import { messageOf } from "@/core/messageOf";
import type { PreferencesContext } from "@/core/preferences";
import type { ToastContext } from "@/core/ui";
import { settle } from "./settle";
import type { TasksChange, TasksState } from "./state";

/** What the task page gets from around it. */
export interface PageServices {
  userId: number;
  preferences: Pick<PreferencesContext, "getPref" | "setPrefs">;
  toast: Pick<ToastContext, "success" | "error" | "info" | "toast">;
  /** Whether requests still go out in the name of the user whose page this is. */
  isSignedIn(): boolean;
  /** Moves to another query of the page's route. */
  navigate(query: string, options?: { replace: boolean }): void;
}

/** What every part of the store works with. */
export type Page = PageServices & ReturnType<typeof createState>;

export function createState(initial: TasksState) {
  const store = createStore<TasksState>(() => initial);
  return {
    getState: store.getState,
    getInitialState: store.getInitialState,
    subscribe: store.subscribe,
    setState(change: TasksChange | ((state: TasksState) => TasksChange)) {
      const state = store.getState();
      const wanted = typeof change === "function" ? change(state) : change;
      const news = Object.entries(wanted).some(
        ([key, value]) => !Object.is(value, state[key as keyof TasksState]),
      );
      if (news) store.setState(settle(state, wanted), true);
    },
  };
}

/** The cause of a failure, as the user reads it. */
export const causeOf = (error: unknown, otherwise = "请稍后重试") => messageOf(error, otherwise);
