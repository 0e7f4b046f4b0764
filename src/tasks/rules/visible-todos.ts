import { compareNames } from "common/collation";
import type { Todo } from "common/tasks";
import { dueDayOf } from "./dates";
import { quadrantStyle } from "./quadrants";
import { isInSmartView, type SmartViewContext, type TodoSmartView } from "./smart-views";
import { todoHasTag } from "./tags";
import type { SortDirection, TodoSort, TodoSortBy } from "./todo-view-options";

/** What the page shows: an open list goes before the smart view; a tag narrows either. */
export interface TodoScope {
  smartView: TodoSmartView;
  listId: number | null;
  tag: string;
}

const isInScope = (todo: Todo, { smartView, listId, tag }: TodoScope, context: SmartViewContext) =>
  !todo.parent_id &&
  (!todo.abandoned || smartView === "abandoned") &&
  (listId === null ? isInSmartView(smartView, todo, context) : todo.list_id === listId) &&
  (!tag || todoHasTag(todo, tag));

let titleRanks = new Map<string, number>();

/** Collation is the dear part of sorting by title, so its result is kept until an unknown title comes. */
function rankTitles(todos: Todo[]) {
  if (todos.every((todo) => titleRanks.has(todo.title))) return;
  const titles = [...new Set(todos.map((todo) => todo.title))].sort(compareNames);
  titleRanks = new Map();
  let rank = 0;
  titles.forEach((title, index) => {
    if (index > 0 && compareNames(titles[index - 1] ?? "", title) !== 0) rank++;
    titleRanks.set(title, rank);
  });
}

/** The ascending order of each key as a number, so that comparing two tasks parses and collates nothing. */
const KEYS: Record<TodoSortBy, (todo: Todo) => number> = {
  order: () => 0,
  priority: (todo) => quadrantStyle(todo.importance, todo.urgency).rank,
  due: (todo) => Number(dueDayOf(todo)?.replaceAll("-", "") ?? Number.NaN),
  title: (todo) => titleRanks.get(todo.title) ?? 0,
  created: (todo) => -Date.parse(todo.created_at),
  modified: (todo) => -Date.parse(todo.updated_at),
};

/** What cannot be read, such as a missing due date, comes last in both directions. */
function sortKeys(todos: Todo[], sortBy: TodoSortBy, direction: SortDirection): number[] {
  const sign = direction === "desc" ? -1 : 1;
  if (sortBy === "title") rankTitles(todos);
  return todos.map((todo) => {
    const key = KEYS[sortBy](todo);
    return Number.isNaN(key) ? Number.POSITIVE_INFINITY : sign * key;
  });
}

// Not a subtraction: two tasks without a date are both infinitely late.
const compareNumbers = (a: number, b: number) => (a < b ? -1 : a > b ? 1 : 0);

export function sortTodos(todos: Todo[], sort: TodoSort): Todo[] {
  const { sortBy, secondarySortBy } = sort;
  const first = sortKeys(todos, sortBy, sort.sortDirection);
  const second =
    sortBy === "order" || secondarySortBy === "none" || secondarySortBy === sortBy
      ? null
      : sortKeys(todos, secondarySortBy, sort.secondarySortDirection);
  return todos
    .map((todo, index) => ({ todo, first: first[index] ?? 0, second: second?.[index] ?? 0 }))
    .sort(
      (a, b) =>
        Number(b.todo.pinned) - Number(a.todo.pinned) ||
        compareNumbers(a.first, b.first) ||
        compareNumbers(a.second, b.second) ||
        a.todo.sort_order - b.todo.sort_order ||
        a.todo.id - b.todo.id,
    )
    .map(({ todo }) => todo);
}

function newestCompletedFirst(todos: Todo[]) {
  return todos
    .map((todo) => ({ todo, at: Date.parse(todo.completed_at || todo.updated_at) || 0 }))
    .sort((a, b) => b.at - a.at || b.todo.id - a.todo.id)
    .map(({ todo }) => todo);
}

/**
 * The top-level tasks of a scope as the list shows them. Tasks in `completingIds` were ticked off a moment ago: they
 * keep their place among the active ones, also in views that show no completed tasks.
 */
export function deriveVisibleTodos(
  todos: Todo[],
  scope: TodoScope,
  sort: TodoSort,
  context: SmartViewContext,
  completingIds: ReadonlySet<number>,
): { active: Todo[]; completed: Todo[] } {
  const active: Todo[] = [];
  const completed: Todo[] = [];
  for (const todo of todos) {
    const isCompleting = completingIds.has(todo.id);
    if (isInScope(isCompleting ? { ...todo, completed: false } : todo, scope, context))
      (todo.completed && !isCompleting ? completed : active).push(todo);
  }
  return { active: sortTodos(active, sort), completed: newestCompletedFirst(completed) };
}
