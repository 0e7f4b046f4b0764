import { newId } from "common/new-id";
import type { Todo, TodoBatchAction } from "common/tasks";
import { ApiError, api } from "@/core/api";
import type { LoadingService } from "./loading";
import { fieldsOf, isFieldConflict, type TodoPatch } from "./offline-ops";
import type { OfflineQueue } from "./offline-queue";
import type { Page } from "./page";
import { flatTodos, patchTodos, type TodoPatches, withDescendants } from "./records";
import { conflictingTodo, isRefusal, sendDeletion, updateTodoWithConflictRetry } from "./send-update";
import type { TasksChange } from "./state";

/** A tick that takes longer goes to the offline queue, so that the next one need not wait. */
const TICK_TIMEOUT_MS = 1800;

/** New tasks have no id to wait under. They share this one, and so arrive in their order. */
const NEW_TASKS = 0;

/** A page that is closed or reloaded never hears the answer: `keep` then puts the change into the offline queue. */
async function keptOnLeaving<Answer>(keep: () => void, answer: Promise<Answer>) {
  window.addEventListener("pagehide", keep);
  try {
    return await answer;
  } finally {
    window.removeEventListener("pagehide", keep);
  }
}

/** Names the refusals after which a change goes to the offline queue all the same: to be tried again, or offered. */
export type KeptAfter = (refusal: ApiError & { status: number }) => boolean;

interface SaveOptions {
  guarded?: boolean;
  offline?: boolean;
  keptAfter?: KeptAfter;
  /** The task that text was typed into. With it the change is kept also when the task was deleted elsewhere. */
  typedInto?: Todo;
  /** Whether the change is sent again over the server's newer task, before any later one of the same task. */
  fitsBeside?(current: Todo): boolean;
}

/** How every action shows a change at once, sends it, and takes it back when the server refuses. */
export function createSaving(page: Page, { whileWriting }: LoadingService, queue: OfflineQueue) {
  const { getState, setState } = page;
  const turns = new Map<number, Promise<unknown>>();
  /** What the page shows ahead of the server. */
  const shown = new Set<TodoPatches>();
  /** The revisions in which the user deleted tasks on this page. A task that comes back has a later one. */
  const deletedHere = new Map<number, number>();
  /** Each task as the server last told of it in answer to a change, without what the page shows over it. */
  const heard = new Map<number, Todo>();
  let queuedCreations = 0;

  function find(todoId: number) {
    const { todosById } = getState();
    return todosById.get(queue.currentId(todoId)) ?? todosById.get(todoId);
  }
  const unlessDeletedHere = (todo: Todo | undefined) =>
    todo && todo.revision > (deletedHere.get(queue.currentId(todo.id)) ?? 0) ? todo : undefined;
  /** Behind a change that waits already, and never in the name of whoever has signed in since. */
  const mustWait = (todoId: number) => queue.isWaiting(todoId) || !page.isSignedIn();

  /**
   * Runs after the earlier writes of the same tasks, so that it sends the revision that the one before brought and
   * never conflicts with it. `take` shows the server's answer, and over it what the user has done since.
   */
  function inTurn<Answer>(todoIds: number[], send: (take: (answers: Todo[]) => void) => Promise<Answer>) {
    const earlier = todoIds.flatMap((id) => turns.get(id) ?? []);
    const shownBefore = new Set(shown);
    const take = (answers: Todo[]) =>
      queue.takeTodos([...shown].filter((patches) => !shownBefore.has(patches)).reduce(patchTodos, answers));
    const turn = whileWriting(async () => {
      await Promise.allSettled(earlier);
      return send(take);
    });
    const forget = () => {
      for (const id of todoIds) if (turns.get(id) === turn) turns.delete(id);
    };
    for (const id of todoIds) turns.set(id, turn);
    turn.then(forget, forget);
    return turn;
  }

  async function sendUpdate(todoId: number, patch: TodoPatch) {
    try {
      const answer = await updateTodoWithConflictRetry(todoId, patch, TICK_TIMEOUT_MS);
      heard.set(todoId, answer);
      return answer;
    } catch (error) {
      const current = conflictingTodo(error);
      if (current) heard.set(todoId, current);
      throw error;
    }
  }

  /** Whether a write before this one brought another value than the one that was typed over. */
  function isOvertaken(typedInto: Todo, patch: TodoPatch) {
    const current = heard.get(queue.currentId(typedInto.id));
    return (
      !!current &&
      current.revision > typedInto.revision &&
      isFieldConflict(typedInto, current, fieldsOf(patch))
    );
  }

  return {
    find,

    /**
     * Shows patches at once, together with another change of the page. When sending fails they are taken back, save for
     * fields that changed again since.
     */
    async showing<Answer>(patches: TodoPatches, send: () => Promise<Answer>, change?: TasksChange) {
      const before = getState().todosById;
      setState(({ todos }) => ({ ...change, todos: patchTodos(todos, patches) }));
      shown.add(patches);
      try {
        return await send();
      } catch (error) {
        const back = [...patches].map(([id, patch]) => {
          const own = (Object.keys(patch) as (keyof Todo)[]).filter(
            (field) => find(id)?.[field] === patch[field],
          );
          return [id, Object.fromEntries(own.map((field) => [field, before.get(id)?.[field]]))] as const;
        });
        setState(({ todos }) => ({ todos: patchTodos(todos, new Map(back)) }));
        throw error;
      } finally {
        shown.delete(patches);
      }
    },

    /** Hides tasks at once, with all below them. When sending fails they come back. */
    async hiding<Answer>(todoIds: number[], send: () => Promise<Answer>) {
      const { todos: before, subtasks, selectedTodoId } = getState();
      const gone = withDescendants(todoIds, subtasks);
      for (const id of gone) deletedHere.set(id, find(id)?.revision ?? 1);
      setState({
        todos: before.filter(({ id }) => !gone.has(id)),
        selectedTodoId: gone.has(selectedTodoId ?? 0) ? null : selectedTodoId,
      });
      try {
        const answer = await send();
        queue.dropOpsOf(new Set([...gone].filter((id) => !todoIds.includes(id))));
        return answer;
      } catch (error) {
        for (const id of gone) deletedHere.delete(id);
        setState(({ todos, todosById }) => {
          const places = new Set(before.map(({ id }) => id));
          const back = before.flatMap((todo) => todosById.get(todo.id) ?? (gone.has(todo.id) ? [todo] : []));
          return { todos: [...todos.filter(({ id }) => !places.has(id)), ...back] };
        });
        throw error;
      }
    },

    /** Creates a task and puts it first. Null when it waits for the network. Rejects when the server refuses. */
    create(body: Partial<Todo>, keptAfter?: KeptAfter): Promise<Todo | null> {
      const key = newId();
      const queuedBefore = queuedCreations;
      let wasSent = false;
      function keep() {
        queuedCreations += 1;
        queue.queueCreation(key, body, wasSent);
        return null;
      }
      const turn = inTurn([NEW_TASKS], async () => {
        // One task that has waited in vain is enough for a whole pasted list.
        if (queuedCreations > queuedBefore || !page.isSignedIn()) return keep();
        try {
          wasSent = navigator.onLine;
          const created = flatTodos([await api.todos.create(body, key)]);
          setState(({ todos }) => ({
            todos: [...created, ...todos.filter(({ id }) => id !== created[0]?.id)],
          }));
          return created[0] ?? null;
        } catch (error) {
          if (isRefusal(error) && !keptAfter?.(error)) throw error;
          return keep();
        }
      });
      return keptOnLeaving(keep, turn);
    },

    /** Gives the server's task, or null when the change waits for the network. Rejects when the server refuses. */
    save(todoId: number, patch: TodoPatch, options: SaveOptions = {}): Promise<Todo | null> {
      const { guarded = true, offline = false, keptAfter, typedInto, fitsBeside } = options;
      let wanted = patch;
      const findTask = () => find(todoId) ?? unlessDeletedHere(typedInto);
      let wasSent = false;
      function keep() {
        const todo = findTask();
        if (todo) queue.queueLocalUpdate(todo, wanted, wasSent);
        return null;
      }
      const turn = inTurn([todoId], async (take) => {
        const todo = findTask();
        if (!todo) throw new ApiError("任务不存在或已被删除", { status: 404 });
        // A tick or a pin gets past changes made elsewhere. Text that waited behind it must not.
        if (typedInto && isOvertaken(typedInto, patch))
          wanted = { ...patch, expected_revision: typedInto.revision };
        if (offline || mustWait(todo.id)) return keep();
        try {
          wasSent = navigator.onLine;
          const revision = guarded ? { expected_revision: todo.revision ?? 1 } : {};
          const answer = await sendUpdate(todo.id, { ...revision, ...wanted }).catch((error) => {
            const current = conflictingTodo(error);
            if (!current || !fitsBeside?.(current)) throw error;
            wanted = { ...patch, expected_revision: current.revision };
            return sendUpdate(todo.id, wanted);
          });
          queue.keepAnswer(answer);
          take([answer]);
          return answer;
        } catch (error) {
          if (isRefusal(error) && !keptAfter?.(error)) throw error;
          return keep();
        }
      });
      return keptOnLeaving(keep, turn);
    },

    /** False when the deletion waits for the network. Rejects when the server refuses. */
    remove(todo: Todo): Promise<boolean> {
      function keep() {
        queue.queueDeletion(todo);
        return false;
      }
      const turn = inTurn([todo.id], async () => {
        const id = queue.currentId(todo.id);
        if (mustWait(id)) return keep();
        try {
          await sendDeletion(id);
          return true;
        } catch (error) {
          if (isRefusal(error)) throw error;
          return keep();
        }
      });
      return keptOnLeaving(keep, turn);
    },

    /** Changes one task. For actions that need the network: rejects with any failure. */
    put: (todoId: number, patch: Partial<Todo>) =>
      inTurn([todoId], async (take) => {
        const todo = find(todoId);
        if (todo && mustWait(todo.id)) queue.queueLocalUpdate(todo, patch);
        else take([await api.todos.update(queue.currentId(todoId), patch)]);
      }),

    /**
     * Changes or deletes several tasks in one request, all or none. Those with a change in the offline queue get this
     * one there as well. Rejects with any failure.
     */
    batch: (todos: Todo[], action: TodoBatchAction, patch?: Partial<Todo>) =>
      inTurn(
        todos.map(({ id }) => id),
        async (take) => {
          const waiting = todos.filter(({ id }) => mustWait(queue.currentId(id)));
          const ready = todos.filter((todo) => !waiting.includes(todo)).map(({ id }) => queue.currentId(id));
          const extra = action === "complete" ? undefined : patch;
          if (ready.length > 0) take((await api.todos.batch(ready, action, extra)).todos);
          for (const todo of waiting)
            if (patch) queue.queueLocalUpdate(todo, patch);
            else queue.queueDeletion(todo);
        },
      ),
  };
}

export type Saving = ReturnType<typeof createSaving>;
