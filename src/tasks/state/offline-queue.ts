import type { Todo } from "common/tasks";
import { patchTodos } from "./changed-todos";
import {
  fieldsOf,
  overlayOfflineOps,
  type TodoOfflineOp,
  type TodoPatch,
  taskIdOf,
  withOp,
  withoutTasks,
} from "./offline-ops";
import type { Page } from "./page";
import { flatTodos } from "./records";
import { openStoredQueue } from "./stored-queue";

/** A key for a change that no other change has. */
export const newOpKey = () =>
  // Missing on pages that came over plain HTTP from another machine.
  crypto.randomUUID?.() ?? `${Date.now()}-${Math.random()}`;

/** The changes that wait for the network, and how the page shows them. */
export function openOfflineQueue(page: Page) {
  const { getState, setState } = page;
  const stored = openStoredQueue(page.userId);
  /** Ids that came for tasks made here; components may still hold the one before. */
  const serverIds = new Map<number, number>();

  const currentId = (todoId: number) => serverIds.get(todoId) ?? todoId;

  /** Makes the page know a queue that is stored already. */
  function adopt(ops: TodoOfflineOp[]) {
    const keys = new Set(ops.map(({ key }) => key));
    setState(({ offlineErrors, blockedOpKeys, conflictingTodos, pendingPanelOpen }) => ({
      offlineOps: ops,
      pendingPanelOpen: pendingPanelOpen && ops.length > 0,
      offlineErrors: new Map([...offlineErrors].filter(([key]) => keys.has(key))),
      blockedOpKeys: new Set([...blockedOpKeys].filter((key) => keys.has(key))),
      conflictingTodos: new Map([...conflictingTodos].filter(([key]) => keys.has(key))),
    }));
  }

  const showWaiting = () =>
    setState(({ todos, offlineOps }) => ({ todos: overlayOfflineOps(todos, offlineOps) }));

  function change(next: (ops: TodoOfflineOp[]) => TodoOfflineOp[]) {
    stored.write(next(stored.read()));
    adopt(stored.read());
  }

  function unblock(todoId: number) {
    const joined = getState().offlineOps.find((op) => taskIdOf(op) === todoId);
    if (joined)
      setState(({ blockedOpKeys }) => ({
        blockedOpKeys: new Set([...blockedOpKeys].filter((key) => key !== joined.key)),
      }));
  }

  /** Adds a change, which joins one of the same task that waits already. */
  function enqueueOfflineOp(op: TodoOfflineOp) {
    change((ops) => withOp(ops, op));
    if (op.kind === "update") unblock(op.todoId);
    showWaiting();
  }

  /** Keeps a change of a task for later and shows it at once. */
  function queueLocalUpdate(todo: Todo, patch: TodoPatch) {
    const id = currentId(todo.id);
    if (id > 0) {
      const { revision } = getState().todosById.get(id) ?? todo;
      const data = { ...patch, expected_revision: revision ?? 1 };
      const queuedAt = new Date().toISOString();
      return enqueueOfflineOp({ key: newOpKey(), kind: "update", todoId: id, data, queuedAt });
    }
    change((ops) =>
      ops.map((op) =>
        op.kind === "create" && op.tempId === id ? { ...op, data: { ...op.data, ...fieldsOf(patch) } } : op,
      ),
    );
    unblock(id);
    setState(({ todos }) => ({ todos: patchTodos(todos, new Map([[id, fieldsOf(patch)]])) }));
  }

  function queueDeletion(todoId: number) {
    if (todoId < 0) return dropOpsOf(new Set([todoId]));
    const queuedAt = new Date().toISOString();
    enqueueOfflineOp({ key: newOpKey(), kind: "delete", todoId, queuedAt });
  }

  /** Forgets what waits for tasks that are gone. */
  function dropOpsOf(ids: ReadonlySet<number>) {
    change((ops) => withoutTasks(ops, ids));
  }

  /** Lays the server's records over the page's, and over those what still waits. */
  function takeTodos(answers: Todo[]) {
    const records = new Map(flatTodos(answers).map((todo) => [todo.id, todo]));
    const isBehind = (op: TodoOfflineOp) =>
      op.kind === "update" && records.get(op.todoId)?.revision === (op.data.expected_revision ?? 0) + 1;
    // The newer revision is this page's own doing and no conflict for a change that waits.
    if (stored.read().some(isBehind))
      change((ops) =>
        ops.map((op) =>
          op.kind === "update" && isBehind(op)
            ? { ...op, data: { ...op.data, expected_revision: records.get(op.todoId)?.revision } }
            : op,
        ),
      );
    setState(({ todos, offlineOps }) => ({
      todos: overlayOfflineOps(
        todos.map((todo) => {
          const record = records.get(todo.id);
          if (!record) return todo;
          const { pending_sync: _, ...before } = todo;
          return { ...before, ...record };
        }),
        offlineOps.filter((op) => op.kind === "update" && records.has(op.todoId)),
      ),
    }));
  }

  /** Puts the server's task in the place of the one that stood in for it, wherever the page names it. */
  function replacePlaceholder(tempId: number, created: Todo) {
    serverIds.set(tempId, created.id);
    const renamed = (id: number | null) => (id === tempId ? created.id : id);
    setState((state) => ({
      // A load may have brought it already, when only the answer to its creation was lost.
      todos: state.todos
        .filter(({ id }) => id !== created.id)
        .map((todo) => (todo.id === tempId ? { ...todo, id: created.id } : todo)),
      selectedTodoId: renamed(state.selectedTodoId),
      renamingTodoId: renamed(state.renamingTodoId),
      taskMenu:
        state.taskMenu?.todoId === tempId ? { ...state.taskMenu, todoId: created.id } : state.taskMenu,
      batchSelection: state.batchSelection.has(tempId)
        ? new Set([...state.batchSelection].map((id) => currentId(id)))
        : state.batchSelection,
    }));
    takeTodos([created]);
  }

  return {
    /** Names the queue for all tabs. */
    name: stored.key,
    read: stored.read,
    change,
    enqueueOfflineOp,
    queueLocalUpdate,
    queueDeletion,
    dropOpsOf,
    takeTodos,
    replacePlaceholder,
    currentId,
    /** Whether further changes of the task must wait behind one that is queued. */
    isWaiting: (todoId: number) =>
      todoId < 0 || getState().offlineOps.some((op) => op.kind !== "create" && op.todoId === todoId),
    /** Shows the queue as this or another tab has stored it. */
    showStored() {
      adopt(stored.read());
      showWaiting();
    },
  };
}

export type OfflineQueue = ReturnType<typeof openOfflineQueue>;
