/*
 * Draws one book of the shelf as a card with its cover, title, author and progress, and leads from
 * there to the reader or to the book's details. What it shows comes from the book it is given; the
 * store supplies the two actions and tells whether another action is running.
 */
import type { ReadingBook } from "common/reading";
import { NotebookText } from "lucide-react";
import { memo } from "react";
import { Badge, Button, IconButton, Progress } from "@/core/ui";
import { Cover } from "../pieces";
import { shelfProgressText } from "../rules/shelf";
import { useReading, useReadingStore } from "../state/context";
import { isActing } from "../state/state";

/**
 * With memo, a new render of the shelf redraws the card only if it is given another book object. A
 * changed book must therefore arrive as a new object, not be altered in place.
 */
export const ReadingBookCard = memo(function ReadingBookCard({ book }: { book: ReadingBook }) {
  const { openReader, openBookDetail } = useReadingStore();
  // True while a pause, an export or a change of tags runs; the cover, the title and the details
  // button are then disabled.
  const isDisabled = useReading(isActing);
  // An audio book gets a badge in place of the progress bar and the count of notes, and its button
  // speaks of listening.
  const isAudio = book.content_type === "audio";
  // An empty author also gets the placeholder, which "??" would not give.
  const author = `${book.author || "作者未提供"}${book.is_secret ? " · 私密阅读" : ""}`;
  const read = () => openReader(book);

  return (
    <article
      aria-label={book.title}
      className="flex gap-3 rounded-lg border border-line p-3 transition-colors hover:border-line-strong"
    >
      <button
        type="button"
        aria-label={`${book.title}封面`}
        tabIndex={-1}
        disabled={isDisabled}
        onClick={read}
        className="flex shrink-0 self-start"
      >
        <Cover title={book.title} address={book.cover} size="lg" />
      </button>
      <div className="flex min-w-0 flex-1 flex-col">
        <button
          type="button"
          title={book.title}
          disabled={isDisabled}
          onClick={read}
          // On phones it takes presses a little beyond what is drawn.
          className="text-left font-medium transition-colors hover:text-accent max-md:relative max-md:after:absolute max-md:after:inset-x-0 max-md:after:-inset-y-3"
        >
          <span className="block truncate">{book.title}</span>
        </button>
        <p title={author} className="truncate text-muted text-xs">
          {author}
        </p>
        {isAudio ? (
          <Badge className="mt-2 self-start">有声书 / 专辑</Badge>
        ) : (
          <>
            <Progress label={`${book.title}阅读进度`} percent={book.progress} className="mt-2.5 mb-1.5" />
            <p className="truncate text-faint text-xs">
              {shelfProgressText(book)} · {book.highlight_count + book.thought_count} 条划线与想法
            </p>
          </>
        )}
        <div className="mt-auto flex items-center justify-between pt-2">
          <Button size="sm" onClick={read}>
            {isAudio ? "继续收听" : "继续阅读"}
          </Button>
          <IconButton
            label={`查看《${book.title}》的笔记`}
            title="笔记与书籍详情"
            disabled={isDisabled}
            onClick={() => openBookDetail(book)}
            className="-my-0.5"
          >
            <NotebookText size={16} strokeWidth={1.75} />
          </IconButton>
        </div>
      </div>
    </article>
  );
});
