import type { KnowledgeArticle } from "common/knowledge-bases";
import { useFormOfDeleted } from "@/core/saving/useFormOfDeleted";
import { classes, LAYERS, useBackDismiss, useIsMobile } from "@/core/ui";
import { useBases, useBasesStore } from "../state/context";
import { ArticleEditor } from "./ArticleEditor";
import { ArticleReader } from "./ArticleReader";
import { BookDirectory } from "./BookDirectory";
import { CatalogueList } from "./CatalogueList";
import { ReaderHeader } from "./ReaderHeader";

/** Side by side where there is room. Else the list stands above the contents, and gives way to an article. */
export function KnowledgeView() {
  const article = useBases((state) => state.openArticle);
  const isEditing = useBases((state) => state.workingCopy !== undefined);
  const editorKey = useBases((state) => state.editorKey);
  const { cancelEditing, closeArticle, expectArticle, editDeleted } = useBasesStore();
  useFormOfDeleted<KnowledgeArticle>("knowledge-page", expectArticle, isEditing, editDeleted);
  // An article has no address of its own to go back from.
  useBackDismiss(
    useIsMobile() && (isEditing || article !== undefined),
    isEditing ? cancelEditing : closeArticle,
    LAYERS.pageMode.priority,
  );
  return (
    <div className="flex h-full @max-2xl:flex-col">
      <CatalogueList
        className={classes(
          "@max-2xl:max-h-[55%] @2xl:w-64 shrink-0 border-line @2xl:border-r @max-2xl:border-b",
          (article || isEditing) && "@max-2xl:hidden",
        )}
      />
      <div data-printed={article && ""} className="flex min-h-0 min-w-0 flex-1 flex-col">
        <ReaderHeader />
        {isEditing ? (
          <ArticleEditor key={editorKey} />
        ) : article ? (
          <ArticleReader key={article.id} article={article} />
        ) : (
          <BookDirectory />
        )}
      </div>
    </div>
  );
}
