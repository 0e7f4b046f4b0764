/*
 * Loads the unified inbox page by page for one search and folder, and derives from the pages what
 * the list needs. Threads come from all loaded pages, the state of the mailboxes from the last
 * one.
 */
import { useInfiniteQuery } from "@tanstack/react-query";
import { MINUTE } from "../../core/data/ages";
import { shareRows } from "../../core/data/shared-rows";
import { useListedThreads } from "../../core/data/thread-list";
import { useRpc } from "../../core/rpc";

/** The threads of all mailboxes, page by page. It polls while a mailbox is in its first fill. */
export function useUnifiedInbox(q: string, folder: string) {
  const query = useInfiniteQuery(
    useRpc().mail.listUnifiedInbox.infiniteQueryOptions(
      { q, folder },
      {
        initialCursor: "",
        // An empty token also means the end, so it is turned into the undefined that stops the
        // paging.
        getNextPageParam: (page) => page.nextPageToken || undefined,
        staleTime: MINUTE,
        structuralSharing: shareRows,
        refetchOnWindowFocus: true,
        // One loaded page with a pending mailbox is enough to ask again every two seconds; false
        // stops the polling.
        refetchInterval: ({ state }) =>
          state.data?.pages.some((page) => page.pendingConnectionIds.length > 0) ? 2000 : false,
      },
    ),
  );
  const last = query.data?.pages.at(-1);
  const connections = last?.connections ?? [];
  return {
    query,
    threads: useListedThreads(query.data?.pages),
    pendingCount: last?.pendingConnectionIds.length ?? 0,
    connections,
    failedMailboxes: connections.filter(({ id }) => last?.failedConnectionIds.includes(id)),
    loadMore() {
      // isFetching is true during a poll as well, so a call at that time does nothing and the list
      // has to ask again.
      if (!query.isFetching && query.hasNextPage) query.fetchNextPage({ cancelRefetch: false });
    },
  };
}
