/*
 * Heads the main pane with a title, a line of details and the buttons that fit what is open. The
 * order is the one `KnowledgeView` uses: editing first, then an open article, then the contents.
 * Each case has its own small component for the buttons, which takes its actions from the store,
 * so a change of state swaps the whole set.
 */
import { ArrowLeft, FolderPlus, History, Pencil, Star, Trash2 } from "lucide-react";
import { Button, IconButton } from "@/core/ui";
import { PageLink } from "../../shared/PageLink";
import { formatShortDate } from "../rules/formatShortDate";
import { useBases, useBasesStore, useIsBusy } from "../state/context";

export function ReaderHeader() {
  const { closeArticle } = useBasesStore();
  const article = useBases((state) => state.openArticle);
  const isEditing = useBases((state) => state.workingCopy !== undefined);
  // Shown only beside an open article's revision. A new article has no revision yet, so its line
  // keeps the general text even with unsaved input.
  const dirty = useBases((state) => state.dirty);
  // A working copy without an open article belongs to an article that has not been saved yet.
  const editorTitle = article ? "编辑知识" : "新建知识";

  // During editing the heading names the task, not the article; the stored title stays in the
  // tooltip. The back arrow is left out then, and leaving goes through "取消".
  return (
    <header className="flex shrink-0 flex-wrap items-center gap-x-4 gap-y-1 border-line border-b px-4 py-2 md:px-6 md:py-3">
      <div className="flex min-w-0 flex-1 basis-48 items-center gap-1">
        {article && !isEditing && (
          <IconButton label="返回知识目录" className="-ml-2 print:hidden" onClick={closeArticle}>
            <ArrowLeft size={18} strokeWidth={1.75} />
          </IconButton>
        )}
        <div className="min-w-0">
          <h2 title={article?.title} className="wrap-anywhere line-clamp-3 font-semibold text-xl">
            {isEditing ? editorTitle : (article?.title ?? "知识目录")}
          </h2>
          <p className="text-faint text-xs">
            {article
              ? `v${article.revision} · ${formatShortDate(article.updated_at)} 更新${dirty ? " · 有未保存修改" : ""}`
              : "检索和阅读最小知识单元；每条知识只承载一个可复用结论。"}
          </p>
        </div>
      </div>
      <div className="flex items-center gap-1.5 print:hidden">
        {isEditing ? (
          <EditorActions />
        ) : article ? (
          <ArticleActions starred={article.starred} />
        ) : (
          <DirectoryActions />
        )}
      </div>
    </header>
  );
}

function EditorActions() {
  const { cancelEditing, saveKnowledgeArticle } = useBasesStore();
  // Holds the name of the running action. Any action blocks saving, but only "save" puts the
  // button in its busy state, so a click during another action does not look like a save in
  // progress.
  const busyAction = useBases((state) => state.busyAction);
  // A title of three spaces trims to nothing and counts as missing. Selecting the boolean keeps
  // this value the same while the title grows from one letter to many.
  const hasTitle = useBases((state) => !!state.workingCopy?.title.trim());
  return (
    <>
      <Button onClick={cancelEditing}>取消</Button>
      <Button
        kind="primary"
        busy={busyAction === "save"}
        disabled={!!busyAction || !hasTitle}
        onClick={saveKnowledgeArticle}
      >
        保存
      </Button>
    </>
  );
}

/**
 * Actions on the open article. None of the handlers is given an id here, so they have to act on
 * the store's `openArticle`; `starred` comes from that same article.
 */
function ArticleActions({ starred }: { starred: boolean }) {
  const { toggleStar, showVersions, editArticle, trashArticle } = useBasesStore();
  // One flag disables all four buttons, so that a star, a restore or a move to the bin cannot be
  // started on top of one another.
  const isBusy = useIsBusy();
  return (
    <>
      <IconButton label={starred ? "取消标记" : "标记知识"} disabled={isBusy} onClick={toggleStar}>
        <Star size={16} strokeWidth={1.75} className={starred ? "fill-current text-warning" : undefined} />
      </IconButton>
      <IconButton label="历史版本" disabled={isBusy} onClick={showVersions}>
        <History size={16} strokeWidth={1.75} />
      </IconButton>
      <Button icon={<Pencil size={14} />} disabled={isBusy} onClick={editArticle}>
        编辑
      </Button>
      <IconButton label="移入回收站" disabled={isBusy} onClick={trashArticle}>
        <Trash2 size={16} strokeWidth={1.75} />
      </IconButton>
    </>
  );
}

/**
 * Shown when nothing is open or being edited. The dialog is the one `DirectoryManager` opens for
 * chapter 0, told apart by `chapterZero`.
 */
function DirectoryActions() {
  const { openDialog, startNewArticle } = useBasesStore();
  return (
    <>
      <Button
        icon={<FolderPlus size={15} />}
        onClick={() => openDialog({ kind: "new-directory", chapterZero: false })}
      >
        新建目录
      </Button>
      <Button kind="primary" icon={<Pencil size={14} />} onClick={startNewArticle}>
        写文章
      </Button>
      <PageLink to="/knowledge">前往知识整理</PageLink>
    </>
  );
}
