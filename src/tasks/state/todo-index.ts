import type { Todo } from "common/tasks";
import { indexSubtasks } from "../rules/todo-tree";
import type { ChangedTodo } from "./changed-todos";
import type { DerivedState } from "./state";

/** Finds tasks by their id. While their order stays, as at a tick, the next one takes over the places. */
export class TodosById {
  constructor(
    private readonly todos: Todo[] = [],
    readonly places: ReadonlyMap<number, number> = new Map(todos.map(({ id }, place) => [id, place])),
  ) {}
  has(id: number) {
    return this.places.has(id);
  }
  get(id: number): Todo | undefined {
    const place = this.places.get(id);
    return place === undefined ? undefined : this.todos[place];
  }
}

/** `changed` are the tasks in which the list differs from that of the index before, or null for a list of its own. */
export function indexTodos(
  todos: Todo[],
  changed: ChangedTodo[] | null,
  before: DerivedState,
): Pick<DerivedState, "todosById" | "subtasks" | "openCounts"> {
  const openCounts = new Map(changed && before.openCounts);
  function count({ parent_id, completed, abandoned, list_id }: Todo, more: number) {
    if (!parent_id && !completed && !abandoned)
      openCounts.set(list_id, (openCounts.get(list_id) ?? 0) + more);
  }
  for (const { old } of changed ?? []) count(old, -1);
  for (const todo of changed?.map(({ todo }) => todo) ?? todos) count(todo, 1);

  const familiesStay = changed?.every(({ old, todo }) => !old.parent_id && !todo.parent_id);
  return {
    todosById: new TodosById(todos, changed ? before.todosById.places : undefined),
    subtasks: familiesStay ? before.subtasks : indexSubtasks(todos, before.subtasks),
    openCounts,
  };
}
