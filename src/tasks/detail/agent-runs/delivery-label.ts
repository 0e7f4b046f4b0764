/*
 * Turns a run into a short label with a tone and says whether it may be prepared again. The
 * delivery state tells more than the status, because a finished run need not have reached its
 * goal, so the two tables are asked in that order.
 */
import type { HarnessRun } from "common/agent-runs";

type Tone = "success" | "warning" | "danger" | "accent" | "plain";

interface DeliveryLabel {
  label: string;
  tone: Tone;
  /** Whether the user may have the run prepared once more. */
  canRetry: boolean;
}

/**
 * Retrying is off unless an entry asks for it, so a new entry without the third argument offers no
 * retry.
 */
const of = (label: string, tone: Tone, canRetry = false): DeliveryLabel => ({ label, tone, canRetry });

const DELIVERIES = new Map([
  ["delivered", of("已交付", "success")],
  ["completed", of("原生验证完成", "success")],
  ["reprepare_required", of("需要重新准备", "warning", true)],
  ["not_delivered", of("未形成可交付结果", "danger", true)],
  ["acceptance_review_required", of("完成标准待复核", "warning", true)],
  ["context_verification_required", of("目标任务未核验", "warning", true)],
  ["target_open", of("目标待办仍未完成", "warning", true)],
  ["target_descendants_open", of("仍有未完成子任务", "warning", true)],
  ["target_unavailable", of("目标待办不可用", "danger", true)],
  ["cancelled", of("已取消", "danger", true)],
]);

const STATUSES = new Map([
  ["running", of("执行中", "accent")],
  ["queued", of("排队中", "accent")],
  ["cancelling", of("正在取消", "warning")],
  ["failed", of("未交付", "danger", true)],
  ["cancelled", of("已取消", "danger", true)],
]);

/**
 * Also met by a finished run without a delivery state, as "finished" has no entry above.
 */
const UNKNOWN = of("交付状态待确认", "plain");

/**
 * Decides how long `AgentRuns` keeps polling; a status missing here is not watched.
 */
export const isActiveRun = ({ status }: HarnessRun) => ["queued", "running", "cancelling"].includes(status);

/** Whether the run really did what it was asked, in a few words. What waits for the user comes first. */
export function harnessRunDeliveryLabel(run: HarnessRun): DeliveryLabel {
  const { status, delivery, pending_approval_count: pending = 0 } = run;
  if (pending > 0 || delivery?.state === "awaiting_approval")
    return of(`${pending > 0 ? pending : "有"} 项待审批`, "warning");
  // A running run whose delivery is "target_open" reads 目标待办仍未完成 and not 执行中. An unlisted delivery
  // state falls through to the status.
  return DELIVERIES.get(delivery?.state ?? "") ?? STATUSES.get(status) ?? UNKNOWN;
}
