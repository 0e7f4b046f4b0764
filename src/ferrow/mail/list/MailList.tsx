/*
 * Shows the threads of a folder and decides what a click or key does with them: change the
 * selection, open the reader or resume a draft. What is open is kept in the address, the bulk
 * selection in shared state, and the row marked by the keyboard comes from the navigation hook.
 * The list also prefetches the neighbours of the open thread and reports a refresh through
 * `listLoadingAtom`, which the context menu reads. Loading, failure and emptiness each get their
 * own view.
 */
import type { ThreadListItem } from "common/webmail";
import { LoaderCircle } from "lucide-react";
import { type MouseEvent, useEffect } from "react";
import { useOptimisticActions } from "../../core/actions/useOptimisticActions";
import { setAddressKeys, showThread, useAddressKey } from "../../core/address";
import { useDefaultConnection } from "../../core/data/connections";
import { useLabels, useLabelsParam } from "../../core/data/labels";
import { useSettings } from "../../core/data/settings";
import { usePrefetchThread } from "../../core/data/thread";
import { useThreads } from "../../core/data/thread-list";
import { clearBulkSelectionAtom, listLoadingAtom, store } from "../../core/data/view-state";
import { NO_SEARCH, useSearchValue } from "../../core/search/search-state";
import { markThreadOpenStart } from "../reader/open-timing";
import { ThreadLoadError } from "../reader/ThreadLoadError";
import { DRAFT_ROW_HEIGHT, DraftRow, resumeDraft } from "./DraftRow";
import { EmptyList, MailListSkeleton, SYNCING_TEXT } from "./list-states";
import { selectionAfterClick } from "./row-rules";
import { readSelection, setSelection } from "./selection";
import { ThreadContextMenu } from "./ThreadContextMenu";
import { ThreadRow } from "./ThreadRow";
import { useMailListNavigation } from "./useMailListNavigation";
import { useReaderNavigation } from "./useReaderNavigation";
import { useSteadyHandler } from "./useSteadyHandler";
import { VirtualThreadList } from "./VirtualThreadList";

const RESERVE_ROWS = 20;
/**
 * At rest near the top, a list of more than this many pages is cut down to `KEPT_PAGES`: five
 * pages trigger it, four do not.
 */
const MANY_PAGES = 4;
const KEPT_PAGES = 2;

function NoThreads({ status }: { status: string }) {
  const [, setSearch] = useSearchValue();
  // Both places have to be cleared. If the category stayed in the address, `CategorySearch` would
  // see an empty search text and fill it in again.
  function clearFilters() {
    setAddressKeys({ category: null, labels: null });
    setSearch(NO_SEARCH);
  }
  return (
    <EmptyList status={status}>
      <p className="text-faint text-sm">
        Search for another email or{" "}
        <button type="button" className="text-accent hover:underline" onClick={clearFilters}>
          clear filters
        </button>
      </p>
    </EmptyList>
  );
}

/**
 * Fetches the thread after the open one first, then the one before it.
 */
function useNeighbourPrefetch(threads: ThreadListItem[], openId: string | null) {
  const prefetch = usePrefetchThread();
  const index = threads.findIndex(({ id }) => id === openId);
  // The check for -1 matters: without it, an open thread that is not in the list would make `index
  // + 1` point at the first row. At either end of the list the missing neighbour is undefined and
  // is skipped.
  const [afterId, beforeId] = index < 0 ? [] : [threads[index + 1]?.id, threads[index - 1]?.id];
  // Depends on the two ids and not on `threads`, so a new array with the same neighbours does not
  // start the prefetch again.
  useEffect(() => {
    for (const id of [afterId, beforeId]) if (id) prefetch(id);
  }, [afterId, beforeId, prefetch]);
}

/** The threads of one folder of the active mailbox. */
export function MailList({ folder }: { folder: string }) {
  const [query, threads, loadMore, trimPages] = useThreads();
  const [{ value: search, highlight }] = useSearchValue();
  const mailbox = useDefaultConnection().data;
  const { labels } = useLabelsParam();
  const { userLabels } = useLabels();
  const autoRead = useSettings().data?.settings.autoRead !== false;
  const { optimisticMarkAsRead } = useOptimisticActions();
  const openId = useAddressKey("threadId");
  const isDrafts = folder === "draft";

  // Opens a thread in full: starts the timing, marks it as read if it is unread, and shows it.
  // Drafts leave at the first line and go to the composer. Automatic reading counts as on until
  // the settings say `false`, so also while they load.
  function open({ id, summary }: ThreadListItem, source: "click" | "keyboard" = "keyboard") {
    if (isDrafts) return resumeDraft(id);
    markThreadOpenStart(id, source);
    if (autoRead && summary.hasUnread) optimisticMarkAsRead([id], true);
    showThread(id);
  }

  const onRowClick = useSteadyHandler((thread: ThreadListItem, event: MouseEvent) => {
    // An empty array is truthy, so a click that removes the last selected thread still counts as a
    // selection and opens nothing. Only a missing result opens the mail.
    const selection = selectionAfterClick(readSelection(), thread.id, threads, event);
    if (selection) setSelection(selection);
    else open(thread, "click");
  });

  const markedId = useMailListNavigation({
    threads,
    openId,
    // Inside this method `open` still means the function above, since a method shorthand does not
    // bind its own name. Before landing only the address changes, with no timing and no marking as
    // read; landing clears the bulk selection and opens properly.
    open(thread, isLanding) {
      if (!isLanding) return isDrafts ? resumeDraft(thread.id) : showThread(thread.id);
      store.set(clearBulkSelectionAtom);
      // Walking past drafts must not open a dialog at every step.
      if (!isDrafts) open(thread);
    },
  });
  useReaderNavigation({ threads, openId, open, turnsAtEnd: true });
  useNeighbourPrefetch(threads, openId);

  // Loading a further page is left out, so scrolling down does not disable the context menu.
  const isRefreshing = query.isFetching && !query.isFetchingNextPage;
  useEffect(() => store.set(listLoadingAtom, isRefreshing), [isRefreshing]);

  if (query.isPending) return <MailListSkeleton />;
  // An error replaces the list only if there is nothing to show; threads already loaded stay
  // visible.
  if (query.isError && threads.length === 0)
    return (
      <div className="flex h-full flex-col justify-center">
        <ThreadLoadError message={query.error.message} onRetry={query.refetch} />
      </div>
    );

  const pages = query.data?.pages ?? [];
  // The sync state is read from the first page alone, and a sync error outranks a sync in
  // progress.
  const { syncError, syncing } = pages[0] ?? {};
  const status = syncError ? "邮箱连接暂时失败，请检查邮箱连接设置" : syncing ? SYNCING_TEXT : "暂无邮件";
  // A changed `key` remounts the virtual list and so discards its scroll position. An open thread
  // takes precedence over the marked row as the one to reveal. With no threads but a further page
  // to come, the skeleton stands in, so the list does not claim to be empty too early.
  return (
    <ThreadContextMenu threads={threads} folder={folder}>
      <VirtualThreadList
        // Another list begins at its top.
        key={[mailbox?.id, folder, labels, search].join()}
        threads={threads}
        rowHeight={isDrafts ? DRAFT_ROW_HEIGHT : undefined}
        revealedId={openId ?? markedId}
        reserve={RESERVE_ROWS}
        loadMore={loadMore}
        isSettled={!query.isFetching && !query.isError}
        onRestNearTop={() => pages.length > MANY_PAGES && trimPages(KEPT_PAGES)}
        empty={query.hasNextPage ? <MailListSkeleton /> : <NoThreads status={status} />}
      >
        {(thread) =>
          isDrafts ? (
            <DraftRow thread={thread} isKeyboardFocused={thread.id === markedId} />
          ) : (
            <ThreadRow
              {...{ thread, folder, highlight, userLabels }}
              ownAddress={folder === "sent" ? mailbox?.email : undefined}
              isOpen={thread.id === openId}
              isKeyboardFocused={thread.id === markedId}
              onClick={onRowClick}
            />
          )
        }
      </VirtualThreadList>
      {query.isFetching && <LoaderCircle aria-hidden className="mail-list-spinner" />}
    </ThreadContextMenu>
  );
}
