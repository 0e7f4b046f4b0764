/*
 * Turns a partial change of the tasks state into a complete new state. `settle` merges the change,
 * corrects settings that cannot stand together, and then derives index, counts, rows and groups in
 * that order, because later steps read what earlier ones wrote. Comparing references with the
 * state before decides which steps run and whether they can work from the changed tasks alone.
 * Changes must therefore bring new arrays, sets and objects instead of mutating the old ones.
 * Unchanged results keep their old reference.
 */
import { parseDay } from "../rules/dates";
import { groupActiveTodos, pageTodoGroups } from "../rules/group-todos";
import { isInboxList } from "../rules/lists";
import { TODO_PAGE_SIZE } from "../rules/options";
import { countSmartViews, SMART_VIEWS, smartViewContext } from "../rules/smart-views";
import { deriveVisibleTodos } from "../rules/visible-todos";
import { allKeepPlace, type ChangedTodo, changedTodos, replaceTodos } from "./changed-todos";
import type { DerivedState, ShownGroup, TasksChange, TasksState } from "./state";
import { indexTodos } from "./todo-index";

const NONE: ReadonlySet<never> = new Set();

/**
 * A change to one of these, or of `ORDER`, returns both lists to their first page and works out
 * the rows anew.
 */
const SCOPE = ["activeCalendarSource", "selectedListId", "selectedTag", "smartView"] as const;
const ORDER = ["sortBy", "sortDirection", "secondarySortBy", "secondarySortDirection"] as const;

/** The state after a change, with all that follows from it, so that no piece ever sees half of it. */
export function settle(before: TasksState, change: TasksChange): TasksState {
  // A shallow copy: the assignments below replace keys of the copy and leave `before` as it was.
  const state: TasksState = { ...before, ...change };
  const differs = (...keys: (keyof TasksState)[]) => keys.some((key) => state[key] !== before[key]);

  // The inbox is reached through its view alone.
  if (state.lists.some((list) => list.id === state.selectedListId && isInboxList(list))) {
    state.selectedListId = null;
    state.smartView = "inbox";
  }
  // Follows the inbox rule, so that selecting the inbox list while its view is hidden ends at
  // "all" too.
  if (state.smartViewVisibility[state.smartView] === "hide") state.smartView = "all";
  // A second key equal to the first could not break a tie.
  if (state.sortBy === "order" || state.secondarySortBy === state.sortBy) state.secondarySortBy = "none";
  if (differs("groupBy")) state.collapsedGroups = NONE;
  // Compares the corrected values, so this has to come after the rules above.
  if (differs("groupBy", ...SCOPE, ...ORDER)) {
    state.todoLimit = TODO_PAGE_SIZE;
    state.completedLimit = TODO_PAGE_SIZE;
  }
  if (differs("folders")) {
    // Only folders new to the state take their default. A known one keeps the way the user left it
    // when the folders are loaded again.
    const known = new Set(before.folders.map(({ id }) => id));
    const closed = state.folders.filter(
      ({ id }) => !known.has(id) && state.folderDefaultStates[id] === "closed",
    );
    if (closed.length > 0)
      state.collapsedFolders = new Set([...state.collapsedFolders, ...closed.map(({ id }) => id)]);
  }

  // Null makes the counts and the rows below start from the whole list.
  const changed = changedTodos(before.todos, state.todos);
  if (differs("todos")) Object.assign(state, indexTodos(state.todos, changed, before));
  // Other lists or another day can change how untouched tasks count, so the difference alone would
  // not do.
  if (differs("todos", "lists", "today"))
    state.viewCounts = viewCounts(state, before, differs("lists", "today") ? null : changed);
  if (differs("todos") && [...state.batchSelection].some((id) => !state.todosById.has(id)))
    state.batchSelection = new Set([...state.batchSelection].filter((id) => state.todosById.has(id)));
  // After the clean-up above, so that losing the last selected task ends the selecting too.
  if (differs("batchSelection") && state.batchSelection.size === 0) state.isSelecting = false;

  const isOtherList = differs("lists", "today", ...SCOPE, ...ORDER);
  const rowsMove = isOtherList || !changed || !allKeepPlace(changed, state, before);
  if (rowsMove) {
    // With the same tasks, scope and order and no id added to `completingIds`, rows can only move
    // from active to completed.
    const onlyTicksEnd =
      !isOtherList &&
      !differs("todos") &&
      [...state.completingIds].every((id) => before.completingIds.has(id));
    Object.assign(state, onlyTicksEnd ? rowsWithoutTicked(state, before) : visibleRows(state, before));
  } else {
    // Places stay the same; just the changed task objects are swapped in.
    state.active = replaceTodos(before.active, changed);
    state.completed = replaceTodos(before.completed, changed);
  }
  // Groups hold ids and not tasks, so a task edited in its place needs no regrouping.
  if (rowsMove || differs("groupBy", "sections", "collapsedGroups", "todoLimit"))
    Object.assign(state, shownGroups(state, before.groups));
  return state;
}

/** The known array when nothing in it changed, so that nothing is drawn again. */
const sameItems = <Item>(known: Item[], items: Item[]) =>
  known.length === items.length && known.every((item, index) => item === items[index]) ? known : items;

const contextOf = ({ lists, userId, today }: TasksState) =>
  smartViewContext(lists, userId, parseDay(today) ?? undefined);

/** `changed` are the tasks in which the state differs from the one before, or null to count them all. */
function viewCounts(state: TasksState, before: TasksState, changed: ChangedTodo[] | null) {
  const context = contextOf(state);
  if (!changed) return countSmartViews(state.todos, context);
  // Old and new versions are counted under the same context. A view at 5 that loses 2 and gains 1
  // ends at 5 - 2 + 1 = 4.
  const gone = countSmartViews(
    changed.map(({ old }) => old),
    context,
  );
  const come = countSmartViews(
    changed.map(({ todo }) => todo),
    context,
  );
  const news = SMART_VIEWS.filter(({ key }) => gone.get(key) !== come.get(key));
  // The same map as before tells its readers that no count moved.
  if (news.length === 0) return before.viewCounts;
  const counts = new Map(before.viewCounts);
  for (const { key } of news)
    counts.set(key, (counts.get(key) ?? 0) - (gone.get(key) ?? 0) + (come.get(key) ?? 0));
  return counts;
}

type Rows = Pick<DerivedState, "active" | "completed">;

function visibleRows(state: TasksState, before: TasksState, todos = state.todos): Rows {
  const { smartView, selectedListId, selectedTag } = state;
  const { active, completed } = deriveVisibleTodos(
    todos,
    { smartView, listId: selectedListId, tag: selectedTag },
    state,
    contextOf(state),
    state.completingIds,
  );
  return { active: sameItems(before.active, active), completed: sameItems(before.completed, completed) };
}

/** The rows after nothing but the time has passed for which ticked tasks keep their place. */
function rowsWithoutTicked(state: TasksState, before: TasksState): Rows {
  // An id may also end because the tick was taken back: such a task is not completed and stays
  // among the active rows. Ids without a task drop out.
  const ended = [...before.completingIds].filter((id) => !state.completingIds.has(id));
  const ticked = ended.flatMap((id) => state.todosById.get(id) ?? []).filter(({ completed }) => completed);
  return {
    active: before.active.filter((todo) => !ticked.includes(todo)),
    completed: visibleRows(state, before, [...before.completed, ...ticked]).completed,
  };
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
    // `sameItems` returned the old array if the ids match, so comparing references is enough here.
    // The old group object is then kept too.
    return old?.todoIds === todoIds && old.label === group.label ? old : { ...group, todoIds };
  });
  return { groups: sameItems(before, shown), groupedTotal: total };
}
