/*
 * Builds the palette's commands from the store's present state and keeps those whose label
 * contains the query. The labels and key hints are a snapshot, so a caller has to ask again after
 * a change. Nothing happens until run is called, and each run acts on the store.
 */
import type { TodoGroupBy, TodoSortBy } from "../rules/todo-view-options";
import type { TasksStore } from "../state/store";
import { formatKeyCombo } from "./shortcuts";

export interface PaletteCommand {
  /**
   * Searched by the query and used as React key in the list, so no two commands may share one.
   */
  label: string;
  /** The kind of command, or its own key. */
  hint: string;
  run(): void;
}

const GROUPINGS: { label: string; groupBy: TodoGroupBy }[] = [
  { label: "恢复默认分组", groupBy: "default" },
  { label: "按时间分组", groupBy: "time" },
  { label: "按清单分组", groupBy: "list" },
  { label: "按标签分组", groupBy: "tag" },
  { label: "按四象限分组", groupBy: "priority" },
  { label: "恢复不分组", groupBy: "none" },
];

const SORTINGS: { label: string; sortBy: TodoSortBy }[] = [
  { label: "切换手动排序", sortBy: "order" },
  { label: "按日期排序", sortBy: "due" },
  { label: "按四象限排序", sortBy: "priority" },
];

/** The commands whose name contains the query. */
export function paletteCommands(store: TasksStore, query: string): PaletteCommand[] {
  const { shortcuts, completedExpanded } = store.getState();
  // Their order here is their order in the palette. openQuickAdd is passed on without its store,
  // so it must not depend on `this`.
  const commands: PaletteCommand[] = [
    { label: "添加新任务", hint: formatKeyCombo(shortcuts.newTask), run: store.openQuickAdd },
    { label: "打开今天", hint: "视图", run: () => store.selectSmartView("today") },
    { label: "打开明天", hint: "视图", run: () => store.selectSmartView("tomorrow") },
    { label: "打开全部任务", hint: "视图", run: () => store.selectSmartView("all") },
    ...GROUPINGS.map(({ label, groupBy }) => ({
      label,
      hint: "分组",
      run: () => store.setState({ groupBy }),
    })),
    ...SORTINGS.map(({ label, sortBy }) => ({ label, hint: "排序", run: () => store.setState({ sortBy }) })),
    {
      label: completedExpanded ? "收起已完成任务" : "展开已完成任务",
      hint: "显示",
      // Uses the value that the label was made from, so the command does what its name says.
      run: () => store.setState({ completedExpanded: !completedExpanded }),
    },
  ];
  // Hints are not searched: "排序" finds the three sortings by their labels, while "视图" finds
  // nothing.
  const wanted = query.trim().toLowerCase();
  return commands.filter(({ label }) => label.toLowerCase().includes(wanted));
}
