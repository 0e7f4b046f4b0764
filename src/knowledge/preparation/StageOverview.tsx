/*
 * Fills the detail pane while neither a card nor a source is selected. It shows a heading for the
 * current stage and, below it, a block for each job among the visible and the just finished
 * entries. A block looks up the job's cards in the store and sends retry, cancel and navigation
 * back there.
 */
import { isOpenJob, type PreparationJob } from "common/knowledge";
import { History, Inbox, Layers, Workflow } from "lucide-react";
import { memo } from "react";
import { Badge, Button, classes, type Tone } from "@/core/ui";
import { placeOfCard } from "./rules/address";
import { JOB_STATUS_LABELS, jobTitle } from "./rules/labels";
import { liveCard, madeCard } from "./rules/stages";
import {
  useIsActing,
  useJustDoneEntries,
  usePreparation,
  usePreparationStore,
  useVisibleEntries,
} from "./state/PreparationProvider";

/**
 * Looked up by the store's `stage`; a stage without an entry would make the destructuring in
 * `StageOverview` throw.
 */
const STAGES = {
  inbox: { icon: Inbox, heading: "从一份原始资料开始" },
  organizing: { icon: Workflow, heading: "整理任务在这里持续执行" },
  pending: { icon: Layers, heading: "先检查卡片，再决定放入哪里" },
  history: { icon: History, heading: "每次整理和入库都有记录" },
};

/**
 * Typed over every job status, so a new status fails to compile until it has a tone.
 */
const JOB_TONES: Record<PreparationJob["status"], Tone> = {
  queued: "plain",
  running: "accent",
  completed: "success",
  failed: "danger",
  cancelled: "plain",
};

/**
 * With `memo`, a block renders again only for a different `job` object or when a value it reads
 * through its own hooks changes. A job must therefore be replaced, not mutated, for its block to
 * show the change.
 */
const JobBlock = memo(({ job }: { job: PreparationJob }) => {
  const store = usePreparationStore();
  const isActing = useIsActing();
  // Found through `cardsBySource`, whereas `hasCard` below follows the job's own `candidate_id`.
  // The two are independent, so both buttons can show at once.
  const made = usePreparation((state) => madeCard(job, state.cardsBySource));
  // False without a lookup when the job names no candidate. Otherwise `liveCard` has to find that
  // candidate in the workspace, so the button isn't offered for a card that it doesn't return.
  const hasCard = usePreparation(
    ({ workspace }) => !!job.candidate_id && !!liveCard(workspace.candidates, job.candidate_id),
  );
  // `content-visibility` lets the browser skip rows outside the viewport. The intrinsic size
  // reserves 44px for a row not yet rendered, and its last known height after that, which keeps
  // the scroll length steadier. `empty:hidden` removes the button group when no button applies.
  return (
    <li className="flex flex-wrap items-center gap-x-4 gap-y-2 px-1 py-3 [contain-intrinsic-size:auto_44px] [content-visibility:auto]">
      <div className="min-w-0 flex-[1_1_14rem]">
        <h3 className="flex items-center gap-2 font-medium">
          {jobTitle(job)}
          <Badge tone={JOB_TONES[job.status]}>{JOB_STATUS_LABELS[job.status]}</Badge>
        </h3>
        <p className={classes("wrap-anywhere mt-0.5 text-sm", job.error ? "text-danger" : "text-muted")}>
          {job.error || job.summary}
        </p>
      </div>
      <div className="flex gap-2 empty:hidden">
        {(job.status === "failed" || job.status === "cancelled") && (
          <Button disabled={isActing} onClick={() => store.retryJob(job.id)}>
            重试任务
          </Button>
        )}
        {isOpenJob(job) && (
          <Button disabled={isActing} onClick={() => store.cancelJob(job.id)}>
            取消任务
          </Button>
        )}
        {hasCard && <Button onClick={() => store.openJob(job)}>查看知识卡片</Button>}
        {made && <Button onClick={() => store.navigate(placeOfCard(made))}>查看提炼的卡片</Button>}
      </div>
    </li>
  );
});

export function StageOverview() {
  const store = usePreparationStore();
  const stage = usePreparation((state) => state.stage);
  const listed = useVisibleEntries();
  const justDone = useJustDoneEntries();
  // Filters and unwraps in one pass: a job entry yields its record, and another kind yields an
  // empty array, which `flatMap` drops. A listed source and job A with a just finished job B give
  // A, B.
  const jobs = [...listed, ...justDone].flatMap((entry) => (entry.kind === "job" ? entry.record : []));
  const { icon: Icon, heading } = STAGES[stage];
  // With 0 listed and 2 just finished, the heading is left out; with 0 and 0 it stands centred.
  // Once there are jobs it becomes a bordered block above them, hidden on phones. Outside the
  // inbox with nothing listed, the paragraph under it is empty, because React draws nothing for
  // `false`.
  return (
    <>
      {/* Without a list to choose from, what has just been done speaks for itself. */}
      {(listed.length > 0 || justDone.length === 0) && (
        <div
          className={classes(
            "flex flex-col items-center gap-2 text-center",
            jobs.length ? "border-line border-b py-6 max-md:hidden" : "my-auto",
          )}
        >
          <Icon size={28} strokeWidth={1.5} className="mb-1 text-faint" />
          <h2 className="font-medium text-lg">{heading}</h2>
          <p className="max-w-md text-balance text-muted text-sm">
            {stage === "inbox"
              ? "来源只保存一份；一份资料可产生多条卡片，每条卡片可进入不同的知识库。"
              : listed.length > 0 && "选择左侧条目查看详细内容。"}
          </p>
          {stage === "inbox" && (
            <Button kind="primary" className="mt-2" onClick={store.openCapture}>
              添加原始资料
            </Button>
          )}
        </div>
      )}
      {jobs.length > 0 && (
        <ul aria-label="任务详情" className="divide-y divide-line">
          {jobs.map((job) => (
            <JobBlock key={job.id} job={job} />
          ))}
        </ul>
      )}
    </>
  );
}
