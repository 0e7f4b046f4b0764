/*
 * Lists the knowledge bases as cards, or invites the user to create the first one when the list is
 * empty. The list is read from the store's state, and clicks go back to the store, which opens the
 * dialog, changes the address or removes a base. The components keep no state of their own, so
 * what they show follows from the store alone.
 */
import type { KnowledgeBase } from "common/knowledge-bases";
import { Library, Plus, Trash2 } from "lucide-react";
import { Button, EmptyState, IconButton, PageHeaderAction, PageHeading } from "@/core/ui";
import { PageLink } from "../../shared/PageLink";
import { formatShortDate } from "../rules/formatShortDate";
import { useBases, useBasesStore, useIsBusy } from "../state/context";

export function Home() {
  const { openDialog } = useBasesStore();
  const bases = useBases((state) => state.bases);
  // Only opens the dialog; the base is made when the form there is submitted. The header and the
  // empty state share this handler.
  const create = () => openDialog({ kind: "create-base" });
  return (
    <div className="h-full overflow-y-auto">
      <div className="mx-auto flex max-w-5xl flex-col gap-6 p-4 max-md:pb-24 md:p-8">
        <header className="flex flex-wrap items-end gap-2">
          <PageHeading kicker="让知识持续生长" title="我的知识库">
            保存经过确认的知识，按主题阅读、引用和维护。
          </PageHeading>
          <PageLink to="/knowledge" kind="plain" className="max-md:hidden">
            知识整理
          </PageLink>
          <PageHeaderAction>
            <Button kind="primary" icon={<Plus size={16} />} onClick={create}>
              创建知识库
            </Button>
          </PageHeaderAction>
        </header>
        {bases.length > 0 ? (
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(16rem,1fr))] gap-3">
            {bases.map((base) => (
              <BaseCard key={base.id} base={base} />
            ))}
          </ul>
        ) : (
          <EmptyState
            icon={<Library size={28} strokeWidth={1.5} />}
            title="从你的第一篇文章开始"
            action={
              <Button kind="primary" onClick={create}>
                创建第一个知识库
              </Button>
            }
          >
            创建知识库后，可以自己建立目录、编写文章。
            <br />
            原始材料请在知识整理中收集和提炼。
          </EmptyState>
        )}
      </div>
    </div>
  );
}

/**
 * The delete button is a sibling of the card's button, because HTML does not allow one button
 * inside another. It is positioned over the corner of the list item, hence `relative` there, and
 * the padding right of the name keeps a long title from running under it.
 */
function BaseCard({ base }: { base: KnowledgeBase }) {
  // Both check for themselves whether they may go ahead: selectBase does nothing while an action
  // runs, and deleteBase asks the user before it removes anything.
  const { selectBase, deleteBase } = useBasesStore();
  // The busy state belongs to the whole page, so deleting one base disables the delete button on
  // all cards.
  const isBusy = useIsBusy();
  return (
    <li className="relative">
      <button
        type="button"
        onClick={() => selectBase(base.id)}
        className="flex size-full flex-col gap-2 rounded-lg border border-line p-4 text-left transition-colors hover:border-line-strong hover:bg-panel active:bg-hover"
      >
        <span className="flex w-full items-center gap-2 pr-8">
          <Library size={18} strokeWidth={1.75} className="shrink-0 text-accent" />
          <span className="truncate font-semibold text-lg">{base.name}</span>
        </span>
        <span className="wrap-anywhere line-clamp-2 min-h-10 text-muted text-sm">
          {base.description || "按主题积累经过确认的知识。"}
        </span>
        <span className="flex w-full justify-between text-faint text-xs">
          <span>{base.page_count ?? 0} 篇 Wiki</span>
          <span>更新于 {formatShortDate(base.updated_at)}</span>
        </span>
      </button>
      <IconButton
        label={`删除知识库 ${base.name}`}
        title="删除知识库"
        disabled={isBusy}
        className="absolute top-3 right-2 max-md:top-1.5 max-md:right-1"
        onClick={() => deleteBase(base)}
      >
        <Trash2 size={15} strokeWidth={1.75} />
      </IconButton>
    </li>
  );
}
