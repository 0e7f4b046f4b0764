import { toggledSet } from "common/collections";
import type { CalendarEvent, Todo } from "common/tasks";
import { api, clearRequestCache } from "@/core/api";
import { isListGone } from "../rules/lists";
import { TODO_PAGE_SIZE } from "../rules/options";
import { isSmartView, type TodoSmartView } from "../rules/smart-views";
import type { OfflineQueue } from "./offline-queue";
import { causeOf, type Page } from "./page";
import { flatTodos } from "./records";
import { readViewOptions } from "./view-options";

interface SelectionActions {
  /** These four leave whatever else was shown. */
  selectSmartView(view: TodoSmartView): void;
  selectList(listId: number): void;
  /** An empty text, or the tag that is selected, selects no tag. */
  selectTag(tag: string): void;
  selectCalendarSource(source: string): void;

  /** A click on a row or card: opens the task, or with a modifier key changes the batch selection. */
  selectTodoRow(
    event: { ctrlKey: boolean; metaKey: boolean; shiftKey: boolean; preventDefault(): void },
    todo: Todo,
  ): void;
  /** Opens the detail panel on a task, without moving the focus. */
  openTodo(todoId: number): void;
  openEvent(event: CalendarEvent): void;
  /** As `openTodo`, and moves the focus to the task's row, loading more rows where needed. */
  focusTodo(todoId: number): void;
  /** Opens the field for another title in the task's row, unless the user may only look at it. */
  startRenaming(todo: Todo): void;
  openTaskMenu(event: { clientX: number; clientY: number; preventDefault(): void }, todo: Todo): void;
  /** Opens the sheet on a phone and puts the cursor into the element with `data-quick-add`. */
  openQuickAdd(): void;
}

const MENU = { width: 220, height: 430, margin: 12 };
const PHONE = "(max-width: 767.98px)";

const isPhone = () => window.matchMedia(PHONE).matches;

/** Whether the detail panel stands beside the list. On narrower windows it covers the list. */
export const hasPanelBeside = () => window.matchMedia("(min-width: 1024px)").matches;

/** Rows and cards as they stand on the page, whatever groups or columns hold them. */
export const shownRows = () => [...document.querySelectorAll<HTMLElement>("[data-task-id]")];

/** The query keys of the page that choose what it shows. */
const SCOPE_KEYS = ["calendar", "tag", "list", "view", "todo"];

export function createSelection(page: Page, queue: OfflineQueue) {
  const { getState, setState } = page;
  let anchorId: number | null = null;
  let query = new URLSearchParams();
  /** Where the phone's create button was pressed: it leads to an address that names no place. */
  let createdFrom = query;

  /** The page moves on by itself; its address would bring the calendar or the linked task back. */
  function leaveLinkedPlace() {
    if (!query.has("calendar") && (isPhone() || !query.has("todo"))) return;
    const rest = new URLSearchParams([...query].filter(([key]) => !SCOPE_KEYS.includes(key)));
    page.navigate(rest.toString(), { replace: true });
  }

  /** A subscribed calendar and a list that is gone have neither tasks nor quick add. */
  function leavePlaceWithoutTasks() {
    const state = getState();
    if (state.activeCalendarSource !== null || isListGone(state)) actions.selectSmartView(state.smartView);
  }

  function show(scope: { smartView: TodoSmartView; selectedListId?: number; selectedTag?: string }) {
    setState({ selectedListId: null, selectedTag: "", activeCalendarSource: null, ...scope });
  }

  function showCalendar(source: string) {
    setState({
      activeCalendarSource: source,
      selectedListId: null,
      selectedTag: "",
      selectedTodoId: null,
      selectedEvent: null,
      batchSelection: new Set(),
    });
  }

  const actions: SelectionActions = {
    selectSmartView(smartView) {
      show({ smartView });
      leaveLinkedPlace();
    },
    selectList(selectedListId) {
      show({ smartView: "all", selectedListId });
      leaveLinkedPlace();
    },
    selectTag(tag) {
      show({ smartView: "all", selectedTag: tag === getState().selectedTag ? "" : tag });
      leaveLinkedPlace();
    },
    selectCalendarSource(source) {
      showCalendar(source);
      page.navigate(new URLSearchParams({ calendar: source }).toString());
    },

    selectTodoRow(event, { id }) {
      const { batchSelection, isSelecting, active } = getState();
      if (event.ctrlKey || event.metaKey || isSelecting) {
        event.preventDefault();
        anchorId = id;
        setState({ batchSelection: toggledSet(batchSelection, id) });
      } else if (event.shiftKey && anchorId !== null) {
        event.preventDefault();
        // As they stand on the page: groups and columns have an order of their own.
        const isActive = new Set(active.map((todo) => todo.id));
        const shown = new Set(shownRows().map(({ dataset }) => Number(dataset.taskId)));
        const rows = [...shown].filter((row) => isActive.has(row));
        const ends = [anchorId, id].map((end) => rows.indexOf(end));
        if (ends.includes(-1)) return;
        setState({ batchSelection: new Set(rows.slice(Math.min(...ends), Math.max(...ends) + 1)) });
      } else {
        anchorId = id;
        setState({ batchSelection: new Set() });
        actions.openTodo(id);
      }
    },
    openTodo(todoId) {
      leavePlaceWithoutTasks();
      setState({ selectedEvent: null, selectedTodoId: queue.currentId(todoId) });
    },
    openEvent(event) {
      setState({ selectedEvent: event, selectedTodoId: null });
    },
    focusTodo(todoId) {
      const id = queue.currentId(todoId);
      const { active, todoLimit } = getState();
      const pages = Math.ceil((active.findIndex((todo) => todo.id === id) + 1) / TODO_PAGE_SIZE);
      setState({ todoLimit: Math.max(todoLimit, pages * TODO_PAGE_SIZE) });
      actions.openTodo(id);
      requestAnimationFrame(() => document.querySelector<HTMLElement>(`[data-task-id="${id}"]`)?.focus());
    },
    startRenaming({ id, access_role }) {
      if (access_role !== "viewer") setState({ renamingTodoId: id, selectedTodoId: null });
    },
    openTaskMenu(event, { id }) {
      event.preventDefault();
      const place = (pointer: number, room: number, size: number) =>
        Math.max(MENU.margin, Math.min(pointer, room - size - MENU.margin));
      if (hasPanelBeside()) actions.openTodo(id);
      setState({
        taskMenu: {
          x: place(event.clientX, window.innerWidth, MENU.width),
          y: place(event.clientY, window.innerHeight, MENU.height),
          todoId: id,
        },
      });
    },
    openQuickAdd() {
      if (isPhone()) setState({ quickAddSheetOpen: true });
      else leavePlaceWithoutTasks();
      requestAnimationFrame(() => {
        const field = document.querySelector<HTMLElement>("[data-quick-add]");
        field?.scrollIntoView({ block: "center" });
        field?.focus();
      });
    },
  };

  /** A task that a note or the search leads to; it may be one that the page has not loaded. */
  async function openLinkedTodo(todoId: number) {
    const asked = query;
    try {
      const [todo] = flatTodos([await api.todos.get(todoId)]);
      if (!todo || query !== asked) return;
      show({ smartView: "all" });
      if (!getState().todosById.has(todo.id)) {
        // Made elsewhere since: the list that is kept would take it away again, with the panel that shows it.
        clearRequestCache();
        setState((state) => queue.overlaid(state, [...state.todos, todo]));
      }
      actions.openTodo(todo.id);
      const address = `view=all&todo=${todo.id}`;
      if (isPhone() && query.toString() !== address) page.navigate(address, { replace: true });
    } catch (error) {
      if (query === asked) page.toast.error(causeOf(error, "关联待办不存在"));
    }
  }

  return {
    actions,
    /**
     * Shows what the page's address asks for. One that names no place changes nothing, except on phones: there the app
     * bar goes by the address alone.
     */
    followAddress(next: URLSearchParams) {
      const before = query;
      query = next;
      const todoId = Number(next.get("todo"));
      if (Number.isInteger(todoId) && todoId > 0) openLinkedTodo(todoId);
      const [calendar, tag, list, view] = ["calendar", "tag", "list", "view"].map((key) => next.get(key));
      if (calendar) return showCalendar(calendar);
      const listId = Number(list);
      if (tag) show({ smartView: "all", selectedTag: tag });
      else if (Number.isInteger(listId) && listId > 0) show({ smartView: "all", selectedListId: listId });
      else if (isSmartView(view)) show({ smartView: view });
      else if (!isPhone()) setState({ activeCalendarSource: null });
      else if (next.has("compose")) {
        createdFrom = before;
        // Its task would open again over the new one.
        createdFrom.delete("todo");
      } else if (before.has("compose") && createdFrom.size > 0)
        page.navigate(createdFrom.toString(), { replace: true });
      else show({ smartView: readViewOptions(page.preferences.getPref, null).smartView });
    },
  };
}
