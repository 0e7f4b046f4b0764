/*
 * Shows one book with its actions, its reading figures and, for an ebook, three tabs with notes,
 * chapters and public opinions. The actions and the chosen tab belong to the reading store, while
 * BookContent loads the chapters itself. Those chapters serve two tabs: the table of contents
 * lists them and the community panel offers them as a filter.
 */
import type { ReadingBook, ReadingChapter } from "common/reading";
import { ArrowUpRight, BookOpen, CalendarPlus, Download, RefreshCw } from "lucide-react";
import { api, fresh } from "@/core/api";
import { useFailureToast, useLoad } from "@/core/async";
import { Button, buttonLook, FailedState, LoadingState, OutsideLink } from "@/core/ui";
import { NotesList } from "../notes/NotesList";
import { Choices, Panel, QuietLine } from "../pieces";
import { readingBrowserLink } from "../rules/links";
import { shelfProgressText } from "../rules/shelf";
import { useSwitchTab } from "../state/address";
import { useReading, useReadingStore } from "../state/context";
import { isActing } from "../state/state";
import { ReadingCommunityPanel } from "./ReadingCommunityPanel";

/**
 * The const assertion keeps the values as literal types, so the choice passed to showDetailTab is
 * one of these three and not just a string.
 */
const DETAIL_TABS = [
  { value: "notes", text: "划线与想法" },
  { value: "chapters", text: "目录" },
  { value: "community", text: "共读观点" },
] as const;

export function BookDetail({ book }: { book: ReadingBook }) {
  const { openReader, startSync, exportBook } = useReadingStore();
  const switchTab = useSwitchTab();
  // This holds back the step to the year plan, which leaves the current view. The export button
  // has a busy state of its own from runningAction.
  const isDisabled = useReading(isActing);
  const isExporting = useReading((state) => state.runningAction === "export");

  // A book whose content_type is not "ebook" gets a hint in place of the tabs. BookContent is then
  // not mounted, so no chapters are requested for it.
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap gap-2 max-md:[&>button>svg]:hidden">
        <Button kind="primary" icon={<BookOpen size={14} />} onClick={() => openReader(book)}>
          软件内阅读
        </Button>
        <Button icon={<RefreshCw size={14} />} onClick={() => startSync({ book_id: book.id })}>
          同步这本书
        </Button>
        <Button icon={<Download size={14} />} busy={isExporting} onClick={() => exportBook(book)}>
          导出整书笔记
        </Button>
        <Button
          icon={<CalendarPlus size={14} />}
          disabled={isDisabled}
          onClick={() => switchTab("year", book)}
        >
          加入年度计划
        </Button>
        <OutsideLink href={readingBrowserLink(book)} className={buttonLook("quiet")}>
          打开网页版 <ArrowUpRight size={14} />
        </OutsideLink>
      </div>
      <p className="text-muted text-sm">
        {book.source_removed ? "历史笔记" : "微信书架"} · {shelfProgressText(book)} · {book.highlight_count}{" "}
        条划线 · {book.thought_count} 条想法
      </p>
      {book.content_type === "ebook" ? (
        <BookContent book={book} />
      ) : (
        <QuietLine>专辑信息已同步，笔记请在微信读书中查看。</QuietLine>
      )}
    </div>
  );
}

/**
 * Loads the chapters whichever tab is open, so a switch between the tabs starts no new request.
 * Until they arrive the community panel gets an empty list and can still be used for the whole
 * book.
 */
function BookContent({ book }: { book: ReadingBook }) {
  const { showDetailTab } = useReadingStore();
  const detailTab = useReading((state) => state.detailTab);
  // Only a sync of this book changes its chapters.
  const { data, error, reload } = useLoad(`${book.id} ${book.last_detail_sync_at}`, () =>
    fresh(() => api.reading.book(book.id)),
  );
  // The toast reports a failed load on the tabs that have no place for it; the chapters tab also
  // shows the message with a retry button.
  useFailureToast(error);

  // Data is tested before the error, so chapters that are at hand stay visible even if an error is
  // set as well.
  function chapters() {
    if (data) return <Chapters chapters={data.chapters} />;
    return error ? <FailedState message={error} onRetry={reload} /> : <LoadingState />;
  }

  return (
    <div>
      <Choices
        look="line"
        label="书籍详情"
        options={DETAIL_TABS}
        value={detailTab}
        onChange={showDetailTab}
      />
      {detailTab === "notes" && <NotesList />}
      {detailTab === "chapters" && <div className="mt-4">{chapters()}</div>}
      {detailTab === "community" && (
        <ReadingCommunityPanel bookId={book.id} chapters={data?.chapters ?? []} />
      )}
    </div>
  );
}

/**
 * Indents a chapter by 16 pixels for each level below the first, from 0 up to 64: level 1 gives 0,
 * level 3 gives 32, and level 5 or deeper gives 64. The lower bound keeps a level of 0 from making
 * a negative padding, which CSS would ignore.
 */
const Chapters = ({ chapters }: { chapters: ReadingChapter[] }) => (
  <Panel title="目录">
    {chapters.length === 0 && <p className="text-muted text-sm">目录尚未同步，可先同步这本书。</p>}
    <ul className="divide-y divide-line">
      {chapters.map(({ id, title, level, highlight_count, thought_count }) => (
        <li
          key={id}
          style={{ paddingLeft: 16 * Math.min(4, Math.max(0, level - 1)) }}
          className="flex items-baseline justify-between gap-4 py-2"
        >
          <span className="wrap-anywhere">{title}</span>
          <span className="shrink-0 text-faint text-xs tabular-nums">
            {highlight_count} 条划线 · {thought_count} 条想法
          </span>
        </li>
      ))}
    </ul>
  </Panel>
);
