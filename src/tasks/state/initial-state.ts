import { toLocalDateText } from "common/days";
import { readShortcuts } from "../palette/shortcuts";
import { keptText } from "../quick-add/kept-text";
import { TODO_PAGE_SIZE } from "../rules/options";
import type { PageServices } from "./page";
import type {
  DerivedState,
  DragState,
  OfflineState,
  Overlays,
  Selection,
  ServerData,
  SidebarItems,
  TasksState,
} from "./state";
import { TodosById } from "./todo-index";
import { readSmartViews, readViewOptions } from "./view-options";

const NONE: ReadonlySet<never> = new Set();

const NOTHING_LOADED: Omit<ServerData, "userId"> = {
  todos: [],
  lists: [],
  folders: [],
  sections: [],
  todoTags: undefined,
  trashTodos: [],
  trashState: "loading",
  calendarEvents: [],
  eventsLoading: true,
  eventsError: "",
  loadState: "loading",
};

const NOTHING_DERIVED: Omit<DerivedState, "todosById"> = {
  subtasks: new Map(),
  openCounts: new Map(),
  viewCounts: new Map(),
  active: [],
  completed: [],
  groups: [],
  groupedTotal: 0,
};

const NOTHING_WAITS: OfflineState = {
  offlineOps: [],
  offlineErrors: new Map(),
  blockedOpKeys: NONE,
  conflictingTodos: new Map(),
  pendingPanelOpen: false,
};

const NOTHING_SELECTED: Selection = {
  selectedTodoId: null,
  selectedEvent: null,
  renamingTodoId: null,
  batchSelection: NONE,
  isSelecting: false,
};

const ALL_CLOSED: Omit<Overlays, "shortcuts"> = {
  viewOptionsOpen: false,
  sectionFormOpen: false,
  taskMenu: null,
  sidebarMenu: null,
  paletteOpen: false,
  recordingShortcut: null,
  trashOpen: false,
  reminderCards: [],
};

const NO_FORMS: Omit<SidebarItems, "smartViewVisibility" | "smartViewOrder" | "folderDefaultStates"> = {
  newNames: {},
  listForm: null,
  folderFormOpen: false,
  tagForm: null,
  listRename: null,
  folderRename: null,
  tagRename: null,
  collapsedFolders: NONE,
  collapsedTags: NONE,
};

const NO_DRAG: DragState = {
  draggedTodoId: null,
  draggedSmartView: null,
  dropTarget: "",
  dropOverTodoId: null,
  dropPosition: null,
};

export function initialState({ userId, preferences }: PageServices, view: string | null): TasksState {
  const today = toLocalDateText(new Date());
  return {
    userId,
    ...NOTHING_LOADED,
    ...NOTHING_DERIVED,
    todosById: new TodosById(),
    ...NOTHING_WAITS,
    ...NOTHING_SELECTED,
    ...ALL_CLOSED,
    ...NO_FORMS,
    ...NO_DRAG,

    ...readViewOptions(preferences.getPref, view),
    ...readSmartViews(preferences.getPref),
    shortcuts: readShortcuts(preferences.getPref("todoKeyboardShortcuts", "{}")),

    selectedListId: null,
    selectedTag: "",
    activeCalendarSource: null,

    collapsedGroups: NONE,
    timelineStart: today,
    todoLimit: TODO_PAGE_SIZE,
    completedLimit: TODO_PAGE_SIZE,
    completedExpanded: false,
    completingIds: NONE,
    today,

    quickAddSheetOpen: false,
    quickAddExpanded: false,
    quickAddText: keptText(userId).read(),
    quickAddDate: "",
    quickAddDateSet: false,
    quickAddListId: null,
    quickAddTags: [],
  };
}
