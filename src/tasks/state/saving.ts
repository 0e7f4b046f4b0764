import type { Todo, TodoBatchAction } from "common/tasks";
import { api } from "@/core/api";
import { patchTodos } from "./changed-todos";
import type { LoadingService } from "./loading";
import { fieldsOf, type TodoPatch } from "./offline-ops";
import type { OfflineQueue } from "./offline-queue";
import { causeOf, type Page } from "./page";
import { isRefusal, updateTodoWithConflictRetry } from "./send-update";
import type { TasksChange } from "./state";

/** What the user reads, each in full but for the failure: "置顶" gives "置顶失败：…". */
export interface ActionTexts {
  done: string;
  kept: string;
  failed: string;
}

/** How every action shows a change at once, sends it, and takes it back when the server refuses. */
export function openSaving(page: Page, { whileWriting }: LoadingService, queue: OfflineQueue) {
  const { getState, setState, toast } = page;
  const turns = new Map<number, Promise<unknown>>();

  /**
   * Runs after the earlier writes of the same tasks, so that it sends the revision that the one before brought and
   * never conflicts with it.
   */
  function inTurn<Answer>(todoIds: number[], send: () => Promise<Answer>): Promise<Answer> {
    const earlier = todoIds.flatMap((id) => turns.get(id) ?? []);
    const turn = whileWriting(async () => {
      await Promise.allSettled(earlier);
      return send();
    });
    const forget = () => {
      for (const id of todoIds) if (turns.get(id) === turn) turns.delete(id);
    };
    for (const id of todoIds) turns.set(id, turn);
    turn.then(forget, forget);
    return turn;
  }

  /**
   * Shows patches at once, together with another change of the page. The function it gives takes them back, save for
   * fields that changed again since.
   */
  function show(patches: ReadonlyMap<number, Partial<Todo>>, change?: TasksChange): () => void {
    const before = getState().todosById;
    setState(({ todos }) => ({ ...change, todos: patchTodos(todos, patches) }));
    return () =>
      setState(({ todos }) => ({
        todos: todos.map((todo) => {
          const patch = patches.get(todo.id);
          const old = before.get(todo.id);
          if (!patch || !old) return todo;
          const unchanged = (Object.keys(patch) as (keyof Todo)[]).filter(
            (field) => todo[field] === patch[field],
          );
          return { ...todo, ...Object.fromEntries(unchanged.map((field) => [field, old[field]])) };
        }),
      }));
  }

  /** Hides tasks at once. The function it gives brings back those that are not there again. */
  function hide(ids: ReadonlySet<number>): () => void {
    const before = getState().todos;
    setState(({ todos }) => ({ todos: todos.filter(({ id }) => !ids.has(id)) }));
    return () =>
      setState(({ todos, todosById }) => {
        const places = new Set(before.map(({ id }) => id));
        const back = before.flatMap((todo) => todosById.get(todo.id) ?? (ids.has(todo.id) ? [todo] : []));
        return { todos: [...todos.filter(({ id }) => !places.has(id)), ...back] };
      });
  }

  /** Gives the server's task, or null when the change waits for the network. Rejects when the server refuses. */
  function save(
    todoId: number,
    patch: TodoPatch,
    { guarded = true, offline = false }: { guarded?: boolean; offline?: boolean } = {},
  ): Promise<Todo | null> {
    return inTurn([todoId], async () => {
      const id = queue.currentId(todoId);
      const todo = getState().todosById.get(id);
      if (todo && (offline || queue.isWaiting(id))) {
        queue.queueLocalUpdate(todo, patch);
        return null;
      }
      try {
        const revision = guarded ? { expected_revision: todo?.revision ?? 1 } : {};
        const answer = await updateTodoWithConflictRetry(id, { ...patch, ...revision });
        queue.takeTodos([answer]);
        return answer;
      } catch (error) {
        if (isRefusal(error) || !todo) throw error;
        queue.queueLocalUpdate(todo, patch);
        return null;
      }
    });
  }

  /** Changes one task. For actions that need the network: rejects with any failure. */
  const put = (todoId: number, patch: Partial<Todo>) =>
    inTurn([todoId], async () => {
      const id = queue.currentId(todoId);
      const todo = getState().todosById.get(id);
      if (todo && queue.isWaiting(id)) queue.queueLocalUpdate(todo, patch);
      else queue.takeTodos([await api.todos.update(id, patch)]);
    });

  return {
    inTurn,
    show,
    hide,
    save,
    /** A whole action on one task. False when the server refused. */
    async change(todo: Todo, patch: TodoPatch, texts: ActionTexts): Promise<boolean> {
      const takeBack = show(new Map([[queue.currentId(todo.id), fieldsOf(patch)]]));
      try {
        const answer = await save(todo.id, patch, { guarded: false });
        toast.success(answer ? texts.done : texts.kept);
        return true;
      } catch (error) {
        takeBack();
        toast.error(`${texts.failed}失败：${causeOf(error)}`);
        return false;
      }
    },
    put,
    /**
     * Changes or deletes several tasks in one request, all or none. Those with a change in the offline queue get this
     * one there as well. Rejects with any failure.
     */
    batch: (todoIds: number[], action: TodoBatchAction, patch?: Partial<Todo>) =>
      inTurn(todoIds, async () => {
        const isWaiting = (id: number) => queue.isWaiting(id);
        const ready = todoIds.filter((id) => !isWaiting(id));
        const extra = action === "complete" ? undefined : patch;
        if (ready.length > 0) queue.takeTodos((await api.todos.batch(ready, action, extra)).todos);
        for (const id of todoIds.filter(isWaiting)) {
          const todo = getState().todosById.get(id);
          if (action === "delete") queue.queueDeletion(id);
          else if (todo && patch) queue.queueLocalUpdate(todo, patch);
        }
      }),
  };
}

export type Saving = ReturnType<typeof openSaving>;
