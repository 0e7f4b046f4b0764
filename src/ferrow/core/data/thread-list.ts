import { useInfiniteQuery, useQueryClient } from "@tanstack/react-query";
import type { ThreadListItem, ThreadListPage } from "common/webmail";
import { useAtomValue } from "jotai";
import { useMemo } from "react";
import { useMatch } from "react-router";
import { useRpc } from "../rpc";
import { firstPages } from "../rpc/stored-cache";
import { useSearchValue } from "../search/search-state";
import { MINUTE } from "./ages";
import { useDefaultConnection } from "./connections";
import { useLabelsParam } from "./labels";
import { shareRows } from "./shared-rows";
import { threadRemovalQueue } from "./view-state";

/** The rows of a list's pages, each at its first place, without those that are on their way out. */
export function useListedThreads(pages: Pick<ThreadListPage, "threads">[] | undefined) {
  const queue = useAtomValue(threadRemovalQueue);
  return useMemo(() => {
    const seen = new Set<string>();
    // Not by the row's id: a draft's may equal that of another thread.
    const stays = ({ id, summary }: ThreadListItem) =>
      !queue.has(summary.latest.threadId) && !seen.has(id) && seen.add(id);
    return pages?.flatMap(({ threads }) => threads).filter(stays) ?? [];
  }, [pages, queue]);
}

/** The folder in the path: an id of `accountFolders`, or "unified". */
export const useFolder = () => useMatch("/mail/:folder")?.params.folder;

/** The list of the active mailbox, for the folder, labels and search of the moment. */
export function useThreads({ enabled = true } = {}) {
  const queryClient = useQueryClient();
  const connectionId = useDefaultConnection().data?.id;
  const input = {
    q: useSearchValue()[0].value,
    folder: useFolder(),
    labelIds: useLabelsParam().labels,
    connectionId,
  };
  const options = useRpc().mail.listThreads.infiniteQueryOptions(input, {
    initialCursor: "",
    getNextPageParam: (page) => page.nextPageToken || undefined,
    enabled: enabled && connectionId !== undefined,
    staleTime: MINUTE,
    structuralSharing: shareRows,
    refetchInterval: ({ state }) => (state.data?.pages.some((page) => page.syncing) ? 2000 : false),
  });
  const query = useInfiniteQuery(options);
  const threads = useListedThreads(query.data?.pages);

  function loadMore() {
    if (!query.isFetching && query.hasNextPage) query.fetchNextPage({ cancelRefetch: false });
  }

  function trimPages(count: number) {
    if (query.isFetching || !query.data || query.data.pages.length <= count) return;
    queryClient.setQueryData(options.queryKey, (data) => data && firstPages(data, count));
    // A query holds on to its last answer, with all the pages, until it has another.
    query.refetch();
  }

  return [query, threads, loadMore, trimPages] as const;
}
