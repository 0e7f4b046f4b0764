import type { Todo } from "common/tasks";
import { makePendingTodo } from "../rules/pending-todo";

interface QueuedOp {
  key: string;
  queuedAt: string;
}

interface CreateOp extends QueuedOp {
  kind: "create";
  /** The negative id of the task that stands in for the one to come. */
  tempId: number;
  data: Partial<Todo>;
  /** The server may have it already. */
  isSending?: boolean;
  /** Deleted on its way: what the server makes of it has to go again. */
  isDropped?: boolean;
}

interface UpdateOp extends QueuedOp {
  kind: "update";
  todoId: number;
  data: TodoPatch;
}

interface DeleteOp extends QueuedOp {
  kind: "delete";
  todoId: number;
}

/** A change that waits for the network. */
export type TodoOfflineOp = CreateOp | UpdateOp | DeleteOp;

/** `repeat_scope` says whether a change of a repeating task is for this occurrence alone. */
export type TodoPatch = Partial<Todo> & { expected_revision?: number; repeat_scope?: "single" | "series" };

/** The fields of the task itself, without what only tells the server how to take them. */
export function fieldsOf({ expected_revision: _, repeat_scope: __, ...fields }: TodoPatch): Partial<Todo> {
  return fields;
}

const sameValue = (a: unknown, b: unknown) => JSON.stringify(a ?? null) === JSON.stringify(b ?? null);

/** The fields of a patch that a record does not have as they are. */
export function differingFields(todo: Partial<Todo>, patch: TodoPatch): Partial<Todo> {
  const differing = Object.entries(fieldsOf(patch)).filter(
    ([field, value]) => !sameValue(todo[field as keyof Todo], value),
  );
  return Object.fromEntries(differing);
}

export const todoMatchesPatch = (todo: Partial<Todo>, patch: TodoPatch) =>
  Object.keys(differingFields(todo, patch)).length === 0;

export function isCompletionOnlyPatch(patch: TodoPatch) {
  const fields = Object.keys(patch).filter((field) => field !== "expected_revision");
  return fields.length > 0 && fields.every((field) => field === "completed" || field === "abandoned");
}

/** The tasks as they will be once the waiting changes are sent. */
export function overlayOfflineOps(todos: Todo[], ops: TodoOfflineOp[]): Todo[] {
  if (ops.length === 0) return todos;
  // Where the server will put a new task: before all others.
  const first =
    todos.reduce((least, { id, sort_order }) => (id > 0 ? Math.min(least, sort_order) : least), 1) - 1;
  const created: Todo[] = [];
  const updates = new Map<number, Partial<Todo>>();
  const deleted = new Set<number>();
  for (const op of ops) {
    if (op.kind === "create") {
      if (!op.isDropped) created.unshift(makePlaceholder(op, first));
    } else if (op.kind === "update") updates.set(op.todoId, fieldsOf(op.data));
    else deleted.add(op.todoId);
  }
  const placeholders = new Set(created.map(({ id }) => id));
  const known = todos.flatMap((todo) => {
    if (placeholders.has(todo.id) || deleted.has(todo.id) || deleted.has(todo.parent_id ?? 0)) return [];
    const update = updates.get(todo.id);
    return [update ? { ...todo, ...update, pending_sync: true } : todo];
  });
  return [...created, ...known];
}

const makePlaceholder = ({ tempId, data, queuedAt }: CreateOp, sort_order: number): Todo => ({
  ...makePendingTodo(tempId, { sort_order, ...data }, queuedAt),
  completed: data.completed ?? false,
  pinned: data.pinned ?? false,
});

/** The server makes every task open and not pinned. What was done to it beyond that is sent afterwards. */
export function splitCreation(op: CreateOp) {
  const { completed: _, pinned: __, ...body } = op.data;
  const sent: CreateOp = { ...op, data: { ...body, completed: false, pinned: false } };
  return { body, sent };
}

/** At most one change waits for each task: later ones join it, and a deletion takes its place. */
export function withOp(ops: TodoOfflineOp[], op: TodoOfflineOp): TodoOfflineOp[] {
  if (op.kind === "update") {
    const waiting = ops.findIndex((other) => other.kind === "update" && other.todoId === op.todoId);
    const earlier = ops[waiting];
    if (earlier?.kind !== "update") return [...ops, op];
    const { expected_revision } = earlier.data;
    return ops.with(waiting, { ...earlier, data: { ...earlier.data, ...op.data, expected_revision } });
  }
  if (op.kind === "delete")
    return [...ops.filter((other) => other.kind === "create" || other.todoId !== op.todoId), op];
  return [...ops, op];
}

/** The id of the task that a change is about. */
export const taskIdOf = (op: TodoOfflineOp) => (op.kind === "create" ? op.tempId : op.todoId);

/** Without the changes of tasks that are gone. */
export const withoutTasks = (ops: TodoOfflineOp[], ids: ReadonlySet<number>) =>
  ops.flatMap((op): TodoOfflineOp[] => {
    if (!ids.has(taskIdOf(op))) return [op];
    return op.kind === "create" && op.isSending ? [{ ...op, isDropped: true }] : [];
  });

/**
 * What is left of a change after the server took it as it was `sent`. What was typed in the meantime stays, as a
 * change of the task that the server `answered` with.
 */
export function withoutSent(
  ops: TodoOfflineOp[],
  sent: TodoOfflineOp,
  answered: Todo | null,
): TodoOfflineOp[] {
  return ops.flatMap((op): TodoOfflineOp[] => {
    if (op.key !== sent.key) return [op];
    if (op.kind === "delete" || sent.kind === "delete" || !answered) return [];
    const { key, queuedAt } = op;
    if (op.kind === "create" && op.isDropped) return [{ key, queuedAt, kind: "delete", todoId: answered.id }];
    const later = differingFields(sent.data, op.data);
    if (Object.keys(later).length === 0) return [];
    const data = { ...later, expected_revision: answered.revision };
    return [{ key, queuedAt, kind: "update", todoId: answered.id, data }];
  });
}
