export type TodoGroupBy = "default" | "time" | "list" | "priority" | "tag" | "none";
export type TodoSortBy = "order" | "due" | "priority" | "title" | "created" | "modified";
export type SecondarySortBy = "none" | Exclude<TodoSortBy, "order">;
export type SortDirection = "asc" | "desc";

/** The four sort settings of the task page. The second key decides where the first one ties. */
export interface TodoSort {
  sortBy: TodoSortBy;
  sortDirection: SortDirection;
  secondarySortBy: SecondarySortBy;
  secondarySortDirection: SortDirection;
}

export const TODO_GROUP_OPTIONS: { value: TodoGroupBy; label: string }[] = [
  { value: "default", label: "默认分组" },
  { value: "time", label: "按日期" },
  { value: "list", label: "按清单" },
  { value: "priority", label: "按优先级" },
  { value: "tag", label: "按标签" },
  { value: "none", label: "不分组" },
];

export const TODO_SORT_OPTIONS: { value: TodoSortBy; label: string }[] = [
  { value: "order", label: "自定义" },
  { value: "due", label: "按日期" },
  { value: "priority", label: "按优先级" },
  { value: "title", label: "按标题" },
  { value: "created", label: "按创建时间" },
  { value: "modified", label: "按修改时间" },
];

/** Before version 1 "none" was stored for everyone who never chose a grouping. */
export function normaliseTodoGroupBy(value: string, version: string): TodoGroupBy {
  if (value === "none" && version !== "1") return "default";
  return TODO_GROUP_OPTIONS.find((option) => option.value === value)?.value ?? "default";
}

export function normaliseTodoSortBy(value: string): TodoSortBy {
  return TODO_SORT_OPTIONS.find((option) => option.value === value)?.value ?? "order";
}

export function normaliseSecondarySortBy(value: string): SecondarySortBy {
  const sortBy = normaliseTodoSortBy(value);
  return sortBy === "order" ? "none" : sortBy;
}

const DIRECTION_LABELS: Record<TodoSortBy, [ascending: string, descending: string]> = {
  order: ["手动顺序", "手动顺序"],
  due: ["从早到晚", "从晚到早"],
  priority: ["从高到低", "从低到高"],
  title: ["A → Z", "Z → A"],
  created: ["从新到旧", "从旧到新"],
  modified: ["从新到旧", "从旧到新"],
};

export const sortDirectionLabel = (sortBy: TodoSortBy, direction: SortDirection) =>
  DIRECTION_LABELS[sortBy][direction === "asc" ? 0 : 1];
