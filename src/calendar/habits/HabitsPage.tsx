import type { Habit } from "common/habits";
import { Plus, Sprout } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useSearchParams } from "react-router";
import { useModuleStart } from "@/core/navigation";
import { useFormOfDeleted } from "@/core/saving/useFormOfDeleted";
import { Button, EmptyState, PageHeaderAction, PageHeading, SearchInput, useToast } from "@/core/ui";
import { Choices } from "../Choices";
import { HabitDetail } from "./HabitDetail";
import { HabitEditor } from "./HabitEditor";
import { HabitOverview } from "./HabitOverview";
import { HabitTracker } from "./HabitTracker";
import { formatDay } from "./rules";
import { readHabit, useHabits } from "./useHabits";

const PRESETS = [
  { name: "阅读", icon: "📚" },
  { name: "运动", icon: "🏃" },
  { name: "喝水", icon: "💧" },
];

function FirstHabit({ onEdit }: { onEdit(preset: Partial<Habit>): void }) {
  const action = (
    <div className="flex flex-col items-center gap-3">
      <Button kind="primary" onClick={() => onEdit({})}>
        创建第一个习惯
      </Button>
      <div className="flex gap-2">
        {PRESETS.map((preset) => (
          <Button key={preset.name} size="sm" onClick={() => onEdit(preset)}>
            {preset.icon} {preset.name}
          </Button>
        ))}
      </div>
    </div>
  );
  return (
    <EmptyState icon={<Sprout size={28} strokeWidth={1.5} />} title="从一个小习惯开始" action={action}>
      设定一个容易完成的目标，在这里记录每一天。
    </EmptyState>
  );
}

/** Opens the habit that the address names, once. */
function useLinkedHabit(habits: Habit[] | undefined, open: (habit: Habit) => void) {
  const toast = useToast();
  const id = Number(useSearchParams()[0].get("habit"));
  const handled = useRef(0);
  useEffect(() => {
    if (!habits || !Number.isInteger(id) || id < 1 || id === handled.current) return;
    handled.current = id;
    const habit = habits.find((each) => each.id === id);
    if (habit) open(habit);
    else toast.error("引用的习惯已不可用");
  });
}

export default function HabitsPage() {
  const page = useHabits();
  const { habits = [], today } = page;
  const [tab, setTab] = useState<"all" | "archived">("all");
  const [search, setSearch] = useState("");
  const [detailId, setDetailId] = useState<number>();
  const [editing, setEditing] = useState<Partial<Habit>>();
  const lists = {
    all: habits.filter((habit) => !habit.archived),
    archived: habits.filter((habit) => habit.archived),
  };
  const shown = lists[tab].filter(({ name }) =>
    name.toLocaleLowerCase().includes(search.trim().toLocaleLowerCase()),
  );
  const countOf = (list: Habit[]) => (page.habits ? ` ${list.length}` : "");
  const detail = habits.find(({ id }) => id === detailId);

  useLinkedHabit(page.habits, ({ id, archived }) => {
    setTab(archived ? "archived" : "all");
    setSearch("");
    setDetailId(id);
  });

  useFormOfDeleted<Habit>("habit", readHabit, editing !== undefined, setEditing);

  useModuleStart(() => {
    setTab("all");
    setSearch("");
  });

  const empty = search ? (
    <EmptyState title="没有找到这个习惯">试试其他关键词，或清空搜索。</EmptyState>
  ) : tab === "archived" ? (
    <EmptyState title="没有暂停的习惯">暂停的习惯会保留记录，随时可以恢复。</EmptyState>
  ) : (
    <FirstHabit onEdit={setEditing} />
  );

  return (
    <div
      data-printed={editing || detail ? undefined : ""}
      className="mx-auto flex max-w-5xl flex-col gap-4 p-4 max-md:pb-24 md:gap-5 md:p-6"
    >
      <header className="flex items-end justify-between">
        <PageHeading kicker={formatDay(today, "M 月 d 日 EEEE")} title="习惯" isInPhoneBar>
          每天一点，慢慢成为想成为的自己。
        </PageHeading>
        <PageHeaderAction>
          <Button
            kind="primary"
            icon={<Plus size={16} />}
            className="print:hidden"
            onClick={() => setEditing({})}
          >
            新建习惯
          </Button>
        </PageHeaderAction>
      </header>
      <HabitOverview habits={page.habits && lists.all} today={today} />
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2 print:hidden">
        <h2 className="font-semibold text-lg">我的习惯</h2>
        <Choices
          hideLabel
          label="习惯筛选"
          value={tab}
          onChange={setTab}
          options={[
            { value: "all", label: `进行中${countOf(lists.all)}` },
            { value: "archived", label: `已暂停${countOf(lists.archived)}` },
          ]}
        />
        <SearchInput
          label="搜索习惯"
          className="ml-auto w-full md:w-56"
          value={search}
          onChange={setSearch}
        />
      </div>
      <HabitTracker
        page={page}
        shown={shown}
        empty={empty}
        onOpen={({ id }) => setDetailId(id)}
        onAdd={() => setEditing({})}
      />
      <footer className="flex flex-wrap items-center gap-1.5 text-faint text-xs print:hidden">
        <span className="size-2.5 rounded-xs bg-accent" />
        已记录
        <span className="ml-2 size-2.5 rounded-xs bg-pressed" />
        未记录
        <span className="ml-4 max-md:hidden">点击日期格打卡，点击习惯名称查看详情</span>
        <span aria-live="polite" className="ml-auto">
          {page.status}
        </span>
      </footer>
      {editing && <HabitEditor habit={editing} page={page} onClose={() => setEditing(undefined)} />}
      {detail && !editing && (
        <HabitDetail
          key={detail.id}
          habit={detail}
          page={page}
          onEdit={() => setEditing(detail)}
          onClose={() => setDetailId(undefined)}
        />
      )}
    </div>
  );
}
