import type { Anniversary } from "common/anniversaries";
import { CalendarHeart, Plus } from "lucide-react";
import { useMemo, useState } from "react";
import { useToday } from "@/core/calendar/useToday";
import { useModuleStart } from "@/core/navigation";
import { useFormOfDeleted } from "@/core/saving/useFormOfDeleted";
import { Button, EmptyState, FailedState, LoadingState, PageHeaderAction, PageHeading } from "@/core/ui";
import { AnniversaryCard } from "./AnniversaryCard";
import { AnniversaryEditor } from "./AnniversaryEditor";
import { AnniversaryFilters } from "./AnniversaryFilters";
import { DeleteConfirmation } from "./DeleteConfirmation";
import { FeaturedAnniversary } from "./FeaturedAnniversary";
import { type CategoryFilter, featuredOf, shownCards, withTimings } from "./listing";
import { ReminderTip } from "./ReminderTip";
import { readAnniversary, useAnniversaries } from "./useAnniversaries";
import { useLinkedAnniversary } from "./useLinkedAnniversary";

export default function AnniversariesPage() {
  const { records, isLoading, error, reload, isBusy, isSaving, save, togglePin, remove } = useAnniversaries();
  const [category, setCategory] = useState<CategoryFilter>("all");
  const [search, setSearch] = useState("");
  const [editing, setEditing] = useState<{ record?: Anniversary }>();
  const [deleting, setDeleting] = useState<Anniversary>();
  const today = useToday();
  const all = useMemo(() => withTimings(records ?? [], today), [records, today]);
  const featured = featuredOf(all);
  const cards = shownCards(all, category, search);
  useModuleStart(() => {
    setCategory("all");
    setSearch("");
  });
  const edit = (record?: Anniversary) => setEditing({ record });
  useFormOfDeleted<Anniversary>("anniversary", readAnniversary, editing !== undefined, edit);

  useLinkedAnniversary(records, editing !== undefined, (record) => {
    setCategory("all");
    setSearch("");
    edit(record);
  });

  return (
    <div
      data-printed={editing ? undefined : ""}
      className="mx-auto flex max-w-5xl flex-col gap-4 p-4 md:gap-5 md:p-6"
    >
      <header className="flex items-end justify-between">
        <PageHeading kicker="让平凡日子，有所期待" title="纪念日" isInPhoneBar />
        <PageHeaderAction>
          <Button kind="primary" icon={<Plus size={16} />} className="print:hidden" onClick={() => edit()}>
            新建纪念日
          </Button>
        </PageHeaderAction>
      </header>
      {!records && isLoading && <LoadingState label="正在整理重要的日子…" />}
      {!records && error && <FailedState message={error} retryLabel="重新加载" onRetry={reload} />}
      {records && (
        <>
          {featured && <FeaturedAnniversary timed={featured} open={edit} />}
          <AnniversaryFilters {...{ all, category, setCategory, search, setSearch }} />
          {all.length === 0 ? (
            <EmptyState
              icon={<CalendarHeart size={28} strokeWidth={1.5} />}
              title="把值得记住的日子，留在这里"
              action={
                <Button kind="primary" onClick={() => edit()}>
                  添加第一个纪念日
                </Button>
              }
            >
              生日、相遇、出发，或是人生中的一个小小里程碑。
            </EmptyState>
          ) : cards.length === 0 ? (
            <EmptyState title="没有找到这个日子">试试其他名称或分类。</EmptyState>
          ) : (
            <div className="grid grid-cols-1 gap-3 min-[1100px]:grid-cols-3 min-[360px]:grid-cols-2">
              {cards.map((timed) => (
                <AnniversaryCard
                  key={timed.record.id}
                  {...{ timed, isBusy, togglePin, edit }}
                  remove={setDeleting}
                />
              ))}
            </div>
          )}
          <ReminderTip />
        </>
      )}
      {editing && (
        <AnniversaryEditor
          key={editing.record?.id}
          record={editing.record}
          isBusy={isSaving}
          close={() => setEditing(undefined)}
          save={async (work) => (await save(work)) && setEditing(undefined)}
        />
      )}
      {deleting && (
        <DeleteConfirmation
          title={deleting.title}
          isBusy={isBusy}
          close={() => setDeleting(undefined)}
          confirm={async () => (await remove(deleting)) && setDeleting(undefined)}
        />
      )}
    </div>
  );
}
