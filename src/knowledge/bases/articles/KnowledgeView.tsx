/*
 * Decides which of the list, the contents, the reader and the editor are on screen. A working copy
 * in the store puts the editor in the main pane, else an open article puts the reader there, else
 * the contents. On a phone, going back calls `cancelEditing` while there is a working copy and
 * `closeArticle` otherwise.
 */
import type { KnowledgeArticle } from "common/knowledge-bases";
import { Suspense } from "react";
import { useFormOfDeleted } from "@/core/saving/useFormOfDeleted";
import { classes, LAYERS, later, Segmented, useBackDismiss, useIsMobile } from "@/core/ui";
import { useBases, useBasesStore } from "../state/context";
import { ArticleEditor } from "./ArticleEditor";
import { BookDirectory } from "./BookDirectory";
import { CatalogueList } from "./CatalogueList";
import { ReaderHeader } from "./ReaderHeader";

/**
 * The reader is fetched when first needed. Its module exports it by name, so it is wrapped as the
 * `default` that lazy loading expects.
 */
export const ArticleReader = later(async () => ({
  default: (await import("./ArticleReader")).ArticleReader,
}));

/**
 * The values are those of `showsContents` itself, so the choice can be written to the store
 * unchanged.
 */
const ARRANGEMENTS = [
  { value: false, label: "文章列表" },
  { value: true, label: "目录" },
];

/** Side by side where there is room. Else one at a time: the list, the contents or an article. */
export function KnowledgeView() {
  const article = useBases((state) => state.openArticle);
  // A new article has a working copy but no open article, so editing cannot be told from
  // `article`.
  const isEditing = useBases((state) => state.workingCopy !== undefined);
  // `ArticleEditor` fixes its note id on mount; a new key is what makes it start afresh.
  const editorKey = useBases((state) => state.editorKey);
  const isEmpty = useBases((state) => state.catalogue.pages.length === 0);
  const showsContents = useBases((state) => state.showsContents);
  const { cancelEditing, closeArticle, expectArticle, editDeleted, setState } = useBasesStore();
  const isBrowsing = !article && !isEditing;
  // Steers both panes in a narrow layout: the list hides when this is false, the main pane when it
  // is true, so exactly one remains. With 3 pages, nothing open and the list chosen it is true; in
  // an empty base it is false, and the contents with their invitation show.
  const hasOnlyList = isBrowsing && !isEmpty && !showsContents;
  useFormOfDeleted<KnowledgeArticle>("knowledge-page", expectArticle, isEditing, editDeleted);
  // An article has no address of its own to go back from.
  useBackDismiss(
    useIsMobile() && (isEditing || article !== undefined),
    isEditing ? cancelEditing : closeArticle,
    LAYERS.pageMode.priority,
  );
  return (
    <div className="flex h-full @max-2xl:flex-col">
      {isBrowsing && !isEmpty && (
        <Segmented
          label="知识的排列"
          options={ARRANGEMENTS}
          value={showsContents}
          onChange={(value) => setState({ showsContents: value })}
          className="@2xl:hidden mx-4 mt-3 mb-1 print:hidden"
        />
      )}
      <CatalogueList
        className={classes(
          "@2xl:w-64 border-line @max-2xl:min-h-0 @max-2xl:flex-1 @2xl:shrink-0 @2xl:border-r",
          !hasOnlyList && "@max-2xl:hidden",
        )}
      />
      <div
        data-printed={article && ""}
        className={classes("flex min-h-0 min-w-0 flex-1 flex-col", hasOnlyList && "@max-2xl:hidden")}
      >
        <ReaderHeader />
        {isEditing ? (
          <ArticleEditor key={editorKey} />
        ) : article ? (
          <Suspense>
            <ArticleReader key={article.id} article={article} />
          </Suspense>
        ) : (
          <BookDirectory />
        )}
      </div>
    </div>
  );
}
