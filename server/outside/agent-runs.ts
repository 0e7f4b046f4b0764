/*
 * Keeps runs and their approvals as two linked records and carries a proposal from request to
 * decision. `start` stores a run together with a pending approval, and `resolve` settles that
 * approval, applies the proposal if it was approved and writes the outcome onto the run. No status
 * is stored on the run: `list` works it out from the outcome and the clock at each call.
 */
import type { HarnessApproval, HarnessRun } from "common/agent-runs";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { notFound, Refusal } from "../core/http";
import { createChanges } from "../tasks/changes";
import type { TodoPatch } from "../tasks/records";
import { createTodos } from "../tasks/todos";
import { descendantsOf } from "../tasks/tree";

interface StoredRun extends Stored {
  todo_id: number;
  request_summary: string;
  /** Set by the user's decision. Until `ends_at` the run still shows as running. */
  outcome: { state: string; report: string; ends_at: string } | null;
}

interface StoredApproval extends Stored {
  /**
   * The id of the `StoredRun`, a number here but handed out as text in `run_id`.
   */
  run: number;
  summary: string;
  /**
   * Stored at the start and applied unaltered on approval, so the change made is the one that the
   * preview listed.
   */
  proposal: TodoPatch;
  status: "pending" | "approved" | "rejected";
}

export interface RunRequest {
  todo_id: number;
  request_summary: string;
  /** What the agent asks to be allowed to do, in words and as a change of the task. */
  summary: string;
  proposal: TodoPatch;
}

/**
 * An approved run settled at 10:00:00 shows as running until 10:00:02; a rejected one ends at
 * once.
 */
const WORKS_ON_MS = 2000;

/**
 * A field without an entry appears in the preview under its own key.
 */
const LABELS: Partial<Record<keyof TodoPatch, string>> = {
  title: "标题",
  description: "详情",
  due_date: "截止日期",
  due_time: "截止时间",
  tags: "标签",
  completed: "完成",
};

/**
 * Stands in for the agent's runs on tasks until the agent workspace is built. There is no model behind it: a run
 * holds one prepared change of a task and makes it when the user approves.
 */
export function createAgentRuns(backend: Backend) {
  const { data, clock } = backend;
  const runs = data.collection<StoredRun>("agent_run");
  const approvals = data.collection<StoredApproval>("agent_approval");
  const todos = createTodos(backend);
  const { change } = createChanges(backend);

  const pendingOf = (user: number) => approvals.list(user).filter(({ status }) => status === "pending");

  // Applies the proposal and names the resulting state. The task is looked up again because it may
  // have been deleted, or the user's role changed, since the run started.
  function deliver(user: number, { todo_id, id }: StoredRun, proposal: TodoPatch): string {
    const found = todos.locate(user, todo_id);
    if (!found || found.todo.deleted_at || found.role === "viewer") return "target_unavailable";
    change(user, found, proposal, { run: `${id}` });
    if (!proposal.completed) return "delivered";
    // Looked up under `found.owner`, since the approving user may hold a role on a task that
    // belongs to someone else. The change has been made by now: open tasks below alter only the
    // state that is reported, not what was done.
    const below = descendantsOf(todos.todos.list(found.owner), todo_id);
    const open = below.some((todo) => !todo.completed && !todo.abandoned && !todo.deleted_at);
    return open ? "target_descendants_open" : "completed";
  }

  return {
    start(user: number, { todo_id, request_summary, summary, proposal }: RunRequest): string {
      // The result is unused, so this call matters only if it throws, and it stands first so that
      // neither record is inserted then.
      todos.findToWrite(user, todo_id);
      // Inserted before the approval, which needs the new id.
      const run = runs.insert(user, { todo_id, request_summary, outcome: null });
      approvals.insert(user, { run: run.id, summary, proposal, status: "pending" });
      return `${run.id}`;
    },

    /** Newest first. */
    list: (user: number, todoId?: number): HarnessRun[] =>
      runs
        .list(user)
        .filter(({ todo_id }) => todoId === undefined || todo_id === todoId)
        .reverse()
        .map(({ id, request_summary, outcome }) => {
          // Inside the filter below, `run` means the approval's numeric field and not this object.
          const run = {
            id: `${id}`,
            request_summary,
            pending_approval_count: pendingOf(user).filter(({ run }) => run === id).length,
          };
          // Both sides are UTC texts from `toISOString`, so comparing them as text compares the
          // times. Without an outcome this is null and the run counts as running.
          const ended = outcome && outcome.ends_at <= clock.now().toISOString();
          return ended
            ? {
                ...run,
                status: "completed",
                final_report: outcome.report,
                delivery: { state: outcome.state },
              }
            : { ...run, status: "running" };
        }),

    // The preview turns true and false into 是 and 否, and null or undefined into 无: `{ due_date:
    // null, completed: true }` reads 截止日期 无, 完成 是.
    approvals: (user: number, status: string): HarnessApproval[] =>
      approvals
        .list(user)
        .filter((approval) => approval.status === status)
        .map(({ id, run, summary, proposal }) => ({
          id,
          run_id: `${run}`,
          summary,
          preview: {
            fields: Object.entries(proposal).map(([key, value]) => ({
              label: LABELS[key as keyof TodoPatch] ?? key,
              value: value === true ? "是" : value === false ? "否" : `${value ?? "无"}`,
            })),
          },
        })),

    resolve(user: number, id: number, decision: "approved" | "rejected") {
      const approval = approvals.get(user, id);
      const run = approval && runs.get(user, approval.run);
      if (!run) throw notFound("审批不存在");
      // A decision is final; a second approval would apply the proposal again.
      if (approval.status !== "pending") throw new Refusal(400, "这项操作已经处理过了");
      approvals.update(user, id, { status: decision });
      const approved = decision === "approved";
      const state = approved ? deliver(user, run, approval.proposal) : "not_delivered";
      const reports: Record<string, string> = {
        not_delivered: "操作未获批准，任务没有改动。",
        target_unavailable: "任务已不存在或不能修改，没有做任何改动。",
      };
      const ends_at = new Date(clock.now().getTime() + (approved ? WORKS_ON_MS : 0)).toISOString();
      // Only the two states in which nothing changed have texts of their own. `delivered`,
      // `completed` and `target_descendants_open` all fall through to the summary of what was
      // carried out.
      const report = reports[state] ?? `已按批准执行：${approval.summary}`;
      runs.update(user, run.id, { outcome: { state, report, ends_at } });
    },
  };
}
