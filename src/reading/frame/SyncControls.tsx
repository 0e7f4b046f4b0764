/*
 * Shows how the current sync stands and lets the reader start, resume or pause it. The job in the
 * reading store drives all of it: a completed one leaves a short count, any other opens its
 * details in a popover, and without a job there is just the button. The texts come from the
 * sync-status rules, so the components choose only what to show.
 */
import { isResumable, isSyncing, type ReadingSyncJob } from "common/reading";
import { ChevronDown, RefreshCw } from "lucide-react";
import { useRef, useState } from "react";
import { Link } from "react-router";
import { Button, buttonLook, classes, Popover, Progress, useIsMobile } from "@/core/ui";
import { CONNECT_PATH } from "../rules/links";
import { describeJob, notUpdatedText, syncButtonLabel } from "../rules/sync-status";
import { useReading, useReadingStore } from "../state/context";
import { isBusy } from "../state/state";

/**
 * The main button goes on with a resumable job by sending resume, and otherwise sends an empty
 * request. It is locked while a job runs, so pausing is done from the details.
 */
export function SyncControls() {
  const { startSync } = useReadingStore();
  const isPhone = useIsMobile();
  const job = useReading((state) => state.job);
  // Stays falsy until the workspace is loaded and connected, and also while a sync request is
  // being sent, which keeps a double click from sending two.
  const canStart = useReading((state) => !state.syncSending && state.workspace?.connection.connected);

  return (
    <>
      {job?.status === "completed" ? (
        <span role="status" className="whitespace-nowrap text-faint text-sm tabular-nums">
          已同步 · {job.completed}/{job.total}
        </span>
      ) : (
        job && <SyncDetails job={job} />
      )}
      <Button
        kind={isPhone ? "quiet" : "plain"}
        icon={<RefreshCw size={14} className={classes(isSyncing(job) && "animate-spin")} />}
        disabled={!canStart || isSyncing(job)}
        onClick={() => startSync(isResumable(job) ? { resume: true } : {})}
      >
        {syncButtonLabel(job)}
      </Button>
    </>
  );
}

/**
 * Gets a job in any state but completed, so a job that does not run here is one that stopped
 * early. That is why the popover then links to the connection page instead of offering a pause.
 */
function SyncDetails({ job }: { job: ReadingSyncJob }) {
  const { pauseSync } = useReadingStore();
  const isDisabled = useReading(isBusy);
  // The popover is placed by this button, so the ref has to sit on the button that toggles it.
  const anchor = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const { summary, text, isWarning } = describeJob(job);

  // The progress is left out while the total is 0, which also avoids a division by zero. With 30
  // of 120 books done the bar stands at 25 percent.
  return (
    <>
      <Button
        ref={anchor}
        kind="quiet"
        size="sm"
        aria-label="同步详情"
        aria-expanded={isOpen}
        title="查看同步详情"
        onClick={() => setOpen(!isOpen)}
      >
        <span className={classes("font-normal tabular-nums", isWarning && "text-warning")}>{summary}</span>
        <ChevronDown size={14} />
      </Button>
      {isOpen && (
        <Popover
          anchor={anchor}
          align="end"
          label="微信读书同步"
          onClose={() => setOpen(false)}
          className="flex w-72 flex-col gap-2 p-4 text-sm"
        >
          <h2 className="font-semibold text-base">微信读书同步</h2>
          {job.total > 0 && (
            <>
              <p className="text-muted tabular-nums">
                已更新 {job.completed}/{job.total} 本
              </p>
              <Progress label="同步进度" percent={(100 * job.completed) / job.total} />
            </>
          )}
          <p>{text}</p>
          {!isSyncing(job) && <p className="text-muted">已同步的书籍和笔记仍可查看。</p>}
          {job.errors.length > 0 && <p className="text-muted">{notUpdatedText(job)}</p>}
          {isSyncing(job) ? (
            <Button disabled={isDisabled} onClick={pauseSync}>
              暂停同步
            </Button>
          ) : (
            <Link to={CONNECT_PATH} className={buttonLook()}>
              检查微信读书连接
            </Link>
          )}
        </Popover>
      )}
    </>
  );
}
