import { toLocalDateText } from "common/days";
import { parseJsonList } from "common/json";
import type { Todo, TodoList } from "common/tasks";
import { addDays } from "date-fns";
import { dueDayOf, isDueTodayOrOverdue } from "./dates";
import { isInboxList } from "./lists";
import type { SmartViewVisibility } from "./smart-view-visibility";

export type TodoSmartView =
  "inbox" | "today" | "tomorrow" | "week" | "assigned" | "all" | "overdue" | "completed" | "abandoned";

/** In the order of the sidebar before the user changes it. `title` heads the page. */
export const SMART_VIEWS: { key: TodoSmartView; label: string; title: string }[] = [
  { key: "inbox", label: "收集箱", title: "收集箱" },
  { key: "today", label: "今天", title: "今天" },
  { key: "tomorrow", label: "明天", title: "明天" },
  { key: "week", label: "未来7天", title: "未来7天" },
  { key: "all", label: "全部", title: "全部任务" },
  { key: "overdue", label: "已逾期", title: "已逾期" },
  { key: "completed", label: "已完成", title: "已完成" },
  { key: "abandoned", label: "不做", title: "不做" },
  { key: "assigned", label: "分配给我", title: "分配给我" },
];

const SMART_VIEW_ORDER_DEFAULT = SMART_VIEWS.map(({ key }) => key);

export const isSmartView = (value: unknown): value is TodoSmartView =>
  SMART_VIEWS.some(({ key }) => key === value);

export function parseSmartViewOrder(text: string): TodoSmartView[] {
  const stored = parseJsonList(text).filter(isSmartView);
  return [...new Set([...stored, ...SMART_VIEW_ORDER_DEFAULT])];
}

/** What the smart views look at besides the task, worked out once for a whole list of tasks. */
export interface SmartViewContext {
  today: string;
  tomorrow: string;
  lastOfWeek: string;
  inboxIds: Set<number | null>;
  userId: number | undefined;
}

export const smartViewContext = (lists: TodoList[], userId?: number, now = new Date()): SmartViewContext => ({
  today: toLocalDateText(now),
  tomorrow: toLocalDateText(addDays(now, 1)),
  lastOfWeek: toLocalDateText(addDays(now, 6)),
  inboxIds: new Set([null, ...lists.filter(isInboxList).map((list) => list.id)]),
  userId,
});

/** Whether a view takes in a task. Abandoned tasks show only in their own view, whatever this says. */
export function isInSmartView(view: TodoSmartView, todo: Todo, context: SmartViewContext): boolean {
  const due = dueDayOf(todo);
  const overdue = due !== null && !todo.completed && due < context.today;
  switch (view) {
    case "inbox":
      return context.inboxIds.has(todo.list_id);
    case "today":
      return isDueTodayOrOverdue(todo, context.today);
    case "tomorrow":
      return due === context.tomorrow;
    case "week":
      return overdue || (due !== null && due >= context.today && due <= context.lastOfWeek);
    case "assigned":
      return context.userId !== undefined && todo.assignee_id === context.userId;
    case "all":
      return true;
    case "overdue":
      return overdue;
    case "completed":
      return todo.completed && !todo.abandoned;
    case "abandoned":
      return todo.abandoned;
  }
}

export interface SmartViewRow {
  key: TodoSmartView;
  label: string;
  count: number;
}

const DAY_VIEWS = ["today", "tomorrow", "week", "all", "overdue"] as const;

/** How many tasks each view shows, save for the completed ones. */
export function countSmartViews(
  todos: Todo[],
  context: SmartViewContext,
): ReadonlyMap<TodoSmartView, number> {
  const counts = new Map<TodoSmartView, number>();
  const add = (key: TodoSmartView, count: number) => counts.set(key, (counts.get(key) ?? 0) + count);
  // Most views ask for the day alone, and thousands of tasks share a few days: one of each is looked at.
  const days = new Map<string | null, { todo: Todo; count: number }>();
  for (const todo of todos) {
    if (todo.parent_id || (todo.completed && !todo.abandoned)) continue;
    if (todo.abandoned) {
      add("abandoned", 1);
      continue;
    }
    if (context.inboxIds.has(todo.list_id)) add("inbox", 1);
    const day = days.get(todo.due_date);
    if (day) day.count++;
    else days.set(todo.due_date, { todo, count: 1 });
  }
  for (const { todo, count } of days.values())
    for (const key of DAY_VIEWS) if (isInSmartView(key, todo, context)) add(key, count);
  return counts;
}

/** The sidebar's rows. `completed` counts what the completed part of the current list holds. */
export function smartViewRows(
  counts: ReadonlyMap<TodoSmartView, number>,
  options: { visibility: SmartViewVisibility; order: TodoSmartView[]; completed: number },
): SmartViewRow[] {
  return options.order.flatMap((key) => {
    const label = SMART_VIEWS.find((view) => view.key === key)?.label ?? "";
    const count = key === "completed" ? options.completed : (counts.get(key) ?? 0);
    const shown =
      key !== "assigned" &&
      (options.visibility[key] === "show" || (options.visibility[key] === "nonempty" && count > 0));
    return shown ? [{ key, label, count }] : [];
  });
}
