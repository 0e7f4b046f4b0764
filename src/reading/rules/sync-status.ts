/*
 * Decides whether an automatic sync is due and turns the state of a sync job into the texts and
 * button labels shown for it. The isSyncing and isResumable checks are shared between these
 * decisions, so timing and wording agree on what a job is.
 */
import { isResumable, isSyncing, type ReadingConnection, type ReadingSyncJob } from "common/reading";

const READING_AUTO_SYNC_AGE_MS = 15 * 60_000;

/** A time without a zone is WeRead's own, at UTC+08:00. What cannot be read counts as never. */
function readingTime(text: string | null | undefined) {
  // Zero is the start of 1970, so a missing time is old enough for a sync to be due.
  if (!text) return 0;
  return Date.parse(/(Z|[+-]\d\d:?\d\d)$/i.test(text) ? text : `${text.replace(" ", "T")}+08:00`) || 0;
}

export function isAutoSyncDue(
  connection: Pick<ReadingConnection, "connected" | "last_sync_at">,
  job: ReadingSyncJob | null,
  lastSyncStart: number,
  now = Date.now(),
) {
  if (!connection.connected || isSyncing(job) || isResumable(job)) return false;
  // The later of the two counts. A sync that was started but never moved last_sync_at still holds
  // the next one back for fifteen minutes.
  return now - Math.max(lastSyncStart, readingTime(connection.last_sync_at)) >= READING_AUTO_SYNC_AGE_MS;
}

/** For every job but a completed one. */
export function describeJob(job: ReadingSyncJob): { summary: string; text: string; isWarning?: boolean } {
  if (isSyncing(job)) {
    // Without a total yet, the count is left out so that "0/0" is not shown.
    const summary = job.total > 0 ? `同步中 ${job.completed}/${job.total}` : "同步中…";
    return { summary, text: "正在更新进度和笔记，你可以继续浏览。" };
  }
  if (job.status === "paused") return { summary: "已暂停", text: "同步已暂停，点击“继续同步”可接着更新。" };
  if (job.status === "partial") {
    return { summary: "部分未更新", text: "部分书籍尚未更新，点击“重试同步”可继续。", isWarning: true };
  }
  // The kind of failure is read from the message itself: "HTTP 401" asks for a new connection,
  // while a timeout such as "超时" suggests trying later.
  const isRefused = /401|403|授权|过期|expired|unauthor/i.test(job.last_error);
  const text = isRefused ? "连接已失效，请重新连接微信读书。" : "暂时无法连接微信读书，稍后可重试。";
  return { summary: "同步未完成", text, isWarning: true };
}

export function syncButtonLabel(job: ReadingSyncJob | null) {
  if (!isResumable(job)) return "同步书架";
  return job?.status === "paused" ? "继续同步" : "重试同步";
}

export function notUpdatedText({ errors }: Pick<ReadingSyncJob, "errors">) {
  const titles = errors.slice(0, 5).map(({ title }) => title);
  return `暂未更新：${titles.join("、")}${errors.length > 5 ? `等 ${errors.length} 本` : ""}`;
}
