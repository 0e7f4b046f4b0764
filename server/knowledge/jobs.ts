import { isOpenJob, isSettled, type PreparationJob } from "common/knowledge";
import type { Backend } from "../core/backend";
import { notFound, Refusal } from "../core/http";
import { runnerOf } from "./organizing/runnerOf";
import { CARD, type CheckOrder, JOB, QUIETLY, type StoredCard, type StoredJob } from "./records";
import { createSources } from "./sources";

export function showJob({
  id,
  kind,
  status,
  summary,
  error,
  source_ids,
  candidate_id,
  deleted_at,
}: StoredJob) {
  return { id, kind, status, summary, error, source_ids, candidate_id, deleted_at } satisfies PreparationJob;
}

const QUEUED = { status: "queued", error: "" } as const;

export function createPreparationJobs(backend: Backend) {
  const { data, clock } = backend;
  const jobs = data.collection(JOB);
  const cards = data.collection(CARD);
  const sources = createSources(backend);
  const runner = runnerOf(backend);

  const openJobs = (user: number) => jobs.list(user).filter(isOpenJob);
  const openExtraction = (user: number, source: number) =>
    openJobs(user).find((job) => job.kind === "extract" && job.source_ids.includes(source));

  function cancelChecks(user: number, card: number) {
    for (const job of openJobs(user)) if (job.candidate_id === card) runner.cancel(user, job);
  }

  function beginCheck(user: number, card: StoredCard) {
    cancelChecks(user, card.id);
    cards.update(user, card.id, { status: "preparing", error: "", plan: null, checked: null }, QUIETLY);
  }

  function queue(
    user: number,
    fields: Omit<StoredJob, "id" | "revision" | keyof typeof QUEUED | "deleted_at" | "created_at">,
  ) {
    const job = jobs.insert(user, {
      ...fields,
      ...QUEUED,
      deleted_at: null,
      created_at: clock.now().toISOString(),
    });
    runner.start(user, job.id);
    return job;
  }

  function prepareRetry(user: number, { check, candidate_id, source_ids: [source = 0] }: StoredJob) {
    if (!check) {
      sources.findLive(user, source);
      if (openExtraction(user, source)) throw new Refusal(409, "这份资料正在提炼，请等待当前任务结束");
      return;
    }
    const card = cards.get(user, candidate_id ?? 0);
    if (!card || card.deleted_at) throw new Refusal(409, "卡片已在回收站，请先恢复");
    if (isSettled(card)) throw new Refusal(409, "这张卡片已经处理完毕，无需重新检查");
    if (card.target_base_id !== check.base_id)
      throw new Refusal(409, "卡片的目标知识库已变化，请在卡片中重新检查");
    // It comes from a later check, and the user may have written in it.
    if (card.plan) throw new Refusal(409, "这张卡片已有新的入库方案，无需重试");
    beginCheck(user, card);
  }

  return {
    jobs,
    openJobs,
    cancelChecks,
    find(user: number, id: number) {
      const job = jobs.get(user, id);
      if (!job) throw notFound("任务不存在");
      return job;
    },
    extract(user: number, sourceId: number, use_draft: boolean) {
      const source = sources.findLive(user, sourceId);
      const open = openExtraction(user, source.id);
      if (open) return open;
      if (source.parse_status !== "ready") throw new Refusal(409, "这份资料还没有可整理的正文，请先补充正文");
      if (use_draft && !source.draft_revision) throw new Refusal(409, "这份资料还没有辅助草稿");
      const summary = `从「${source.title}」提炼知识卡片`;
      return queue(user, {
        kind: "extract",
        summary,
        source_ids: [source.id],
        candidate_id: null,
        use_draft,
      });
    },
    check: (user: number, card: StoredCard, check: CheckOrder) =>
      data.transaction(() => {
        beginCheck(user, card);
        const summary = `检查「${card.title}」的入库方式`;
        return queue(user, {
          kind: "check",
          summary,
          source_ids: card.source_ids,
          candidate_id: card.id,
          check,
        });
      }),
    retry(user: number, job: StoredJob) {
      if (isOpenJob(job)) return job;
      if (job.status === "completed") throw new Refusal(409, "任务已经完成，无需重试");
      if (job.deleted_at) throw new Refusal(409, "任务已在回收站，请先恢复");
      return data.transaction(() => {
        prepareRetry(user, job);
        runner.start(user, job.id);
        return jobs.update(user, job.id, { ...QUEUED, summary: "正在重试" }, QUIETLY);
      });
    },
    /** One that has ended meanwhile stays as it is. */
    cancel: (user: number, job: StoredJob) => (isOpenJob(job) ? runner.cancel(user, job) : job),
  };
}
