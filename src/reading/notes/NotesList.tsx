/*
 * Lists the notes held in the reading store, or says why there are none. With a limit the list is
 * a short preview; without one it ends in a button that asks the store for the next page.
 */
import { isSyncing } from "common/reading";
import { Button, LoadingState } from "@/core/ui";
import { QuietLine } from "../pieces";
import { useReading, useReadingStore } from "../state/context";
import { isBusy } from "../state/state";
import { ReadingNoteCard } from "./ReadingNoteCard";

/** With a limit, only the first notes and no way to more. */
export function NotesList({ limit }: { limit?: number }) {
  // Without a limit, slice(0, undefined) keeps the whole list, so one path serves both uses.
  const items = useReading((state) => state.items);
  if (items.length === 0) return <NoNotes />;
  return (
    <div className="flex flex-col">
      {items.slice(0, limit).map((item) => (
        <ReadingNoteCard key={item.id} item={item} />
      ))}
      {limit === undefined && <MoreNotes />}
    </div>
  );
}

function NoNotes() {
  const isAtWork = useReading((state) => isSyncing(state.job));
  const isQuerying = useReading((state) => state.isQuerying);
  const hasFailed = useReading((state) => state.pageError !== "");
  // The comparison with false matters: while the workspace is missing, the connection is unknown
  // and must not be reported as absent.
  const hasNoBooks = useReading(
    ({ workspace }) => workspace?.connection.connected === false && workspace.books.length === 0,
  );
  // The order decides which reason wins: a running sync comes before a query, and both come before
  // an error. On an error the list stays blank, because PageNotices shows that text.
  if (isAtWork) return <QuietLine>正在同步，笔记会逐步出现。</QuietLine>;
  if (isQuerying) return <LoadingState />;
  if (hasFailed) return null;
  return (
    <QuietLine>
      {hasNoBooks ? "连接微信读书后，可查看划线与想法。" : "暂无匹配的笔记，可先同步或换个关键词。"}
    </QuietLine>
  );
}

function MoreNotes() {
  const { loadMoreItems } = useReadingStore();
  const hasMore = useReading((state) => state.nextCursor !== null);
  const isLoading = useReading((state) => state.loadingMore);
  const isDisabled = useReading(isBusy);
  if (!hasMore) return null;
  return (
    <Button busy={isLoading} disabled={isDisabled} onClick={loadMoreItems} className="mt-4 self-center">
      {isLoading ? "正在加载笔记…" : "加载更多笔记"}
    </Button>
  );
}
