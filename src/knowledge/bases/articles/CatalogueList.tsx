/*
 * Lists the articles of a base in one column, narrowed by the chosen chapter and the search text.
 * Both filters live in the store, so a scope chosen in the chapter navigation narrows this list
 * too. `listedPages` derives the visible rows from them, `RowsInView` lays them out at a fixed
 * height, and a click on a row opens its article.
 */
import { type KnowledgeArticleRow, normaliseFolder } from "common/knowledge-bases";
import { Plus, Star } from "lucide-react";
import { memo, useMemo } from "react";
import { Chip, classes, IconButton, RowsInView, SearchInput } from "@/core/ui";
import { listedPages } from "../rules/catalogue";
import { ALL_PAGES, UNFILED } from "../rules/folders";
import { formatShortDate } from "../rules/formatShortDate";
import { useBases, useBasesStore } from "../state/context";

/**
 * Shared by `RowsInView` and the style of `Row`. The height includes the small gap below the
 * button, which is padding inside the `li`; a margin would come on top of it and break the sum.
 */
const ROW_HEIGHT = 56;

export function CatalogueList({ className }: { className: string }) {
  const { setSearch, startNewArticle, chooseScope } = useBasesStore();
  // The unfiltered pages. The count in the header is taken from these, so a search that leaves 3
  // of 12 still reads "12 篇知识"; with a chapter chosen, a chip that clears it takes the place of
  // the count.
  const pages = useBases((state) => state.catalogue.pages);
  const scope = useBases((state) => state.scope);
  const search = useBases((state) => state.search);
  // During a search the list gets no current row. `Row` looks up the open article by itself, so an
  // open article among the results is still highlighted.
  const currentId = useBases((state) => (state.search ? undefined : state.openArticle?.id));
  // Filters again only when the pages, the scope or the search change; opening an article leaves
  // the list as it is.
  const listed = useMemo(() => listedPages(pages, scope, search), [pages, scope, search]);

  return (
    <section aria-label="知识内容" className={classes("flex flex-col", className)}>
      {/* One line where the list stands alone, and two where it stands beside the contents. */}
      <header className="flex shrink-0 flex-wrap items-center gap-x-2 py-2 pr-2 pl-4 @2xl:pb-0">
        <h2 className="shrink-0 font-semibold">知识内容</h2>
        <div className="flex min-w-0 @2xl:flex-1 text-faint text-xs">
          {scope === ALL_PAGES ? (
            `${pages.length} 篇知识`
          ) : (
            <Chip tone="accent" removeLabel="显示全部知识" onRemove={() => chooseScope(ALL_PAGES)}>
              当前章节
            </Chip>
          )}
        </div>
        <SearchInput
          label="搜索知识"
          className="min-w-0 flex-1 @2xl:order-last @2xl:my-2 @2xl:mr-1 @2xl:-ml-1 @2xl:basis-full"
          value={search}
          onChange={setSearch}
        />
        <IconButton label="新建文章" onClick={startNewArticle}>
          <Plus size={18} strokeWidth={1.75} />
        </IconButton>
      </header>
      {listed.length > 0 ? (
        // Another search starts at the top.
        <RowsInView
          key={`${scope}\n${search}`}
          items={listed}
          rowHeight={ROW_HEIGHT}
          currentId={currentId}
          className="px-2"
        >
          {(page) => <Row key={page.id} page={page} />}
        </RowsInView>
      ) : (
        <p className="px-4 py-4 text-center text-faint text-sm">
          {pages.length > 0 ? "当前章节没有知识内容" : "还没有知识内容"}
        </p>
      )}
    </section>
  );
}

/**
 * `memo` skips rows whose page object is the same as before, which matters because the parent
 * renders on each keystroke in the search field. It relies on unchanged pages keeping their
 * identity in the catalogue.
 */
const Row = memo(({ page }: { page: KnowledgeArticleRow }) => {
  const { openKnowledgeArticle } = useBasesStore();
  // Selects a yes or no instead of the open id. When the reader goes from one article to another,
  // the value changes only for the row left and the row opened.
  const isOpen = useBases((state) => state.openArticle?.id === page.id);
  // `isOpen || undefined` drops `aria-current` from closed rows instead of writing it as false. A
  // folder that normalises to nothing is shown as `UNFILED`.
  return (
    <li className="pb-0.5" style={{ height: ROW_HEIGHT }}>
      <button
        type="button"
        title={page.title}
        aria-current={isOpen || undefined}
        onClick={() => openKnowledgeArticle(page.id)}
        className={classes(
          "-outline-offset-2 flex size-full items-center gap-2 rounded-md px-2 text-left transition-colors",
          isOpen ? "bg-accent-soft" : "hover:bg-hover active:bg-pressed",
        )}
      >
        <span className="min-w-0 flex-1">
          <span className={classes("block truncate", isOpen && "font-medium text-accent")}>{page.title}</span>
          <span className="block truncate text-faint text-xs">
            {normaliseFolder(page.folder) || UNFILED} · {formatShortDate(page.updated_at)}
          </span>
        </span>
        {page.starred && (
          <Star role="img" aria-label="已标记" size={14} className="shrink-0 fill-current text-warning" />
        )}
      </button>
    </li>
  );
});
