/*
 * Joins the reader pane to the store for one book: closing the pane and syncing the book's notes
 * both go there. The side panel gets the sync button, the page's notices and a short list of
 * notes.
 */
import type { ReadingBook } from "common/reading";
import { Button } from "@/core/ui";
import { PageNotices } from "../frame/notices";
import { NotesList } from "../notes/NotesList";
import { useReading, useReadingStore } from "../state/context";
import { isBusy } from "../state/state";
import { ReadingReaderPane } from "./ReadingReaderPane";

/** The reader pane, with the book's latest notes beside it. */
export function Reader({ book }: { book: ReadingBook }) {
  const { closeReader, startSync } = useReadingStore();
  const isDisabled = useReading((state) => isBusy(state) || state.job?.status === "running");

  // The key makes another book mount a new pane, so its notes panel starts closed and the embedded
  // view starts from its loading state.
  return (
    <ReadingReaderPane key={book.id} book={book} onClose={closeReader}>
      <div className="flex flex-col gap-2">
        <div className="flex items-center justify-between">
          <h3 className="font-medium text-sm">划线与想法</h3>
          <Button size="sm" disabled={isDisabled} onClick={() => startSync({ book_id: book.id })}>
            更新阅读笔记
          </Button>
        </div>
        <p className="text-faint text-xs">在官方阅读区划线和写想法；这里通过同步读取。</p>
        <PageNotices />
      </div>
      <NotesList limit={12} />
    </ReadingReaderPane>
  );
}
