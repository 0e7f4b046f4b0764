import { CalendarRange, Columns3, List } from "lucide-react";
import { classes } from "@/core/ui";
import type { TasksState } from "../state/state";
import { useTasks, useTasksStore } from "../state/TasksProvider";

const VIEWS: { mode: TasksState["listViewMode"]; label: string; icon: typeof List }[] = [
  { mode: "list", label: "列表", icon: List },
  { mode: "kanban", label: "看板", icon: Columns3 },
  { mode: "timeline", label: "时间线", icon: CalendarRange },
];

/** How an open list is shown. */
export function ListViewSwitcher({ className }: { className?: string }) {
  const store = useTasksStore();
  const isListOpen = useTasks((state) => state.selectedListId !== null);
  const current = useTasks((state) => state.listViewMode);
  if (!isListOpen) return null;
  return (
    <fieldset aria-label="清单视图" className={classes("flex shrink-0 rounded-md bg-hover p-0.5", className)}>
      {VIEWS.map(({ mode, label, icon: Icon }) => (
        <button
          key={mode}
          type="button"
          aria-pressed={mode === current}
          aria-label={label}
          title={label}
          className={classes(
            "flex h-6 flex-1 items-center justify-center gap-1.5 whitespace-nowrap rounded-sm px-2 text-sm transition-colors max-md:h-10",
            mode === current ? "bg-page text-ink shadow-xs" : "text-muted hover:text-ink",
          )}
          onClick={() => store.setState({ listViewMode: mode })}
        >
          <Icon size={14} strokeWidth={1.75} aria-hidden="true" />
          {/* Icons alone do where a page gives it little room. */}
          <span className="@max-md:hidden">{label}</span>
        </button>
      ))}
    </fieldset>
  );
}
