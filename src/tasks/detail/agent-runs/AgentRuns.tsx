/*
 * Offers to hand the task to the agent, lists its runs and shows the approvals they wait for. The
 * runs come from a side list of the open task; while one of them is active, `useRunWatch` keeps
 * reloading that list, and the new entries come back through `useSideList`. When no run is active
 * any more, the watch ends by itself. Handing off, opening and retrying a run all lead to the
 * agent workspace.
 */
import type { HarnessRun } from "common/agent-runs";
import { Bot, ChevronRight } from "lucide-react";
import { Link, useNavigate } from "react-router";
import { usePolling } from "@/core/async";
import { Chip } from "@/core/ui";
import { useOpenTask, useSideList } from "../panel/OpenTaskContext";
import { Approvals } from "./Approvals";
import { harnessRunDeliveryLabel, isActiveRun } from "./delivery-label";
import { handOffLink, retryLink, runLink } from "./workspace-links";

/**
 * Limits just the rows on screen. A fourth run is not listed, yet it still keeps the watch going
 * if it is active.
 */
const SHOWN = 3;
const WATCH_MS = 3000;

/** Reads the runs again and again while one of them is at work. */
function useRunWatch(runs: HarnessRun[]) {
  // `lists` belongs to the open task, so the reload below fills the same list that `AgentRuns`
  // reads.
  const { lists } = useOpenTask().task;
  usePolling({
    enabled: runs.some(isActiveRun),
    // Every news gives the next look its full time.
    key: JSON.stringify(runs.map(({ id, status }) => [id, status])),
    everyMs: WATCH_MS,
    onReturn: false,
    whileHidden: true,
    // Loads the runs alone. A changed id or status alters the key above; a changed report does
    // not.
    ask: () => lists.load("runs"),
  });
}

/** What the agent does and did for the task, and what it asks the user. */
export function AgentRuns({ onChangedElsewhere }: { onChangedElsewhere?(): void }) {
  const { task } = useOpenTask();
  const runs = useSideList("runs");
  useRunWatch(runs);
  const navigate = useNavigate();
  // A negative id disables the hand-off button below, so no workspace link is followed with such
  // an id.
  const todoId = task.currentId();
  return (
    <div className="pb-1">
      <button
        type="button"
        disabled={todoId < 0}
        onClick={() => navigate(handOffLink(todoId), { state: { harnessTask: { id: todoId } } })}
        className="-mx-2 flex h-8 w-[calc(100%+16px)] items-center gap-2 rounded-md px-2 text-muted text-sm transition-colors hover:bg-hover hover:text-ink active:bg-pressed disabled:opacity-50 max-md:h-11"
      >
        <Bot size={16} className="shrink-0 text-accent" />
        交给 Agent 推进
        <span className="truncate text-faint text-xs">先核对权限，再启动</span>
        <ChevronRight size={14} className="ml-auto shrink-0 text-faint" />
      </button>
      {runs.length > 0 && (
        <section aria-label="Agent 运行" className="mt-2">
          <h3 className="font-medium text-muted text-xs">Agent 运行</h3>
          {runs.slice(0, SHOWN).map((run) => (
            <RunRow key={run.id} run={run} />
          ))}
        </section>
      )}
      <Approvals onChangedElsewhere={onChangedElsewhere} />
    </div>
  );
}

/**
 * One run as a button that opens it, with a retry link where the label allows one. The link stands
 * beside the button and not in it, because HTML permits no link inside a button.
 */
function RunRow({ run }: { run: HarnessRun }) {
  const navigate = useNavigate();
  // Text, colour and the right to retry come from one lookup, so they cannot disagree. A failed
  // run without a delivery state, for example, reads 未交付 and can be retried.
  const { label, tone, canRetry } = harnessRunDeliveryLabel(run);
  return (
    <>
      <button
        type="button"
        onClick={() => navigate(runLink(run.id))}
        className="-mx-2 block w-[calc(100%+16px)] rounded-md px-2 py-1.5 text-left transition-colors hover:bg-hover active:bg-pressed max-md:py-3"
      >
        <span className="flex items-center gap-2 text-sm">
          <span className="min-w-0 flex-1 truncate">{run.request_summary}</span>
          <Chip tone={tone} className="shrink-0">
            {label}
          </Chip>
        </span>
        {run.final_report && <span className="line-clamp-2 text-faint text-xs">{run.final_report}</span>}
      </button>
      {canRetry && (
        <Link
          to={retryLink(run.id)}
          className="inline-block py-1 text-accent text-xs hover:underline max-md:py-3.5"
        >
          重新准备（需重新授权）
        </Link>
      )}
    </>
  );
}
