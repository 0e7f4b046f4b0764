import { newId } from "common/new-id";
import type { Todo } from "common/tasks";
import { keepKnown } from "@/core/keep-known";
import {
  fieldsOf,
  isEmpty,
  overlayOfflineOps,
  printsOf,
  type TodoOfflineOp,
  type TodoPatch,
  taskIdOf,
  withOp,
  withoutTasks,
} from "./offline-ops";
import type { Page } from "./page";
import { flatTodos } from "./records";
import type { TasksChange, TasksState } from "./state";
import { createSentTodos, createStoredQueue } from "./stored-queue";

/** The changes that wait for the network, and how the page shows them. */
export function createOfflineQueue(page: Page) {
  const { getState, setState } = page;
  const stored = createStoredQueue(page.userId);
  const sent = createSentTodos(page.userId);
  const { currentId } = sent;
  let hasRoom = true;

  /** Gives tasks that were made meanwhile their proper ids, wherever the page names them. */
  function withCurrentIds(state: TasksState, todos: Todo[]) {
    const renamed = (id: number | null) => id && currentId(id);
    const { taskMenu, batchSelection, reminderCards } = state;
    if (todos.every(({ id }) => currentId(id) === id)) return { todos };
    // A load may have brought one already, when only the answer to its creation was lost.
    const loaded = new Set(todos.map(({ id }) => id));
    return {
      todos: todos.flatMap((todo) => {
        const id = currentId(todo.id);
        return id === todo.id ? todo : loaded.has(id) ? [] : { ...todo, id };
      }),
      selectedTodoId: renamed(state.selectedTodoId),
      renamingTodoId: renamed(state.renamingTodoId),
      taskMenu: taskMenu && { ...taskMenu, todoId: currentId(taskMenu.todoId) },
      batchSelection: batchSelection.size > 0 ? new Set([...batchSelection].map(currentId)) : batchSelection,
      reminderCards: reminderCards.map((card) => ({ ...card, id: currentId(card.id) })),
    };
  }

  /** Tasks become what the server answered once this or another tab has sent their change. */
  function withAnswers(todos: Todo[], ops: TodoOfflineOp[]) {
    const answers = sent.byId();
    const waiting = new Set(ops.map(taskIdOf));
    return todos.map((todo) => {
      const answer = answers.get(todo.id);
      if (!answer) return todo;
      // A server that has started afresh gives the same ids to other tasks.
      const isNewer = answer.revision > todo.revision && answer.created_at === todo.created_at;
      const isSent = todo.pending_sync && !waiting.has(todo.id) && answer.revision >= todo.revision;
      return isNewer || isSent ? answer : todo;
    });
  }

  /** The change of the page that shows these tasks under the queue, as this or another tab has stored it. */
  function overlaid(state: TasksState, todos = state.todos): TasksChange {
    const ops = stored.read();
    const current = withCurrentIds(state, todos);
    const newest = overlayOfflineOps(withAnswers(current.todos, ops), ops);
    const change = { ...current, todos: keepKnown(state.todos, newest) };
    if (ops === state.offlineOps) return change;
    const keys = new Set(ops.map(({ key }) => key));
    return {
      ...change,
      offlineOps: ops,
      pendingPanelOpen: state.pendingPanelOpen && ops.length > 0,
      offlineErrors: new Map([...state.offlineErrors].filter(([key]) => keys.has(key))),
      blockedOpKeys: new Set([...state.blockedOpKeys].filter((key) => keys.has(key))),
      conflictingTodos: new Map([...state.conflictingTodos].filter(([key]) => keys.has(key))),
    };
  }

  const showStored = () => setState(overlaid);

  function replaceOfflineQueue(ops: TodoOfflineOp[]) {
    const hadRoom = hasRoom;
    hasRoom = stored.write(ops);
    if (hadRoom && !hasRoom) page.toast.error("本机存储空间不足，同步完成前请不要关闭页面");
    showStored();
  }

  /** Changes one that waits, or with null takes it out. It may be another by now than when it was sent. */
  function changeOp(key: string, next: (op: TodoOfflineOp) => TodoOfflineOp | null) {
    replaceOfflineQueue(stored.read().flatMap((op) => (op.key === key ? (next(op) ?? []) : op)));
  }

  const opOf = (todoId: number) => stored.read().find((op) => taskIdOf(op) === todoId);

  /** The change of a task in whose place the server has another, until the user has chosen. */
  function conflictOf(todoId: number) {
    const op = opOf(todoId);
    return op?.kind === "update" && getState().conflictingTodos.has(op.key) ? op : undefined;
  }

  /** The part of a patch that belongs to the task's conflict. */
  function partInConflict(todoId: number, patch: TodoPatch): Partial<Todo> {
    const held = conflictOf(todoId)?.data ?? {};
    return Object.fromEntries(Object.entries(fieldsOf(patch)).filter(([field]) => field in held));
  }

  /**
   * Adds a change. It joins one of the same task that waits already, which then gets another try. What is in conflict
   * would only be refused again.
   */
  function enqueueOfflineOp(op: TodoOfflineOp) {
    const joined = opOf(taskIdOf(op));
    if (joined && !conflictOf(taskIdOf(op)))
      setState(({ blockedOpKeys }) => ({
        blockedOpKeys: new Set([...blockedOpKeys].filter((key) => key !== joined.key)),
      }));
    replaceOfflineQueue(withOp(stored.read(), op));
  }

  const opAbout = ({ id, title }: Todo) => ({
    key: newId(),
    queuedAt: new Date().toISOString(),
    todoId: currentId(id),
    title,
  });

  return {
    /** Names the queue for all tabs. */
    name: stored.key,
    read: stored.read,
    currentId,
    keepAnswer: sent.keep,
    followServer: sent.follow,
    overlaid,
    showStored,
    changeOp,

    /** `key` lets the server know the task again when it `mayExist`. */
    queueCreation(key: string, data: Partial<Todo>, mayExist: boolean) {
      const tempId = Math.min(-Date.now(), ...stored.read().map((op) => taskIdOf(op) - 1));
      enqueueOfflineOp({ key, queuedAt: new Date().toISOString(), kind: "create", tempId, data, mayExist });
    },

    /** Keeps a change of a task for later and shows it at once. `wasSent`: the server may have it already. */
    queueLocalUpdate(todo: Todo, patch: TodoPatch, wasSent = false) {
      if (isEmpty(patch)) return;
      const { revision = 1 } = getState().todosById.get(currentId(todo.id)) ?? todo;
      const data = { ...patch, expected_revision: patch.expected_revision ?? revision };
      enqueueOfflineOp({
        ...opAbout(todo),
        kind: "update",
        data,
        attempts: wasSent ? [printsOf(data)] : [],
      });
    },

    queueDeletion: (todo: Todo) => enqueueOfflineOp({ ...opAbout(todo), kind: "delete" }),

    /** Forgets what waits for tasks that are gone. */
    dropOpsOf(ids: ReadonlySet<number>) {
      const ops = stored.read();
      if (ops.some((op) => ids.has(taskIdOf(op)))) replaceOfflineQueue(withoutTasks(ops, ids));
    },

    /** Lays the server's records over the page's, and over those what still waits. */
    takeTodos(answers: Todo[]) {
      const records = new Map(flatTodos(answers).map((todo) => [todo.id, todo]));
      for (const op of stored.read()) {
        const record = records.get(taskIdOf(op));
        if (record && op.kind === "update")
          records.set(record.id, { ...record, ...fieldsOf(op.data), pending_sync: true });
      }
      setState(({ todos }) => ({ todos: todos.map((todo) => records.get(todo.id) ?? todo) }));
    },

    partInConflict,

    /** Whether a further change of the task must wait behind one that is queued. A conflict holds up its own fields. */
    isWaiting(todoId: number, patch?: TodoPatch) {
      const isApart = patch && conflictOf(todoId) && isEmpty(partInConflict(todoId, patch));
      return todoId < 0 || (!isApart && !!opOf(todoId));
    },
  };
}

export type OfflineQueue = ReturnType<typeof createOfflineQueue>;
