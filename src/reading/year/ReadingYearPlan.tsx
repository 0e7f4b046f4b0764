/*
 * Shows the reading plan of one year: a header to change the year and add books, a choice of
 * status, and the records as cards. The data comes from the plan store, while the editor store
 * decides whether the record editor is open. Only the shelf picker's visibility is local state.
 * Changes of year, reloads and syncs are handed to the plan store, and its loading and error
 * fields determine what can be pressed and what fills the list.
 */
import { CalendarRange, ChevronLeft, ChevronRight, Library, Plus, RefreshCw } from "lucide-react";
import { useState } from "react";
import { Button, EmptyState, IconButton, LoadingState, Notice, StandInNotice } from "@/core/ui";
import { Choices, QuietLine } from "../pieces";
import { FIRST_YEAR, LAST_YEAR } from "../rules/address";
import { YEAR_RECORD_STATUS_LABELS } from "../rules/year";
import { YearRecordEditor } from "./editor/YearRecordEditor";
import { ShelfPickerDialog } from "./ShelfPickerDialog";
import { useEditor, useEditorStore, usePlan, usePlanStore } from "./state/context";
import { useOpenings } from "./state/useOpenings";
import { YearRecordCard } from "./YearRecordCard";

export function ReadingYearPlan() {
  const { setState } = usePlanStore();
  const filter = usePlan((state) => state.filter);
  const records = usePlan((state) => state.records);
  // The plan itself is real: the line is due only once something in it may come from the stand-in.
  const connection = usePlan((state) => (state.connection?.connected ? state.connection : undefined));
  // The editor is mounted while this is not null. It also serves as the editor's key, so a
  // different target mounts a new editor instead of reusing the local state of the last one.
  const target = useEditor((state) => state.target);
  // Closing unmounts the dialog, so its search text is empty the next time it opens.
  const [isPicking, setPicking] = useState(false);
  useOpenings();

  // Counts come from all records of the year, not from the filtered ones, so they stay the same
  // whichever filter is chosen. Five records with two being read and one planned give 5, 2, 1 and
  // 2.
  const filters = (["reading", "planned", "finished"] as const).map((value) => ({
    value,
    text: YEAR_RECORD_STATUS_LABELS[value],
    count: records.filter(({ status }) => status === value).length,
  }));

  return (
    <>
      <PlanHeader onPick={() => setPicking(true)} />
      <StandInNotice label="微信读书" status={connection} />
      <Choices
        look="line"
        label="年度阅读状态"
        options={[{ value: "all", text: "全部", count: records.length } as const, ...filters]}
        value={filter}
        onChange={(filter) => setState({ filter })}
      />
      <Records />
      {isPicking && <ShelfPickerDialog onClose={() => setPicking(false)} />}
      {target !== null && <YearRecordEditor key={target} />}
    </>
  );
}

function PlanHeader({ onPick }: { onPick(): void }) {
  const { showYear, syncWeReadShelf } = usePlanStore();
  const { startNewRecord } = useEditorStore();
  const { year, records, connection, isLoading, loadError, isSyncing, isUpdating } = usePlan(
    (state) => state,
  );
  // Records written by hand have no book_id and are not counted; with none linked, the header
  // shows the invitation to choose from the shelf instead.
  const linked = records.filter(({ book_id }) => book_id).length;
  // Both ways of adding a record wait for a plan that has loaded without an error. The sync button
  // waits only for the loading, so it can still be pressed after a failed load.
  const isUnready = isLoading || loadError !== "";

  return (
    <header className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
      <div>
        <div className="flex items-center">
          <h1 className="mr-2 font-semibold text-xl">年度阅读</h1>
          <IconButton
            label="上一年"
            disabled={year <= FIRST_YEAR || isUpdating}
            onClick={() => showYear(year - 1)}
          >
            <ChevronLeft size={16} />
          </IconButton>
          <span aria-live="polite" className="px-1 font-medium text-lg tabular-nums">
            {year}
          </span>
          <IconButton
            label="下一年"
            disabled={year >= LAST_YEAR || isUpdating}
            onClick={() => showYear(year + 1)}
          >
            <ChevronRight size={16} />
          </IconButton>
        </div>
        <p className="text-muted text-sm">
          {linked > 0 ? `${linked} 本已关联微信读书，进度随书架同步` : "从微信书架选书，记录这一年的阅读"}
        </p>
      </div>
      <div className="flex flex-wrap gap-2 max-md:gap-1.5 max-md:*:px-2.5">
        {connection?.connected && (
          <Button
            icon={<RefreshCw size={14} />}
            busy={isSyncing}
            disabled={isLoading}
            onClick={syncWeReadShelf}
          >
            {isSyncing ? "同步中…" : "同步微信读书"}
          </Button>
        )}
        <Button icon={<Library size={14} />} disabled={isUnready} onClick={onPick}>
          从书架选择
        </Button>
        <Button kind="primary" icon={<Plus size={14} />} disabled={isUnready} onClick={startNewRecord}>
          手动记录
        </Button>
      </div>
    </header>
  );
}

/**
 * The order of the checks decides what is seen: loading, then the error, then an empty year, then
 * an empty filter, and only then the cards.
 */
function Records() {
  const { reload } = usePlanStore();
  const { startNewRecord } = useEditorStore();
  const { year, filter, records, isLoading, loadError } = usePlan((state) => state);
  const shown = records.filter(({ status }) => filter === "all" || status === filter);

  // Comes before the error, so a reload shows that it is at work even if loadError still holds its
  // text.
  if (isLoading) return <LoadingState />;
  if (loadError) {
    const again = (
      <Button size="sm" onClick={reload}>
        重新加载
      </Button>
    );
    return (
      <Notice tone="danger" action={again}>
        年度计划加载失败：{loadError}
      </Notice>
    );
  }
  // Tests all records, not the filtered ones. Three finished books under the planned filter give
  // records.length 3 and shown.length 0, so they reach the quiet line further down and not this
  // invitation to record a first book.
  if (records.length === 0) {
    return (
      <EmptyState
        icon={<CalendarRange size={28} strokeWidth={1.5} />}
        title={`${year} 还没有阅读记录`}
        action={
          <Button kind="primary" onClick={startNewRecord}>
            记录第一本
          </Button>
        }
      >
        从书架选一本想读的书，或记下已经读完的书。
      </EmptyState>
    );
  }
  if (shown.length === 0) return <QuietLine>这个状态下还没有书籍。</QuietLine>;
  return (
    <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,19rem),1fr))] gap-3">
      {shown.map((record) => (
        <YearRecordCard key={record.id} record={record} />
      ))}
    </div>
  );
}
