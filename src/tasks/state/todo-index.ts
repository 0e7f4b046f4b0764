import type { Todo } from "common/tasks";
import { indexSubtasks } from "../rules/todo-tree";
import type { ChangedTodo } from "./changed-todos";
import type { DerivedState, TodosById } from "./state";

type Index = Pick<DerivedState, "todosById" | "subtasks" | "openCounts">;

const MOST_PATCHES = 100;

/** The tasks of a map, some of them in a newer state. Copying the map for one tick would take longer than drawing it. */
class PatchedTodos implements TodosById {
  constructor(
    readonly base: TodosById,
    readonly patches: ReadonlyMap<number, Todo>,
  ) {}
  get size() {
    return this.base.size;
  }
  has(id: number) {
    return this.base.has(id);
  }
  get(id: number) {
    return this.patches.get(id) ?? this.base.get(id);
  }
}

const isOpen = ({ parent_id, completed, abandoned }: Todo) => !parent_id && !completed && !abandoned;

/** `changed` are the tasks in which the list differs from that of the index before, or null for a list of its own. */
export function indexTodos(todos: Todo[], changed: ChangedTodo[] | null, before: DerivedState): Index {
  const { base, patches } =
    before.todosById instanceof PatchedTodos
      ? before.todosById
      : { base: before.todosById, patches: new Map<number, Todo>() };
  if (!changed || patches.size + changed.length > MOST_PATCHES) return indexAfresh(todos, before);

  const openCounts = new Map(before.openCounts);
  const count = ({ list_id }: Todo, more: number) =>
    openCounts.set(list_id, (openCounts.get(list_id) ?? 0) + more);
  for (const { old, todo } of changed) {
    if (isOpen(old)) count(old, -1);
    if (isOpen(todo)) count(todo, 1);
  }
  const isInFamily = ({ old, todo }: ChangedTodo) => Boolean(old.parent_id || todo.parent_id);
  return {
    todosById: new PatchedTodos(
      base,
      new Map([...patches, ...changed.map(({ todo }) => [todo.id, todo] as const)]),
    ),
    subtasks: changed.some(isInFamily) ? indexSubtasks(todos, before.subtasks) : before.subtasks,
    openCounts,
  };
}

function indexAfresh(todos: Todo[], before: DerivedState): Index {
  const todosById = new Map<number, Todo>();
  const openCounts = new Map<number | null, number>();
  for (const todo of todos) {
    todosById.set(todo.id, todo);
    if (isOpen(todo)) openCounts.set(todo.list_id, (openCounts.get(todo.list_id) ?? 0) + 1);
  }
  return { todosById, subtasks: indexSubtasks(todos, before.subtasks), openCounts };
}
