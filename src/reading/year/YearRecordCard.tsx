/*
 * Shows one record of the year as a card that opens the editor, with a row of WeRead actions below
 * it when the record has a WeRead id. The record is joined with its book from the plan store, so
 * that current WeRead data replaces what was saved with it. With the book at hand the actions work
 * inside the app; without it, only a link to WeRead remains.
 */
import { bookReadingStatus, type ReadingBook, weReadFieldsOf } from "common/reading";
import { ArrowUpRight, Star } from "lucide-react";
import { Badge, Button, buttonLook, OutsideLink } from "@/core/ui";
import { Cover } from "../pieces";
import { coverImageUrl, readingBrowserLink } from "../rules/links";
import {
  formatFinishedMonth,
  type ShownRecord,
  weReadProgressText,
  YEAR_RECORD_STATUS_LABELS,
} from "../rules/year";
import { useSwitchTab } from "../state/address";
import { useReadingStore } from "../state/context";
import { useEditorStore, usePlan, usePlanStore } from "./state/context";

const TONES = { planned: "plain", reading: "accent", finished: "success" } as const;

export function YearRecordCard({ record }: { record: ShownRecord }) {
  // Gets the record as it was passed in, not the merged version that the card displays.
  const { openRecordEditor } = useEditorStore();
  // Undefined when the record has no linked book or the book is not among those of the plan store.
  const book = usePlan((state) => state.books.find(({ id }) => id === record.book_id));
  // The book's fields are spread last and win. If the record holds a weread_progress of 40 and
  // weReadFieldsOf gives 55, the card shows 55. Without a book the spread adds nothing and the
  // saved values stand.
  const shown = { ...record, ...(book && weReadFieldsOf(book)) };
  // A progress of 0 is still shown, as only undefined hides the line. A rating of 3 cuts the list
  // of five down to [1, 2, 3] and so draws three stars; without a rating the stars are left out.
  const { title, status, rating, finished_on, weread_progress: progress } = shown;

  return (
    <article aria-label={title} className="flex flex-col overflow-hidden rounded-lg border border-line">
      <button
        type="button"
        aria-label={`编辑《${title}》阅读记录`}
        onClick={() => openRecordEditor(record)}
        className="-outline-offset-2 flex flex-1 gap-3 p-3 text-left transition-colors hover:bg-panel active:bg-hover"
      >
        <Cover title={title} address={coverImageUrl(record.cover)} />
        <span className="flex min-w-0 flex-1 flex-col gap-1 text-faint text-xs">
          <span className="flex items-start justify-between gap-2">
            <span className="wrap-anywhere line-clamp-2 font-medium text-base text-ink">{title}</span>
            <Badge tone={TONES[status]}>{YEAR_RECORD_STATUS_LABELS[status]}</Badge>
          </span>
          <span className="truncate text-muted">{record.author || "作者未记录"}</span>
          {progress !== undefined && (
            <span>
              微信读书 · {weReadProgressText({ progress, finish_reading: shown.weread_finish_reading === 1 })}
              {shown.weread_on_shelf === 0 && " · 已移出书架"}
            </span>
          )}
          <span className="mt-auto flex items-center gap-2">
            {finished_on && `${formatFinishedMonth(finished_on)}读完`}
            {rating && (
              <span role="img" aria-label={`${rating} 星`} className="flex gap-0.5 text-warning">
                {[1, 2, 3, 4, 5].slice(0, rating).map((star) => (
                  <Star key={star} size={12} fill="currentColor" />
                ))}
              </span>
            )}
          </span>
        </span>
      </button>
      {shown.weread_external_id && (
        <div className="flex border-line border-t p-1">
          {book ? (
            <BookActions record={record} book={book} />
          ) : (
            <OutsideLink
              href={readingBrowserLink({ title, deep_link: shown.weread_deep_link })}
              className={buttonLook("quiet", "sm")}
            >
              微信读书 <ArrowUpRight size={14} />
            </OutsideLink>
          )}
        </div>
      )}
    </article>
  );
}

function BookActions({ record, book }: { record: ShownRecord; book: ReadingBook }) {
  const { openReader, openBookDetail } = useReadingStore();
  const { applyBookStatus } = usePlanStore();
  // The notes button opens the book only if the switch returns a truthy value. The switch comes
  // first because the reading store's showTab sets selectedBook to null, which would close a
  // detail opened before it.
  const switchTab = useSwitchTab();
  const isUpdating = usePlan((state) => state.isUpdating);
  // The status that follows from the book. The update button appears only where it differs from
  // the record, such as a planned record whose book is already being read.
  const status = bookReadingStatus(book);

  return (
    <>
      <Button kind="quiet" size="sm" onClick={() => openReader(book)}>
        继续阅读
      </Button>
      <Button
        kind="quiet"
        size="sm"
        onClick={() => switchTab("notes") && openBookDetail(book, { hasOwnEntry: true })}
      >
        笔记
      </Button>
      {status !== record.status && (
        <Button
          kind="quiet"
          size="sm"
          disabled={isUpdating}
          onClick={() => applyBookStatus(record, book)}
          className="ml-auto"
        >
          <span className="text-accent">
            {isUpdating ? "更新中…" : `更新为${YEAR_RECORD_STATUS_LABELS[status]}`}
          </span>
        </Button>
      )}
    </>
  );
}
