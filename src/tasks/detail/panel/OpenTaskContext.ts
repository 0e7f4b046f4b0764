import type { Todo } from "common/tasks";
import { createContext, useContext } from "react";
import { useStore } from "zustand";
import type { DraftState } from "../draft/draft";
import type { TodoDetailForm } from "../draft/todo-form";
import type { SideListRecords } from "../side-lists/side-lists";
import type { OpenTask } from "./open-task";

interface ShownTask {
  task: OpenTask;
  /** The record as the page has it. */
  todo: Todo;
  /** The user may look but not change. */
  isReadOnly: boolean;
}

export const OpenTaskContext = createContext<ShownTask | null>(null);

export function useOpenTask(): ShownTask {
  const shown = useContext(OpenTaskContext);
  if (!shown) throw new Error("useOpenTask must be used inside the task's panel");
  return shown;
}

/** A part of what is being edited. */
export const useDraft = <Part>(select: (state: DraftState<TodoDetailForm>) => Part): Part =>
  useStore(useOpenTask().task.draft, select);

export const useSideList = <Name extends keyof SideListRecords>(name: Name): SideListRecords[Name] =>
  useStore(useOpenTask().task.lists, (lists) => lists[name]);
