/*
 * Lays out a base as the contents page of a book: chapters, the directories in them and the pages.
 * `bookLines` flattens the grouped catalogue into one list of lines, which `RowsInView` lays out
 * at a fixed row height and `Line` draws according to their kind. A click on a page line opens
 * that article through the store. A base without pages also gets an invitation to write the first
 * one.
 */
import { BookOpen, Folder } from "lucide-react";
import { useMemo } from "react";
import { Button, classes, EmptyState, RowsInView, useIsMobile } from "@/core/ui";
import { type BookLine, bookLines, chapterNumber } from "../rules/catalogue";
import { useBases, useBasesStore } from "../state/context";

export function BookDirectory() {
  const { startNewArticle } = useBasesStore();
  const { groups, pages } = useBases((state) => state.catalogue);
  // Flattened again only when the groups change, not when, say, the window crosses the phone
  // width.
  const lines = useMemo(() => bookLines(groups), [groups]);
  // The same number goes to `RowsInView` and to the style of the `li`. They have to agree, or rows
  // would drift from the places reckoned for them.
  const height = useIsMobile() ? 44 : 36;
  // Counts pages, not lines. A base with two empty directories and no page therefore shows both
  // its directory lines and the invitation to write.
  const isEmpty = pages.length === 0;

  // When empty, the outer box scrolls and the section keeps its full height, so the invitation
  // follows below. Otherwise the section fills the space and the list has to scroll by itself.
  return (
    <div className={classes("flex min-h-0 flex-1 flex-col", isEmpty && "overflow-y-auto")}>
      <section
        aria-label="书本式知识目录"
        className={classes("flex min-h-0 pl-4 md:pl-6", isEmpty && "shrink-0")}
      >
        <div className="my-4 flex w-12 shrink-0 flex-col items-center gap-2 rounded-md bg-panel py-3 md:w-14">
          <span className="font-semibold text-lg tracking-[0.3em] [writing-mode:vertical-rl]">目录</span>
          <span className="text-faint text-xs tabular-nums">{pages.length} 篇</span>
        </div>
        {lines.length > 0 ? (
          <RowsInView
            items={lines}
            rowHeight={height}
            className="min-w-0 flex-1 py-3 pr-4 pl-3 md:pl-5 [&>ul]:max-w-3xl"
          >
            {(line) => (
              <li key={line.key} style={{ height }}>
                <Line line={line} />
              </li>
            )}
          </RowsInView>
        ) : (
          <p className="self-center px-5 text-faint text-sm">
            还没有目录。你可以先新建目录，也可以直接写文章。
          </p>
        )}
      </section>
      {isEmpty && (
        <div>
          <EmptyState
            icon={<BookOpen size={28} strokeWidth={1.5} />}
            title="开始写第一篇文章"
            action={
              <Button kind="primary" onClick={startNewArticle}>
                写第一篇文章
              </Button>
            }
          >
            自己写标题、选择目录、编辑正文。
            <br />
            也可以添加材料，让 AI 提供整理建议。
          </EmptyState>
        </div>
      )}
    </div>
  );
}

/**
 * Draws one line of the contents. Chapters and directories are plain headings; only pages can be
 * clicked.
 */
function Line({ line }: { line: BookLine }) {
  const { openKnowledgeArticle } = useBasesStore();
  // `??` falls back to 1 only while the detail is missing, so a base that starts at chapter 0
  // keeps its 0.
  const chapterStart = useBases((state) => state.detail?.chapter_start ?? 1);
  // The number is worked out from the line's position among the chapters and the base's first
  // number, so it follows a reordering without being stored in the line.
  if (line.kind === "chapter")
    return (
      <h3 className="flex h-full items-center gap-3 border-line border-b px-2">
        <span className="shrink-0 text-accent text-sm">{chapterNumber(line.position, chapterStart)}</span>
        <span className="min-w-0 flex-1 truncate font-semibold">{line.name}</span>
        <span className="shrink-0 text-faint text-xs">{line.pageCount} 篇</span>
      </h3>
    );
  if (line.kind === "directory")
    return (
      <h4 className="flex h-full items-center gap-2 px-2 font-medium text-muted text-sm">
        <Folder size={14} strokeWidth={1.75} className="shrink-0" />
        <span className="truncate">{line.name}</span>
      </h4>
    );
  // What remains is a page. Its `key` doubles as the article id, so `bookLines` must go on using
  // the id as the key of page lines.
  return (
    <button
      type="button"
      title={line.name}
      onClick={() => openKnowledgeArticle(line.key)}
      className={classes(
        "-outline-offset-2 block size-full truncate rounded-md pr-2 text-left transition-colors hover:bg-hover active:bg-pressed",
        line.isInDirectory ? "pl-7.5" : "pl-2",
      )}
    >
      {line.name}
    </button>
  );
}
