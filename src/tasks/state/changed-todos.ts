import type { Todo } from "common/tasks";
import type { TasksState } from "./state";

export interface ChangedTodo {
  old: Todo;
  todo: Todo;
}

const FEW = 50;

/** What changed while all tasks stayed in their order, as when one is ticked off. Null when more happened. */
export function changedTodos(before: Todo[], todos: Todo[]): ChangedTodo[] | null {
  if (before === todos) return [];
  if (before.length !== todos.length) return null;
  const changed: ChangedTodo[] = [];
  for (let index = 0; index < todos.length; index++) {
    const old = before[index];
    const todo = todos[index];
    if (old === todo || !old || !todo) continue;
    if (old.id !== todo.id || changed.length === FEW) return null;
    changed.push({ old, todo });
  }
  return changed;
}

/** The rows with the changed tasks in them; the same array when there are none. */
export function replaceTodos(rows: Todo[], changed: ChangedTodo[]): Todo[] {
  let replaced = rows;
  for (const { old, todo } of changed) {
    const index = rows.indexOf(old);
    if (index === -1) continue;
    if (replaced === rows) replaced = [...rows];
    replaced[index] = todo;
  }
  return replaced;
}

/** Besides whether a task is done, this decides where it stands, and in which group. */
const PLACE = [
  "parent_id",
  "list_id",
  "section_id",
  "due_date",
  "tags",
  "pinned",
  "sort_order",
  "abandoned",
  "importance",
  "urgency",
  "title",
  "assignee_id",
  "created_at",
] as const;

/** Whether no changed task, nor one that was ticked off a moment ago, moves in the list. */
export function allKeepPlace(changed: ChangedTodo[], state: TasksState, before: TasksState): boolean {
  const isDone = (todo: Todo, { completingIds }: TasksState) => todo.completed && !completingIds.has(todo.id);
  const byChange = state.sortBy === "modified" || state.secondarySortBy === "modified";

  const keepsPlace = ({ old, todo }: ChangedTodo) =>
    isDone(old, before) === isDone(todo, state) &&
    PLACE.every((field) => old[field] === todo[field]) &&
    (!(isDone(todo, state) || byChange) ||
      (old.updated_at === todo.updated_at && old.completed_at === todo.completed_at));

  const lingering =
    state.completingIds === before.completingIds ? [] : [...before.completingIds, ...state.completingIds];
  return (
    changed.every(keepsPlace) &&
    lingering.every((id) => {
      const old = before.todosById.get(id);
      const todo = state.todosById.get(id);
      return !old || !todo || isDone(old, before) === isDone(todo, state);
    })
  );
}
