/*
 * Shows the first few entries of the open task's activity list, each with its actor, a Chinese
 * label and a time. Entries come from the side list named "activity", so the log follows when
 * another part reloads that list, as `Approvals` does after a decision. Changes made by an agent
 * also link to their run.
 */
import type { TodoActivity } from "common/tasks";
import { Link } from "react-router";
import { formatMonthDayTime } from "@/core/format/dates";
import { runLink } from "../agent-runs/workspace-links";
import { useSideList } from "../panel/OpenTaskContext";

/**
 * Entries past this number are left out, in the order in which the list holds them.
 */
const SHOWN = 4;

/**
 * An action that is not listed here shows its raw name, so a new kind of entry still appears, only
 * untranslated.
 */
const TODO_ACTIVITY_LABELS = new Map([
  ["created", "创建了任务"],
  ["subtask_created", "创建了子任务"],
  ["updated", "更新了任务"],
  ["completed", "完成了任务"],
  ["reopened", "重新打开任务"],
  ["abandoned", "将任务标记为不做"],
  ["restored", "恢复了任务"],
  ["moved", "移动了清单"],
  ["nested", "设为子任务"],
  ["promoted", "提升为主任务"],
  ["assigned", "调整了负责人"],
  ["deleted", "删除了任务"],
  ["agent_created", "根据 Agent 审批创建了任务"],
  ["agent_updated", "根据 Agent 审批更新了任务"],
  ["agent_completed", "根据 Agent 审批完成了任务"],
]);

/** The run that made the change, where an agent did. */
function runOf({ action, details }: TodoActivity) {
  // Both the prefix and a run id are needed: "agent_updated" with run id "7" gives "7", while
  // "updated" gives null even if its details name a run.
  return (action.startsWith("agent_") && details?.run_id) || null;
}

export function ActivityLog() {
  const entries = useSideList("activity");
  return (
    // It has the room of all its lines from the start, so that nothing above it moves when they arrive.
    <section aria-label="活动记录" className="min-h-32 pt-4 pb-2">
      <h3 className="font-medium text-muted text-xs">活动记录</h3>
      {entries.length === 0 && <p className="detail-late mt-1.5 text-faint text-xs">暂无活动记录</p>}
      <ul className="mt-1">
        {entries.slice(0, SHOWN).map((entry) => {
          const run = runOf(entry);
          return (
            <li key={entry.id} className="flex items-baseline gap-2 py-0.5 text-muted text-xs">
              <span className="min-w-0 flex-1">
                {entry.actor_name && `${entry.actor_name} · `}
                {TODO_ACTIVITY_LABELS.get(entry.action) ?? entry.action}
                {run && (
                  <Link to={runLink(run)} className="ml-2 text-accent hover:underline">
                    查看审计
                  </Link>
                )}
              </span>
              <time dateTime={entry.created_at} className="shrink-0 text-faint tabular-nums">
                {formatMonthDayTime(entry.created_at)}
              </time>
            </li>
          );
        })}
      </ul>
    </section>
  );
}
