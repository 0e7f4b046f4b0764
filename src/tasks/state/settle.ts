import { parseDay } from "../rules/dates";
import { groupActiveTodos, pageTodoGroups } from "../rules/group-todos";
import { isInboxList } from "../rules/lists";
import { TODO_PAGE_SIZE } from "../rules/options";
import { smartViewContext } from "../rules/smart-views";
import { deriveVisibleTodos } from "../rules/visible-todos";
import { allKeepPlace, changedTodos, replaceTodos } from "./changed-todos";
import type { DerivedState, ShownGroup, TasksChange, TasksState } from "./state";
import { indexTodos } from "./todo-index";

const NONE: ReadonlySet<never> = new Set();

const SCOPE = ["activeCalendarSource", "selectedListId", "selectedTag", "smartView"] as const;
const ORDER = ["sortBy", "sortDirection", "secondarySortBy", "secondarySortDirection"] as const;

/** The state after a change, with all that follows from it, so that no piece ever sees half of it. */
export function settle(before: TasksState, change: TasksChange): TasksState {
  const state: TasksState = { ...before, ...change };
  const differs = (...keys: (keyof TasksState)[]) => keys.some((key) => state[key] !== before[key]);

  // The inbox is reached through its view alone.
  if (state.lists.some((list) => list.id === state.selectedListId && isInboxList(list))) {
    state.selectedListId = null;
    state.smartView = "inbox";
  }
  if (state.smartViewVisibility[state.smartView] === "hide") state.smartView = "all";
  if (state.sortBy === "order" || state.secondarySortBy === state.sortBy) state.secondarySortBy = "none";
  if (differs("groupBy")) state.collapsedGroups = NONE;
  if (differs("groupBy", ...SCOPE, ...ORDER)) {
    state.todoLimit = TODO_PAGE_SIZE;
    state.completedLimit = TODO_PAGE_SIZE;
  }
  if (differs("folders")) {
    const known = new Set(before.folders.map(({ id }) => id));
    const closed = state.folders.filter(
      ({ id }) => !known.has(id) && state.folderDefaultStates[id] === "closed",
    );
    if (closed.length > 0)
      state.collapsedFolders = new Set([...state.collapsedFolders, ...closed.map(({ id }) => id)]);
  }

  const changed = changedTodos(before.todos, state.todos);
  if (differs("todos")) Object.assign(state, indexTodos(state.todos, changed, before));
  if (differs("todos") && [...state.batchSelection].some((id) => !state.todosById.has(id)))
    state.batchSelection = new Set([...state.batchSelection].filter((id) => state.todosById.has(id)));
  if (differs("batchSelection") && state.batchSelection.size === 0) state.isSelecting = false;

  const rowsMove =
    differs("lists", "today", ...SCOPE, ...ORDER) || !changed || !allKeepPlace(changed, state, before);
  if (rowsMove) Object.assign(state, visibleRows(state, before));
  else {
    state.active = replaceTodos(before.active, changed);
    state.completed = replaceTodos(before.completed, changed);
  }
  if (rowsMove || differs("groupBy", "sections", "collapsedGroups", "todoLimit"))
    Object.assign(state, shownGroups(state, before.groups));
  return state;
}

/** The known array when nothing in it changed, so that nothing is drawn again. */
const sameItems = <Item>(known: Item[], items: Item[]) =>
  known.length === items.length && known.every((item, index) => item === items[index]) ? known : items;

function visibleRows(state: TasksState, before: TasksState): Pick<DerivedState, "active" | "completed"> {
  const { smartView, selectedListId, selectedTag } = state;
  const { active, completed } = deriveVisibleTodos(
    state.todos,
    { smartView, listId: selectedListId, tag: selectedTag },
    state,
    smartViewContext(state.lists, state.userId, parseDay(state.today) ?? undefined),
    state.completingIds,
  );
  return { active: sameItems(before.active, active), completed: sameItems(before.completed, completed) };
}

function shownGroups(state: TasksState, before: ShownGroup[]): Pick<DerivedState, "groups" | "groupedTotal"> {
  const { active, groupBy, lists, sections, selectedListId: listId } = state;
  const now = parseDay(state.today) ?? undefined;
  const { groups, total } = pageTodoGroups(
    groupActiveTodos(active, groupBy, { lists, sections, listId, now }),
    state.collapsedGroups,
    state.todoLimit,
  );
  const known = new Map(before.map((group) => [group.key, group]));
  const shown = groups.map(({ todos, ...group }): ShownGroup => {
    const old = known.get(group.key);
    const ids = todos.map(({ id }) => id);
    const todoIds = old ? sameItems(old.todoIds, ids) : ids;
    return old?.todoIds === todoIds && old.label === group.label ? old : { ...group, todoIds };
  });
  return { groups: sameItems(before, shown), groupedTotal: total };
}
