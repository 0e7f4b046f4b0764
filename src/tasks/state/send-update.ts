import type { Todo } from "common/tasks";
import { ApiError, api } from "@/core/api";
import { isCompletionOnlyPatch, type TodoPatch, todoMatchesPatch } from "./offline-ops";

/** Whether the server answered and said no. Everything else counts as a lost network. */
export const isRefusal = (error: unknown): error is ApiError & { status: number } =>
  error instanceof ApiError && error.status !== undefined;

/** Whether the same request may well be taken later. */
export const isPassing = (status: number) => status === 429 || status >= 500;

/** The server's record when it refused a change because it had a newer one. */
export const conflictingTodo = (error: unknown) =>
  isRefusal(error) && error.status === 409 ? ((error.current as Todo | undefined) ?? null) : null;

/** Changes a task on the server. Ticking off wins over changes made elsewhere. */
export async function updateTodoWithConflictRetry(
  todoId: number,
  patch: TodoPatch,
  tickTimeoutMs?: number,
): Promise<Todo> {
  if (!isCompletionOnlyPatch(patch)) return api.todos.update(todoId, patch);
  const send = (wanted: TodoPatch) => api.todos.update(todoId, wanted, { timeoutMs: tickTimeoutMs });
  try {
    return await send(patch);
  } catch (error) {
    const current = conflictingTodo(error);
    if (!current) throw error;
    if (todoMatchesPatch(current, patch)) return current;
    return send({ ...patch, expected_revision: current.revision ?? 1 });
  }
}

export const isGone = (error: unknown) => isRefusal(error) && error.status === 404;
/** Gone, or in a shared list that the user may only read by now. */
export const isOutOfReach = (error: unknown) => isGone(error) || (isRefusal(error) && error.status === 403);

/** A task that is gone already counts as deleted. */
export const sendDeletion = (todoId: number) =>
  api.todos.delete(todoId).catch((error) => {
    if (!isGone(error)) throw error;
  });
