/*
 * Draws the notes of the current filter as cards, followed by a button for more. Loading, failure
 * and emptiness are told apart here: a failure stands above whatever notes there are, while the
 * loading and empty states appear only when there is no note to show.
 */
import { NotebookPen, SearchX } from "lucide-react";
import { useToday } from "@/core/calendar/useToday";
import { Button, EmptyState, LoadingState } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { FailureLine } from "./FailureLine";
import { QuickNoteCard } from "./QuickNoteCard";
import { useFirstScreenFirst } from "./useFirstScreenFirst";

/** The notes that fit the filter, with what there is to say when there are none. */
export function NoteStream() {
  const store = useNotesStore();
  // The hook may hold back notes beyond the first twelve but never those before, so an empty
  // result here means that the store's list is empty as well.
  const notes = useFirstScreenFirst(useNotes((state) => state.notes));
  const error = useNotes((state) => state.listError);
  const isLoading = useNotes((state) => state.listLoading);
  // Read once here and passed down, so that the cards, which are memoized, are drawn again when
  // the day changes.
  const today = useToday();
  return (
    <>
      {error && <FailureLine message={error} onRetry={store.loadNotes} />}
      <div className="divide-y divide-line" aria-busy={isLoading}>
        {notes.map((note) => (
          <QuickNoteCard key={note.id} note={note} today={today} />
        ))}
      </div>
      {notes.length === 0 && isLoading && <LoadingState />}
      {notes.length === 0 && !isLoading && !error && <NothingHere />}
      <MoreNotes />
    </>
  );
}

/**
 * Shown only while the store says that more notes exist, and marked busy while they load.
 */
function MoreNotes() {
  const store = useNotesStore();
  const hasMore = useNotes((state) => state.hasMore);
  const isLoading = useNotes((state) => state.loadingMore);
  if (!hasMore) return null;
  return (
    <div className="flex justify-center border-line border-t py-6">
      <Button busy={isLoading} onClick={store.loadMoreNotes}>
        {isLoading ? "加载中…" : "加载更多随手记"}
      </Button>
    </div>
  );
}

function NothingHere() {
  const store = useNotesStore();
  // A search of blanks alone does not count as a filter. Any one of the three is enough to offer
  // clearing them instead of a first note.
  const isFiltered = useNotes((state) => Boolean(state.search.trim() || state.tagFilter || state.dailyDate));
  if (isFiltered)
    return (
      <EmptyState
        icon={<SearchX size={28} strokeWidth={1.5} />}
        title="没有找到符合条件的记录"
        action={<Button onClick={store.clearFilters}>清除搜索</Button>}
      >
        试试更短的关键词。
      </EmptyState>
    );
  // Without a filter an empty list means that nothing has been written yet, so the way on is the
  // composer.
  return (
    <EmptyState
      icon={<NotebookPen size={28} strokeWidth={1.5} />}
      title="从第一条记录开始"
      action={
        <Button kind="primary" onClick={() => store.openComposer()}>
          写一条随手记
        </Button>
      }
    >
      想法和摘录，写下来后就会出现在这里。
    </EmptyState>
  );
}
