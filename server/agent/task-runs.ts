/*
 * Turns stored agent runs into the shape that a task's panel shows, and finds the confirmations
 * that still wait for an answer. `show` converts one run, `list` picks those that touch a task,
 * and `deliveryOf` compares a run's record with the present state of the task. Nothing is stored,
 * so the same run can show another delivery once its task has changed.
 */
import { isRunBusy } from "common/agent";
import type { HarnessApproval, HarnessRun } from "common/agent-runs";
import { firstLine } from "../agent-tools";
import type { Backend } from "../core/backend";
import { createTodos, descendantsOf } from "../tasks";
import { RUN, type StoredRun } from "./records";
import { excerptOf } from "./resources";
import { textOf } from "./runs/endings";

const REPORT_LENGTH = 300;

/**
 * Named tasks come first, so the first entry, which `show` takes by default, is a named one where
 * there is any. A run with neither kind is left out of `list`, even when no task is asked for.
 */
const todosOf = ({ namedTodos, changedTodos }: StoredRun) => [...namedTodos, ...changedTodos];

/** The agent's runs as the panel of a task shows them. An approval there is the confirmation of the conversation. */
export function createTaskRuns(backend: Backend) {
  const runs = backend.data.collection(RUN);
  const { todos, locate } = createTodos(backend);

  /** From the records, never from what the model says that it did. */
  function deliveryOf(user: number, { shown, changedTodos }: StoredRun, todoId: number): string {
    const found = locate(user, todoId);
    if (!found || found.todo.deleted_at) return "target_unavailable";
    // The run did not touch the task. If the user refused a confirmation, or the task was
    // completed in another way, the run delivered nothing; otherwise the task is simply open.
    if (!changedTodos.includes(todoId)) {
      const wasRefused = shown.items.some(
        (item) => item.type === "confirmation" && item.decision === "cancelled",
      );
      return wasRefused || found.todo.completed ? "not_delivered" : "target_open";
    }
    if (!found.todo.completed) return "delivered";
    // The steps are looked up in the list of the task's owner, who need not be the user asking.
    // Abandoned and deleted steps do not count as open.
    const below = descendantsOf(todos.list(found.owner), todoId);
    const hasOpenSteps = below.some((todo) => !todo.completed && !todo.abandoned && !todo.deleted_at);
    return hasOpenSteps ? "target_descendants_open" : "completed";
  }

  // `list` passes undefined where no task was asked for, and the default then applies.
  function show(user: number, run: StoredRun, todoId = todosOf(run)[0]): HarnessRun {
    const { status, items, threadId } = run.shown;
    const isWaiting = status === "waiting_for_confirmation";
    // An error's message goes before the answer's text. The report is passed on only once the run
    // is no longer busy, and an empty one is left out.
    const report = items.find((item) => item.type === "error")?.message ?? textOf(items);
    return {
      id: `${run.id}`,
      thread_id: threadId,
      status: isWaiting ? "running" : status,
      request_summary: firstLine(run.task.input, 100),
      pending_approval_count: isWaiting ? 1 : 0,
      final_report: (!isRunBusy(status) && excerptOf(report, REPORT_LENGTH)) || undefined,
      delivery: status === "completed" && todoId ? { state: deliveryOf(user, run, todoId) } : undefined,
    };
  }

  return {
    show,
    /** Newest first. Without a task, those of all tasks. */
    list: (user: number, todoId?: number): HarnessRun[] =>
      runs
        .list(user)
        .filter((run) => todosOf(run).some((id) => id === (todoId ?? id)))
        .reverse()
        .map((run) => show(user, run, todoId)),
    pendingApprovals: (user: number): HarnessApproval[] =>
      runs.list(user).flatMap(({ id, question, shown }) => {
        // Pending means that the run still holds its question, that the question's item is a
        // confirmation, and that this has no decision yet.
        const item = question && shown.items.find((each) => each.id === question.confirmationId);
        if (!question || item?.type !== "confirmation" || item.decision) return [];
        return { id: item.id, run_id: `${id}`, summary: item.title, preview: { fields: question.fields } };
      }),
  };
}
