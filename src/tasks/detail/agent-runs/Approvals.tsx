/*
 * Lists the agent's open requests for this task and sends the user's answer to the server. After
 * an answer it reloads the side lists that the decision touches, which also updates `AgentRuns`
 * and `ActivityLog`. A request without preview fields says so and points to the audit details
 * instead.
 */
import type { HarnessApproval } from "common/agent-runs";
import { api } from "@/core/api";
import { useAction } from "@/core/async";
import { Button, useToast } from "@/core/ui";
import { useOpenTask, useSideList } from "../panel/OpenTaskContext";

type Decision = "approved" | "rejected";

/** What the agent wants to do for this task and may not without the user. */
export function Approvals({ onChangedElsewhere }: { onChangedElsewhere?(): void }) {
  const { lists } = useOpenTask().task;
  const runs = useSideList("runs");
  // Approvals are matched to this task through its runs: with runs 1 and 2 loaded, a request of
  // run 3 is dropped. Until the runs have arrived, nothing shows.
  const approvals = useSideList("approvals").filter(({ run_id }) => runs.some(({ id }) => id === run_id));
  // While one answer is under way `isBusy` disables the buttons of every request, and `busyWith`
  // marks the one concerned.
  const { run, isBusy, busyWith } = useAction("处理 Agent 审批失败");
  const toast = useToast();
  if (approvals.length === 0) return null;

  const resolve = (id: HarnessApproval["id"], decision: Decision) =>
    run(async () => {
      await api.ai.resolveHarnessApproval(id, decision);
      // Just an approval lets the agent change tasks, so a rejection needs no refresh of them. It
      // comes after the server's answer, as an earlier refresh could read the old state.
      if (decision === "approved") onChangedElsewhere?.();
      // The run's state, the request itself and the log may all have changed, so the three are
      // loaded together before success is reported.
      await lists.load("runs", "approvals", "activity");
      toast.success(decision === "approved" ? "已批准 Agent 操作" : "已拒绝 Agent 操作");
    }, id);

  return (
    <section aria-label="待你审批" className="mt-2 mb-1">
      <h3 className="font-medium text-muted text-xs">待你审批</h3>
      {approvals.map(({ id, summary, preview }) => (
        <article key={id} className="mt-1.5 rounded-lg bg-warning-soft p-3 text-sm">
          <p className="wrap-anywhere mb-0.5 font-medium">{summary}</p>
          {preview?.fields?.length ? (
            preview.fields.map(({ label, value }) => (
              <p key={label} className="wrap-anywhere whitespace-pre-wrap text-muted">
                {label}：{value}
              </p>
            ))
          ) : (
            <p className="text-faint">无可展示的完整预览，请前往审计详情核对。</p>
          )}
          <div className="mt-2.5 flex gap-2 max-md:*:flex-1">
            <Button
              kind="primary"
              size="sm"
              disabled={isBusy}
              busy={busyWith === id}
              onClick={() => resolve(id, "approved")}
            >
              批准执行
            </Button>
            <Button size="sm" disabled={isBusy} onClick={() => resolve(id, "rejected")}>
              拒绝
            </Button>
          </div>
        </article>
      ))}
    </section>
  );
}
