import type { Todo } from "common/tasks";
import { fingerprint } from "@/core/saving";
import { makePendingTodo } from "../rules/pending-todo";

interface QueuedOp {
  key: string;
  queuedAt: string;
  /** Names the task to the user once the page has it no more. */
  title?: string;
  /** Rises with everything that the user adds to the change. */
  version?: number;
}

export interface CreateOp extends QueuedOp {
  kind: "create";
  /** The negative id of the task that stands in for the one to come. */
  tempId: number;
  data: Partial<Todo>;
  /** What was done to the task since it was added. The server may have made it without that. */
  edits?: Partial<Todo>;
  /** It was sent and no answer came, so the server may have it. */
  mayExist?: boolean;
  /** Deleted while it may exist: what the server makes of it has to go again. */
  isDropped?: boolean;
}

export interface UpdateOp extends QueuedOp {
  kind: "update";
  todoId: number;
  data: TodoPatch;
  /** What was sent without an answer coming, as `printsOf` it. Each may have got through, or still do. */
  attempts?: FieldPrints[];
}

interface DeleteOp extends QueuedOp {
  kind: "delete";
  todoId: number;
}

/** Fingerprints of the values of some fields: a long text is sent again with every word that joins it. */
type FieldPrints = Record<string, string>;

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

/** The patch without fields that another one has. */
export function exceptFieldsOf(other: TodoPatch, patch: TodoPatch): TodoPatch {
  const taken = fieldsOf(other);
  return Object.fromEntries(Object.entries(patch).filter(([field]) => !(field in taken)));
}

export const printsOf = (record: TodoPatch, fields = Object.keys(fieldsOf(record))): FieldPrints =>
  Object.fromEntries(
    fields.map((field) => [field, fingerprint(JSON.stringify(record[field as keyof Todo] ?? null))]),
  );

export const isEmpty = (patch: TodoPatch) => Object.keys(fieldsOf(patch)).length === 0;

/** The part of a patch that is somebody's own words, which no refusal may cost. */
export function textsOf(patch: TodoPatch): Partial<Todo> {
  const { title, description, local_description } = patch;
  return Object.fromEntries(
    Object.entries({ title, description, local_description }).filter(([, text]) => text),
  );
}
export const hasText = (patch: TodoPatch) => !isEmpty(textsOf(patch));

export const todoMatchesPatch = (todo: Partial<Todo>, patch: TodoPatch) =>
  isEmpty(differingFields(todo, patch));

/** The fields of a patch that were given another value elsewhere since. The others can simply be changed again. */
export function clashingFields(before: Todo, current: Todo, patch: TodoPatch): Partial<Todo> {
  const changed = Object.entries(differingFields(current, patch)).filter(
    ([field]) => !sameValue(current[field as keyof Todo] || null, before[field as keyof Todo] || null),
  );
  return Object.fromEntries(changed);
}

export function isCompletionOnlyPatch(patch: TodoPatch) {
  const fields = Object.keys(fieldsOf(patch));
  return fields.length > 0 && fields.every((field) => field === "completed" || field === "abandoned");
}

/** The tasks as they will be once the waiting changes are sent. Placeholders come from these changes alone. */
export function overlayOfflineOps(todos: Todo[], ops: TodoOfflineOp[]): Todo[] {
  if (ops.length === 0 && todos.every(({ id }) => id > 0)) return todos;
  // Where the server will put a new task: before all others, and a subtask after them.
  const first =
    todos.reduce((least, { id, sort_order }) => (id > 0 ? Math.min(least, sort_order) : least), 1) - 1;
  const last =
    todos.reduce((most, { id, sort_order }) => (id > 0 ? Math.max(most, sort_order) : most), 0) + 1;
  const created: Todo[] = [];
  const updates = new Map<number, Partial<Todo>>();
  const deleted = new Set<number>();
  for (const op of ops) {
    if (op.kind === "create") {
      const place = op.data.parent_id ? last + created.length : first;
      if (!op.isDropped) created.unshift(makePlaceholder(op, place));
    } else if (op.kind === "update") updates.set(op.todoId, fieldsOf(op.data));
    else deleted.add(op.todoId);
  }
  const known = todos.flatMap((todo) => {
    if (deleted.has(todo.parent_id ?? 0)) deleted.add(todo.id);
    if (todo.id < 0 || deleted.has(todo.id)) return [];
    const update = updates.get(todo.id);
    return [update ? { ...todo, ...update, pending_sync: true } : todo];
  });
  return [...created, ...known];
}

const makePlaceholder = ({ tempId, data, edits, queuedAt }: CreateOp, sort_order: number): Todo => ({
  ...makePendingTodo(tempId, { sort_order, ...data }, queuedAt),
  ...edits,
});

/** The id of the task that a change is about. */
export const taskIdOf = (op: TodoOfflineOp) => (op.kind === "create" ? op.tempId : op.todoId);

/** At most one change waits for each task: later ones join it, and a deletion takes its place. */
export function withOp(ops: TodoOfflineOp[], op: TodoOfflineOp): TodoOfflineOp[] {
  const id = taskIdOf(op);
  if (op.kind === "delete") return [...withoutTasks(ops, new Set([id])), ...(id > 0 ? [op] : [])];
  if (op.kind === "create") return ops.some(({ key }) => key === op.key) ? ops : [...ops, op];
  if (id > 0 && !ops.some((earlier) => taskIdOf(earlier) === id)) return [...ops, op];
  return ops.map((earlier) => (taskIdOf(earlier) === id ? joined(renewed(earlier), op.data) : earlier));
}

const renewed = <Op extends TodoOfflineOp>(op: Op): Op => ({ ...op, version: (op.version ?? 0) + 1 });

function joined(op: TodoOfflineOp, added: TodoPatch): TodoOfflineOp {
  if (op.kind === "delete") return op;
  // Moved on to another list, a task leaves the parent that it was to get in this one.
  const leavesParent = op.data.parent_id && added.list_id !== undefined && added.list_id !== op.data.list_id;
  const patch = leavesParent ? { parent_id: null, ...added } : added;
  if (op.kind === "update")
    return { ...op, data: { ...op.data, ...patch, expected_revision: op.data.expected_revision } };
  const fields = fieldsOf(patch);
  return { ...op, data: { ...op.data, ...fields }, edits: { ...op.edits, ...fields } };
}

/** Without the changes of tasks that are gone. */
export const withoutTasks = (ops: TodoOfflineOp[], ids: ReadonlySet<number>) =>
  ops.flatMap((op): TodoOfflineOp[] => {
    if (!ids.has(taskIdOf(op))) return [op];
    return op.kind === "create" && op.mayExist ? [{ ...renewed(op), isDropped: true }] : [];
  });

/** What is left to do after the server `created` a task: it makes each one open, not pinned, and only once. */
export function afterCreation(
  { key, queuedAt, version, data, edits = {}, isDropped }: CreateOp,
  created: Todo,
) {
  const op = { key, queuedAt, version, title: data.title, todoId: created.id };
  const rest = differingFields(created, edits);
  if (isDropped) return { ...op, kind: "delete" } satisfies DeleteOp;
  if (isEmpty(rest)) return null;
  return { ...op, kind: "update", data: { ...rest, expected_revision: 1 } } satisfies UpdateOp;
}

/** What is left of a change after the server took the part that was `sent`, and gave its `answer`. */
export function afterUpdate(op: UpdateOp, sent: TodoPatch, answer: Todo): UpdateOp | null {
  const later = Object.entries(fieldsOf(op.data)).filter(
    ([field, value]) => !(field in sent && sameValue(sent[field as keyof Todo], value)),
  );
  const rest = Object.fromEntries(later);
  if (isEmpty(rest)) return null;
  // A tick gets past changes made elsewhere. What joined it on its way must not.
  const expected_revision = isNextRevision(answer, sent) ? answer.revision : sent.expected_revision;
  const { repeat_scope } = op.data;
  return { ...op, attempts: undefined, data: { ...rest, repeat_scope, expected_revision } };
}

/** Whether the task was written just once since the revision that the patch was made for. */
export const isNextRevision = (todo: Todo, patch: TodoPatch) =>
  todo.revision === (patch.expected_revision ?? 1) + 1;
