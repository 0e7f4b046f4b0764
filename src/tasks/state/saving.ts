import { newId } from "common/new-id";
import type { Todo, TodoBatchAction } from "common/tasks";
import { ApiError, api } from "@/core/api";
import type { LoadingService } from "./loading";
import { clashingFields, exceptFieldsOf, isEmpty, type TodoPatch, textsOf } from "./offline-ops";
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
  /**
   * The task as the user began to change it. With it the change goes beside others that were made since; text that
   * meets another text waits in the offline queue until the user has chosen, also when the task was deleted elsewhere.
   */
  before?: Todo;
}

/** A task that keeps changing elsewhere is left to the offline queue after this many attempts. */
const MOST_CONFLICTS = 4;

/** How every action shows a change at once, sends it, and takes it back when the server refuses. */
export function createSaving(page: Page, { whileWriting }: LoadingService, queue: OfflineQueue) {
  const { getState, setState } = page;
  const turns = new Map<number, Promise<unknown>>();
  /** What the page shows ahead of the server, with the tasks as they are without it. */
  const shown = new Map<TodoPatches, Map<number, Partial<Todo>>>();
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
  const mustWait = (todoId: number, patch?: TodoPatch) =>
    queue.isWaiting(todoId, patch) || !page.isSignedIn();

  /**
   * Runs after the earlier writes of the same tasks, so that it sends the revision that the one before brought and
   * never conflicts with it. `take` shows the server's answer, and over it what the user has done since.
   */
  function inTurn<Answer>(todoIds: number[], send: (take: (answers: Todo[]) => void) => Promise<Answer>) {
    const earlier = todoIds.flatMap((id) => turns.get(id) ?? []);
    const shownBefore = new Set(shown.keys());
    function take(answers: Todo[]) {
      for (const answer of answers) heard.set(answer.id, answer);
      queue.takeTodos(
        [...shown.keys()].filter((patches) => !shownBefore.has(patches)).reduce(patchTodos, answers),
      );
    }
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
      return await updateTodoWithConflictRetry(todoId, patch, TICK_TIMEOUT_MS);
    } catch (error) {
      const current = conflictingTodo(error);
      if (current) heard.set(todoId, current);
      throw error;
    }
  }

  /** A patch that the server refuses, where the task is `known` to have got another text since the typing began. */
  function beforeOthers(patch: TodoPatch, before: Todo | undefined, known: Todo | undefined): TodoPatch {
    if (!before || !known || known.revision < before.revision) return patch;
    const isOvertaken = !isEmpty(clashingFields(before, known, textsOf(patch)));
    return isOvertaken ? { ...patch, expected_revision: known.revision - 1 } : patch;
  }

  return {
    find,

    /**
     * Shows patches at once, together with another change of the page. When sending fails they are taken back, save for
     * fields that changed again since.
     */
    async showing<Answer>(patches: TodoPatches, send: () => Promise<Answer>, change?: TasksChange) {
      const { todosById } = getState();
      const before = new Map([...patches.keys()].map((id) => [id, { ...todosById.get(id) }]));
      setState(({ todos }) => ({ ...change, todos: patchTodos(todos, patches) }));
      shown.set(patches, before);
      try {
        return await send();
      } catch (error) {
        const later = [...shown].slice([...shown.keys()].indexOf(patches) + 1);
        const back = new Map<number, Partial<Todo>>();
        for (const [id, patch] of patches) {
          for (const field of Object.keys(patch) as (keyof Todo)[]) {
            const value = { [field]: before.get(id)?.[field] };
            const next = later.find(([other]) => field in (other.get(id) ?? {}))?.[1].get(id);
            // Should the next change of the field fail too, it must not bring this one back.
            if (next) Object.assign(next, value);
            else if (find(id)?.[field] === patch[field]) back.set(id, { ...back.get(id), ...value });
          }
        }
        setState(({ todos }) => ({ todos: patchTodos(todos, back) }));
        queue.showStored();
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

    /** Leaves a change to the offline queue at once. `before` is the task as the user began to change it. */
    keep: (before: Todo, patch: TodoPatch) =>
      queue.queueLocalUpdate(before, beforeOthers(patch, before, find(before.id))),

    /** Gives the server's task, or null when a change waits in the offline queue. Rejects when the server refuses. */
    save(todoId: number, patch: TodoPatch, options: SaveOptions = {}): Promise<Todo | null> {
      const { guarded = true, offline = false, keptAfter, before } = options;
      const findTask = () => find(todoId) ?? unlessDeletedHere(before);
      let wanted = beforeOthers(patch, before, find(todoId));
      let wasSent = false;
      let isOffered = false;
      function keep() {
        const todo = findTask();
        if (todo) queue.queueLocalUpdate(todo, wanted, wasSent);
        return null;
      }

      /** Leaves to the user what meets another text. The rest goes on. */
      function offer(todo: Todo, texts: TodoPatch) {
        if (isEmpty(texts)) return;
        isOffered = true;
        queue.queueLocalUpdate(todo, { ...texts, repeat_scope: patch.repeat_scope });
        wanted = exceptFieldsOf(texts, wanted);
      }

      /** Sends again what fits beside the changes made elsewhere. Text that does not waits for the user's choice. */
      async function sendBeside(todo: Todo, attempts = MOST_CONFLICTS): Promise<Todo> {
        try {
          return await sendUpdate(todo.id, wanted);
        } catch (error) {
          const current = conflictingTodo(error);
          if (!current || !before || attempts === 0) throw error;
          const clashing = clashingFields(before, current, wanted);
          offer(todo, { ...textsOf(clashing), expected_revision: current.revision - 1 });
          wanted = { ...exceptFieldsOf(clashing, wanted), expected_revision: current.revision };
          return isEmpty(wanted) ? current : sendBeside(todo, attempts - 1);
        }
      }

      const turn = inTurn([todoId], async (take) => {
        const todo = findTask();
        if (!todo) throw new ApiError("任务不存在或已被删除", { status: 404 });
        offer(todo, queue.partInConflict(todo.id, wanted));
        if (isOffered && isEmpty(wanted)) return null;
        // A tick or a pin gets past changes made elsewhere. Text that waited behind it must not.
        wanted = beforeOthers(wanted, before, heard.get(todo.id));
        if (offline || mustWait(todo.id, wanted)) return keep();
        try {
          wasSent = navigator.onLine;
          if (guarded) wanted = { expected_revision: todo.revision ?? 1, ...wanted };
          const answer = await sendBeside(todo);
          queue.keepAnswer(answer);
          take([answer]);
          return isOffered ? null : answer;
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
        if (todo && mustWait(todo.id, patch)) queue.queueLocalUpdate(todo, patch);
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
          const waiting = todos.filter(({ id }) => mustWait(queue.currentId(id), patch));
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
