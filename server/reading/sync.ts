/*
 * Fetches a user's shelf and the notes of its books in a background job, one job per user. The
 * record holds the books still to come and is written after each step, so a pause, a failure or a
 * restart goes on from there. Calling start writes the record and hands it to a worker, which
 * reads the shelf if needed, fetches book after book and lets end settle both job and connection.
 * Cancelling works through an abort signal, and an aborted worker writes nothing more.
 */
import { setImmediate as letOthersRun, setTimeout as wait } from "node:timers/promises";
import { isResumable, isSyncing, type ReadingSyncJob, type ReadingSyncRequest } from "common/reading";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { failureText, storeOnceRoom } from "../core/disk-full";
import { Refusal } from "../core/http";
import { createJobs, perBackend } from "../core/jobs";
import { defineKind } from "../core/kinds";
import { BookUnavailable } from "../outside/weread";
import { createBooks } from "./books";
import { createConnections } from "./connection";
import { createItems } from "./items";

/** A user has one: the latest. */
interface Job extends Stored, Omit<ReadingSyncJob, "id" | "errors"> {
  /**
   * Tells a shelf sync from that of a single book, which syncShelf waits out and which can carry
   * an interrupted one.
   */
  is_whole_shelf: boolean;
  /** The books still to be fetched; null until the shelf has been read. */
  pending: number[] | null;
  /**
   * The ids are kept for another try on resuming; shown gives out just the titles.
   */
  errors: { book_id: number; title: string }[];
  /** The unfinished sync of the shelf that this one of a single book came between. It is given back afterwards. */
  interrupted?: Omit<Job, keyof Stored>;
}
const JOB = defineKind<Job>("reading_sync");

/** Less than the client waits for its answer. */
const WAIT_MS = 110_000;

function shown({ id, status, total, completed, errors, last_error }: Job): ReadingSyncJob {
  return { id, status, total, completed, errors: errors.map(({ title }) => ({ title })), last_error };
}

/**
 * Id and revision are left out because the rest is stored inside another record. A single-book job
 * hands on the shelf sync it carries itself, so several single fetches in a row do not lose it.
 */
function unfinishedShelf({ id: _id, revision: _revision, interrupted, ...job }: Job) {
  return job.is_whole_shelf && isResumable(job) ? job : interrupted;
}

export const syncOf = perBackend((backend: Backend) => {
  const { data, clock } = backend;
  const records = data.collection(JOB);
  const connections = createConnections(backend);
  const books = createBooks(backend);
  const items = createItems(backend);
  const workers = createJobs();
  const latest = (user: number): Job | undefined => records.list(user)[0];

  function end(user: number, job: Job, status: "completed" | "partial" | "failed", last_error = "") {
    data.transaction(() => {
      // Only success gives the shelf sync back. A failed single-book job keeps it in its record,
      // so it can return once that job is resumed and completes.
      const givenBack = status === "completed" && job.interrupted;
      records.update(
        user,
        job.id,
        givenBack ? { ...givenBack, interrupted: undefined } : { status, last_error },
      );
      // A failed sync leaves the time of the last useful one untouched.
      const time = status === "failed" ? {} : { last_sync_at: clock.now().toISOString() };
      connections.noteSync(user, { ...time, last_error: last_error || null });
    });
  }

  /** A book and the step of the job are one transaction, so a restart neither repeats nor skips it. */
  async function fetchBook(user: number, job: Job, [id = 0, ...pending]: number[], signal: AbortSignal) {
    const { external_id, title } = books.find(user, id);
    const detail = await connections
      .ask(user, (weRead) => weRead.detail(external_id), signal)
      .catch((error) => {
        // A withheld book leaves detail undefined and is noted as an error of its own; anything
        // else ends the whole job.
        if (!(error instanceof BookUnavailable)) throw error;
      });
    // The job may have been paused or replaced during the wait, and a late answer must not be
    // written over that.
    signal.throwIfAborted();
    if (!detail)
      return records.update(user, job.id, { pending, errors: [...job.errors, { book_id: id, title }] });
    return data.transaction(() => {
      // The book is read again, as it may have changed during the wait.
      items.takeDetail(user, books.find(user, id), detail);
      // The id is already gone from pending: [4, 7, 9] becomes [7, 9] while completed rises by
      // one.
      return records.update(user, job.id, { pending, completed: job.completed + 1 });
    });
  }

  async function work(user: number, job: Job, signal: AbortSignal) {
    try {
      job = records.update(user, job.id, { status: "running" });
      // Null means that the shelf has not been read. An empty list is not null, so it goes
      // straight to the end.
      if (!job.pending) {
        const shelf = await connections.ask(user, (weRead) => weRead.shelf(), signal);
        signal.throwIfAborted();
        const pending = books.takeShelf(user, shelf).map((book) => book.id);
        job = records.update(user, job.id, { pending, total: pending.length });
      }
      while (job.pending?.length) {
        // Gives waiting requests their turn between two books, and throws if the job was aborted.
        await letOthersRun(undefined, { signal });
        job = await fetchBook(user, job, job.pending, signal);
      }
      // Ten books done and two withheld end as "partial"; with none done the job counts as
      // "failed".
      if (job.errors.length === 0) end(user, job, "completed");
      else end(user, job, job.completed > 0 ? "partial" : "failed", `有 ${job.errors.length} 本书未能更新`);
    } catch (error) {
      // The record stays as the one who aborted left it: paused, removed, or still running after a
      // stop.
      if (signal.aborted) return;
      if (!(error instanceof Refusal)) console.error(error);
      // A refusal carries a text meant for the user; other errors are logged and reworded.
      const reason =
        error instanceof Refusal ? error.message : failureText(error, "同步时出现异常，请稍后重试");
      await storeOnceRoom(() => end(user, job, "failed", reason), signal);
    }
  }

  function run(user: number, job: Job) {
    workers.start(user, user, (signal) => work(user, job, signal));
    return shown(job);
  }

  /** What `alongside` writes stands or falls with that. */
  function forget(user: number, alongside?: () => void) {
    data.transaction(() => {
      const job = latest(user);
      if (job) records.remove(user, job.id);
      alongside?.();
    });
    // Comes after the transaction: if alongside throws, the record stays and the worker goes on.
    workers.cancel(user);
  }

  function start(user: number, { book_id, resume }: ReadingSyncRequest = {}): ReadingSyncJob {
    connections.expectConnected(user);
    const last = latest(user);
    if (last && isSyncing(last)) return shown(last);
    const anew = { status: "queued" as const, errors: [], last_error: "" };
    if (last && resume && isResumable(last)) {
      // An unread shelf stays null and is read now. Otherwise the failed books join the end:
      // pending [9] with a failed 4 becomes [9, 4].
      const pending = last.pending && [...last.pending, ...last.errors.map((error) => error.book_id)];
      return run(user, records.update(user, last.id, { ...anew, pending }));
    }
    // A book the user does not have throws here, before the old job is removed.
    const pending = book_id === undefined ? null : [books.find(user, book_id).id];
    const interrupted = pending && last && unfinishedShelf(last);
    const job = data.transaction(() => {
      // Removed and inserted in one transaction, so the user is left with neither two jobs nor
      // none.
      if (last) records.remove(user, last.id);
      const fields = { is_whole_shelf: !pending, pending, total: pending?.length ?? 0, completed: 0 };
      return records.insert(user, { ...anew, ...fields, ...(interrupted && { interrupted }) });
    });
    return run(user, job);
  }

  function status(user: number) {
    const job = latest(user);
    return job ? shown(job) : null;
  }

  return {
    start,
    status,
    forget,
    pause(user: number) {
      const job = latest(user);
      // Written here because the cancelled worker no longer touches the record.
      if (job && isSyncing(job)) records.update(user, job.id, { status: "paused" });
      workers.cancel(user);
      return status(user);
    },

    /** For those who want the outcome in the answer. Gives the number of books on the shelf. */
    async syncShelf(user: number) {
      // One timer serves both waits, so together they take no longer than WAIT_MS; it does not
      // keep the process alive.
      const patience = wait(WAIT_MS, undefined, { ref: false });
      const stopped = () => Promise.race([workers.ended(user), patience]);
      // While a single book is being fetched, start would just return that job, so its end is
      // awaited first.
      if (isSyncing(latest(user)) && !latest(user)?.is_whole_shelf) await stopped();
      start(user);
      await stopped();
      const job = latest(user);
      // Only the waiting ends here; the job itself goes on.
      if (isSyncing(job)) throw new Refusal(504, "书籍较多，同步仍在后台进行，可在读书页面查看进度");
      if (job?.status === "failed") throw new Refusal(502, job.last_error);
      // Reached when the job was paused or removed during the wait.
      if (job?.status !== "completed" && job?.status !== "partial")
        throw new Refusal(409, "同步已中止，尚未完成");
      return job.total;
    },

    /** Goes on with the jobs that the last run of the server left open, and gives what ends all work. */
    resumeAll() {
      for (const user of records.owners()) {
        const job = latest(user);
        // A job cut off by the stop still has its running status and goes on with its remaining
        // books.
        if (job && isSyncing(job)) run(user, job);
      }
      return workers.stop;
    },
    stop: workers.stop,
  };
});
