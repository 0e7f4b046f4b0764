import { isSyncing, type ReadingBook, type ReadingSyncJob, type ReadingSyncRequest } from "common/reading";
import { ApiError, clearRequestCache, fresh, readingWorkspaceApi } from "@/core/api";
import { createLatest, startPolling } from "@/core/async";
import { keepKnown } from "@/core/keep-known";
import { isAutoSyncDue } from "../rules/sync-status";
import { type Ground, readingErrorText } from "./state";

const POLL_MS = 1800;

const progressOf = (job: ReadingSyncJob | null) => `${job?.total}:${job?.completed}`;

/** The workspace, and the job that brings it up to date. */
export function createSync({ getState, setState, toast, runAction }: Ground, queryNotes: () => void) {
  const loads = createLatest();
  let lastSyncStart = 0;
  let stopPolling: (() => void) | undefined;
  let isMounted = true;

  /** True when the job was at work and is no longer. */
  function takeJob(job: ReadingSyncJob | null) {
    const hasEnded = isSyncing(getState().job) && !isSyncing(job);
    setState({ job });
    if (isSyncing(job) && isMounted) {
      stopPolling ??= startPolling({ everyMs: POLL_MS, onReturn: false, whileOffline: true, ask: poll });
    } else {
      stopPolling?.();
      stopPolling = undefined;
    }
    if (hasEnded) {
      // What the year plan or the global search has read meanwhile is out of date.
      clearRequestCache();
      queryNotes();
    }
    return hasEnded;
  }

  async function loadWorkspace() {
    const isLatest = loads.begin();
    const jobBefore = getState().job;
    try {
      const answer = await readingWorkspaceApi.get();
      if (!isLatest()) return false;
      const { workspace, selectedBook, readerBook, job } = getState();
      const books = keepKnown(workspace?.books ?? [], answer.books);
      const renewed = (book: ReadingBook | null) => book && (books.find(({ id }) => id === book.id) ?? book);
      setState({
        workspace: { ...answer, books },
        selectedBook: renewed(selectedBook),
        readerBook: renewed(readerBook),
        pageError: "",
      });
      // A job that was started or paused meanwhile is newer than this answer.
      if (job === jobBefore) takeJob(answer.sync);
      if (!workspace) queryNotes();
      return true;
    } catch (error) {
      if (isLatest()) setState({ pageError: readingErrorText(error) });
      return false;
    }
  }

  const reloadWorkspace = () => fresh(loadWorkspace);

  /** A code that has expired shows only when WeRead is asked: the page must then offer to connect again. */
  function followRefusal(error: unknown) {
    if (error instanceof ApiError && error.status === 409) void reloadWorkspace();
  }

  async function poll() {
    const before = getState().job;
    try {
      const job = await readingWorkspaceApi.syncStatus();
      if (!isMounted || getState().job !== before) return;
      if (!takeJob(job)) {
        const { pageError, readerBook, items } = getState();
        if (!pageError && progressOf(job) === progressOf(before)) return;
        if (pageError || readerBook || items.length === 0) queryNotes();
      }
      await reloadWorkspace();
    } catch (error) {
      setState({ pageError: readingErrorText(error) });
    }
  }

  async function startSync(request: ReadingSyncRequest = {}) {
    if (getState().syncSending) return;
    lastSyncStart = Date.now();
    setState({ syncSending: true });
    try {
      takeJob(await readingWorkspaceApi.sync(request));
    } catch (error) {
      if (isMounted) toast.error(readingErrorText(error));
      followRefusal(error);
    }
    setState({ syncSending: false });
  }

  return {
    loadWorkspace,
    reloadWorkspace,
    followRefusal,
    startSync,
    /** For a sync that nobody asked for: without a connection it would only end in a complaint. */
    refreshBook(book: ReadingBook) {
      if (getState().workspace?.connection.connected) void startSync({ book_id: book.id });
    },
    syncIfDue(book?: ReadingBook | null) {
      const { workspace, job } = getState();
      if (workspace && isAutoSyncDue(workspace.connection, job, lastSyncStart)) {
        void startSync(book ? { book_id: book.id } : {});
      }
    },
    pauseSync: () =>
      runAction("pause", async () => {
        if (takeJob(await readingWorkspaceApi.pause())) void reloadWorkspace();
      }),
    followSync() {
      isMounted = true;
      return () => {
        isMounted = false;
        loads.cancel();
        takeJob(getState().job);
      };
    },
  };
}
