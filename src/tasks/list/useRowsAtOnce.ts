import { useDeferredValue } from "react";
import type { TasksState } from "../state/state";
import { useTasks } from "../state/TasksProvider";

/** More than a window shows. */
const FIRST_ROWS = 40;

/** Changes with what the list is about. */
export const scopeOf = ({ smartView, selectedListId, selectedTag }: TasksState) =>
  [smartView, selectedListId, selectedTag].join(" ");

/** How many rows to draw. Another view shows without delay: its further rows follow right after the first ones. */
export function useRowsAtOnce() {
  const scope = useTasks(scopeOf);
  const isDrawn = useDeferredValue(scope, "") === scope;
  return isDrawn ? Number.POSITIVE_INFINITY : FIRST_ROWS;
}
