import type {
  CalendarEvent,
  Level,
  Todo,
  TodoList,
  TodoListFolder,
  TodoSection,
  TodoTag,
} from "common/tasks";
import type { TodoShortcutAction, TodoShortcuts } from "../palette/shortcuts";
import type { TodoRowDetails } from "../rules/options";
import type { SmartViewVisibility } from "../rules/smart-view-visibility";
import type { TodoSmartView } from "../rules/smart-views";
import type { TodoGroupBy, TodoSort } from "../rules/todo-view-options";
import type { TodoOfflineOp } from "./offline-ops";
import type { TodosById } from "./todo-index";

export interface ServerData {
  readonly userId: number;
  /** Every loaded task, each followed by its subtasks, with the offline queue laid over. */
  todos: Todo[];
  lists: TodoList[];
  folders: TodoListFolder[];
  /** Of all lists. */
  sections: TodoSection[];
  /** None while they are not known: the tasks load without them. */
  todoTags: TodoTag[] | undefined;
  /** As of the last time that the trash was opened. */
  trashTodos: Todo[];
  trashState: "loading" | "ready" | "failed";
  calendarEvents: CalendarEvent[];
  eventsLoading: boolean;
  /** Empty, or a text for the user. */
  eventsError: string;
  /** "offline": the last load failed and the page works on what it holds. */
  loadState: "loading" | "refreshing" | "ready" | "offline";
}

/** A titled part of the list, with the rows that it shows. */
export interface ShownGroup {
  key: string;
  /** Empty for the one group of an ungrouped list, which has no heading. */
  label: string;
  /** Present on the groups of an open list's sections, null on the one of tasks without a section. */
  sectionId?: number | null;
  todoIds: number[];
}

/** Worked out from the rest at every change. Where nothing changed the references stay. */
export interface DerivedState {
  todosById: TodosById;
  /** The direct children of the tasks that have some. */
  subtasks: ReadonlyMap<number, Todo[]>;
  /** The rows of the current view in their order, without regard to groups and paging. */
  active: Todo[];
  completed: Todo[];
  /** The active rows by group, cut to `todoLimit`. It changes when rows come, go or move, not with what they say. */
  groups: ShownGroup[];
  /** The rows of all open groups, shown or not. */
  groupedTotal: number;
  /** Open top-level tasks by list. */
  openCounts: ReadonlyMap<number | null, number>;
  /** Tasks by smart view, save for the completed ones. */
  viewCounts: ReadonlyMap<TodoSmartView, number>;
}

export interface OfflineState {
  offlineOps: TodoOfflineOp[];
  /** The text of the last failure by the key of the change. */
  offlineErrors: ReadonlyMap<string, string>;
  /** Changes that the server refused: they wait for the user's decision. */
  blockedOpKeys: ReadonlySet<string>;
  /** The server's task by the key of a change that it refused for a newer revision. */
  conflictingTodos: ReadonlyMap<string, Todo>;
  pendingPanelOpen: boolean;
}

/** What the page shows. Change it with `selectSmartView`, `selectList`, `selectTag`, `selectCalendarSource`. */
export interface Scope {
  smartView: TodoSmartView;
  selectedListId: number | null;
  selectedTag: string;
  activeCalendarSource: string | null;
}

export interface Selection {
  /** The task in the detail panel. */
  selectedTodoId: number | null;
  /** The event in the detail panel; it goes before a task. An occurrence of a series carries the series' start. */
  selectedEvent: CalendarEvent | null;
  renamingTodoId: number | null;
  batchSelection: ReadonlySet<number>;
  /** A press on a task selects it, as on phones, where there is no key to hold. Ends with the selection. */
  isSelecting: boolean;
}

export interface ViewOptions extends TodoSort {
  groupBy: TodoGroupBy;
  /** Applies while a list is open. */
  listViewMode: "list" | "kanban" | "timeline";
  rowDetails: TodoRowDetails;
  collapsedGroups: ReadonlySet<string>;
  /** "yyyy-MM-dd", the first of the timeline's days. */
  timelineStart: string;
  todoLimit: number;
  completedLimit: number;
  completedExpanded: boolean;
  /** Tasks ticked off a moment ago, which keep their place among the active rows. */
  completingIds: ReadonlySet<number>;
  /** The local day, "yyyy-MM-dd". It moves on while the page stays open. */
  today: string;
}

export interface Overlays {
  viewOptionsOpen: boolean;
  /** The new-section form in the view options. */
  sectionFormOpen: boolean;
  taskMenu: { x: number; y: number; todoId: number } | null;
  sidebarMenu: { x: number; y: number; kind: "folder" | "list"; id: number } | null;
  paletteOpen: boolean;
  shortcuts: TodoShortcuts;
  /** The action that gets the next pressed keys. */
  recordingShortcut: TodoShortcutAction | null;
  trashOpen: boolean;
  reminderCards: { id: number; title: string }[];
}

export interface QuickAdd {
  quickAddSheetOpen: boolean;
  quickAddExpanded: boolean;
  quickAddText: string;
  quickAddImportance: Level;
  quickAddUrgency: Level;
  /** "yyyy-MM-dd" or empty; counts only while `quickAddDateSet`. */
  quickAddDate: string;
  quickAddDateSet: boolean;
  quickAddListId: number | null;
  quickAddTags: string[];
}

/** What a list can be divided into, tasks be gathered in, or be made from. */
export type NewItemKind = "list" | "folder" | "tag" | "section" | "template";

export interface SidebarItems {
  /** The names that are typed into the forms for new ones, see `useNewName`. They stay until they are used or given up. */
  newNames: Readonly<Partial<Record<NewItemKind, { text: string; key: string }>>>;
  smartViewVisibility: SmartViewVisibility;
  smartViewOrder: TodoSmartView[];
  /** Whether a folder shows open when the page opens, by its id. */
  folderDefaultStates: Readonly<Record<string, "open" | "closed">>;
  /** Open while not null, for a folder or for none. */
  listForm: { folderId: number | null } | null;
  folderFormOpen: boolean;
  tagForm: { parent: string | null } | null;
  /** `value` is what the field starts with. */
  listRename: { id: number; value: string } | null;
  folderRename: { id: number; value: string } | null;
  tagRename: { id: number; name: string; value: string } | null;
  collapsedFolders: ReadonlySet<number>;
  collapsedTags: ReadonlySet<string>;
}

export interface DragState {
  draggedTodoId: number | null;
  draggedSmartView: TodoSmartView | null;
  /** Names the element under the pointer and the kind of drop; empty when there is none. */
  dropTarget: string;
  dropOverTodoId: number | null;
  dropPosition: "before" | "after" | null;
}

/** All that more than one piece of the task page needs to know. */
export interface TasksState
  extends ServerData,
    DerivedState,
    OfflineState,
    Scope,
    Selection,
    ViewOptions,
    Overlays,
    QuickAdd,
    SidebarItems,
    DragState {}

/** What may be set; the derived state follows by itself. */
export type TasksChange = Partial<Omit<TasksState, keyof DerivedState>>;
