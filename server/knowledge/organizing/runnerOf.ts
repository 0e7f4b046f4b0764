/*
 * Runs a user's stored jobs through a queue and records how each one ends. A run marks its job
 * "running", awaits the work, then stores the result and the "completed" status together, or the
 * failure if something was thrown. Cancelling aborts the run and writes the end itself, so a run
 * whose signal is aborted must write nothing more.
 */
import { isOpenJob } from "common/knowledge";
import { failureText, storeOnceRoom } from "../../core/disk-full";
import { Refusal } from "../../core/http";
import { createJobs, perBackend } from "../../core/jobs";
import { CARD, JOB, QUIETLY, type StoredJob } from "../records";
import { createWork } from "./work";

/** Takes stored jobs from "queued" to their end. */
export const runnerOf = perBackend((backend) => {
  const { data } = backend;
  const jobs = data.collection(JOB);
  const work = createWork(backend);
  const queue = createJobs({ atOnce: 6, atOnceEach: 4 });
  /** Users whose jobs stay "running". Only a test lever fills it. */
  const held = new Set<number>();

  /** A card that stayed "preparing" would have no button for another check. */
  function endUndone(user: number, job: StoredJob, status: "failed" | "cancelled", error: string) {
    // One transaction, so the job cannot be closed while its card still waits.
    return data.transaction(() => {
      if (job.candidate_id)
        data.collection(CARD).update(user, job.candidate_id, { status: "failed", error }, QUIETLY);
      const told = status === "failed" ? { error } : { summary: error };
      return jobs.update(user, job.id, { status, ...told }, QUIETLY);
    });
  }

  async function run(user: number, id: number, signal: AbortSignal) {
    // Read afresh when its turn comes, as the job may have been closed or removed while it stood
    // in the queue.
    const job = jobs.get(user, id);
    if (!job || !isOpenJob(job)) return;
    try {
      jobs.update(user, id, { status: "running" }, QUIETLY);
      if (held.has(user)) return;
      const write = await work(user, job, signal);
      if (signal.aborted) return;
      // The work hands back a function that does the writing and returns the summary. Calling it
      // inside the transaction ties the results to the job's new status.
      data.transaction(() => jobs.update(user, id, { status: "completed", summary: write() }, QUIETLY));
    } catch (error) {
      if (signal.aborted) return;
      // A Refusal carries a message meant for the user; anything else is logged and told in
      // general words.
      if (!(error instanceof Refusal)) console.error(error);
      const reason = error instanceof Refusal ? error.message : failureText(error, "处理时出现异常，请重试");
      await storeOnceRoom(() => endUndone(user, job, "failed", reason), signal);
    }
  }

  const start = (user: number, id: number) => queue.start(id, user, (signal) => run(user, id, signal));

  return {
    held,
    start,
    idle: queue.idle,
    stop: queue.stop,
    forget: queue.cancelOwner,
    cancel(user: number, job: StoredJob) {
      // Aborting comes before the end is written, or the run could still overwrite "cancelled"
      // with its own outcome.
      queue.cancel(job.id);
      return endUndone(
        user,
        job,
        "cancelled",
        job.candidate_id ? "检查已取消，可以重新检查" : "提炼已取消，没有生成卡片",
      );
    },
    /** A job writes nothing before its end, so one that was cut off simply begins again. */
    resume(users = jobs.owners()) {
      for (const user of users) for (const job of jobs.list(user).filter(isOpenJob)) start(user, job.id);
    },
  };
});
