import { compareNames } from "common/collation";
import { toLocalDateText } from "common/days";
import { INBOX_NAME, splitCodes } from "common/task-codes";
import type { Todo, TodoList, TodoSection } from "common/tasks";
import { addDays } from "date-fns";
import { dueDayOf } from "./dates";
import { isInboxList } from "./lists";
import { quadrantKeyOf, quadrantStyle } from "./quadrants";
import type { TodoGroupBy } from "./todo-view-options";

export interface TodoGroup {
  key: string;
  /** Empty for the one group of an ungrouped list, which has no heading. */
  label: string;
  todos: Todo[];
  /** Present on the groups of an open list's sections, null on the one of tasks without a section. */
  sectionId?: number | null;
}

type GroupName = [key: string, label: string];

function dateGroup(todo: Todo, today: string, tomorrow: string, inAWeek: string): GroupName {
  const due = dueDayOf(todo);
  if (!due) return ["6-undated", "无日期"];
  if (due < today) return ["1-overdue", "已逾期"];
  if (due === today) return ["2-today", "今天"];
  if (due === tomorrow) return ["3-tomorrow", "明天"];
  return due <= inAWeek ? ["4-week", "未来 7 天"] : ["5-later", "以后"];
}

function groupNames(
  groupBy: "time" | "list" | "priority" | "tag",
  lists: TodoList[],
  now: Date,
): (todo: Todo) => GroupName[] {
  switch (groupBy) {
    case "time": {
      const [today = "", tomorrow = "", inAWeek = ""] = [0, 1, 7].map((days) =>
        toLocalDateText(addDays(now, days)),
      );
      return (todo) => [dateGroup(todo, today, tomorrow, inAWeek)];
    }
    case "list": {
      const inboxIds = new Set([null, ...lists.filter(isInboxList).map((list) => list.id)]);
      const labels = new Map<number | null, string>(lists.map((list) => [list.id, list.name]));
      return ({ list_id }) =>
        inboxIds.has(list_id)
          ? [["inbox", INBOX_NAME]]
          : [[`list-${list_id}`, labels.get(list_id) ?? INBOX_NAME]];
    }
    case "priority":
      return ({ importance, urgency }) => {
        const { rank, label } = quadrantStyle(importance, urgency);
        return [[`${rank + 1}-${quadrantKeyOf(importance, urgency)}`, label]];
      };
    case "tag":
      return (todo) => {
        const tags = splitCodes(todo.tags);
        return tags.length > 0 ? tags.map((tag) => [`tag-${tag}`, `# ${tag}`]) : [["zz-untagged", "无标签"]];
      };
  }
}

export interface GroupingContext {
  lists: TodoList[];
  /** All sections; those of the open list become groups under the default grouping. */
  sections: TodoSection[];
  listId: number | null;
  now?: Date;
}

/** The titled groups of the active tasks, which keep their order within each group. */
export function groupActiveTodos(
  active: Todo[],
  groupBy: TodoGroupBy,
  { lists, sections, listId, now = new Date() }: GroupingContext,
): TodoGroup[] {
  if (groupBy === "default" || groupBy === "none") {
    const own = sections
      .filter((section) => section.list_id === listId)
      .sort((a, b) => a.sort_order - b.sort_order);
    if (own.length === 0) return [{ key: "all", label: "", todos: active }];
    const groups = new Map<number | null, TodoGroup>(
      own.map(({ id, name }) => [id, { key: `section-${id}`, label: name, todos: [], sectionId: id }]),
    );
    const loose: TodoGroup = { key: "section-none", label: "无分区", todos: [], sectionId: null };
    for (const todo of active) (groups.get(todo.section_id) ?? loose).todos.push(todo);
    return [...groups.values(), loose];
  }
  const groups = new Map<string, TodoGroup>();
  const namesOf = groupNames(groupBy, lists, now);
  for (const todo of active)
    for (const [key, label] of namesOf(todo)) {
      const group = groups.get(key);
      if (group) group.todos.push(todo);
      else groups.set(key, { key, label, todos: [todo] });
    }
  return [...groups.values()].sort((a, b) => compareNames(a.key, b.key));
}

/**
 * Cuts open groups to `limit` rows in all. Collapsed groups stay whole and use none of the limit; section groups
 * stay even when empty, as places to drop a task. `total` counts the rows of the open groups.
 */
export function pageTodoGroups(groups: TodoGroup[], collapsed: ReadonlySet<string>, limit: number) {
  let left = limit;
  let total = 0;
  const shown = groups.flatMap((group) => {
    if (collapsed.has(group.key)) return [group];
    const todos = group.todos.slice(0, left);
    left -= todos.length;
    total += group.todos.length;
    return todos.length > 0 || group.sectionId !== undefined ? [{ ...group, todos }] : [];
  });
  return { groups: shown, total };
}
