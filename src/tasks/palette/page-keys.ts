import type { PreferencesContext } from "@/core/preferences";
import { isComposing, type ToastContext } from "@/core/ui";
import type { TasksStore } from "../state/store";
import {
  isModifierKey,
  keyComboFromEvent,
  TODO_SHORTCUT_ACTIONS,
  TODO_SHORTCUT_LABELS,
  type TodoShortcutAction,
  typesText,
} from "./shortcuts";
import { keepPlace } from "./task-keys";

export interface PageKeyServices {
  store: TasksStore;
  setPref: PreferencesContext["setPref"];
  toast: Pick<ToastContext, "success" | "error">;
}

const TEXT_FIELDS = "input, textarea, select, [contenteditable]:not([contenteditable='false'])";

const isInside = ({ target }: Event, selector: string) =>
  target instanceof Element && target.closest(selector) !== null;

/** Gives an action the pressed keys, unless another one has them. Escape leaves everything as it is. */
function record(
  { store, setPref, toast }: PageKeyServices,
  event: KeyboardEvent,
  action: TodoShortcutAction,
) {
  event.preventDefault();
  event.stopImmediatePropagation();
  if (event.key === "Escape") return store.setState({ recordingShortcut: null });
  if (isModifierKey(event.key)) return;
  const { shortcuts } = store.getState();
  const combo = keyComboFromEvent(event);
  const holder = TODO_SHORTCUT_ACTIONS.find((other) => other !== action && shortcuts[other] === combo);
  if (holder) return toast.error(`快捷键已用于“${TODO_SHORTCUT_LABELS[holder]}”`);
  const changed = { ...shortcuts, [action]: combo };
  store.setState({ shortcuts: changed, recordingShortcut: null });
  setPref("todoKeyboardShortcuts", JSON.stringify(changed));
  toast.success("快捷键已更新");
}

/** What must be done with a key before anything else on the page sees it. */
export function handleEarlyKey(services: PageKeyServices, event: KeyboardEvent) {
  const { store } = services;
  const { recordingShortcut, shortcuts, paletteOpen } = store.getState();
  if (isComposing(event)) return;
  if (recordingShortcut) return record(services, event, recordingShortcut);

  const combo = keyComboFromEvent(event);
  if (combo !== shortcuts.commandPalette) return;
  if (typesText(combo) && isInside(event, TEXT_FIELDS)) return;
  // Another dialog is open and not done with.
  if (!paletteOpen && document.querySelector("[aria-modal]")) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (!event.repeat) store.setState({ paletteOpen: !paletteOpen });
}

/** What is left for the page when nothing else took the key. */
export function handlePageKey({ store }: PageKeyServices, event: KeyboardEvent) {
  if (event.defaultPrevented || isComposing(event)) return;
  const { shortcuts } = store.getState();
  if (keyComboFromEvent(event) === shortcuts.newTask) {
    if (isInside(event, `${TEXT_FIELDS}, [aria-modal], [role=dialog], [data-popover]`)) return;
    event.preventDefault();
    store.openQuickAdd();
  } else if (event.key === "Escape") deselect(store);
}

/** A button on a row, or in its menu, may take the row away. Of whoever uses the mouse a blank would tick another task. */
export function handleClickByKey(store: TasksStore, { detail, target }: MouseEvent) {
  if (detail > 0) return;
  const { taskMenu } = store.getState();
  const row = taskMenu
    ? document.querySelector<HTMLElement>(`[data-task-id="${taskMenu.todoId}"]`)
    : (target as Element).closest<HTMLElement>("[data-task-id]");
  if (row) keepPlace(store, row);
}

/** Escape leaves nothing selected or open. */
export const deselect = (store: TasksStore) =>
  store.setState({
    paletteOpen: false,
    batchSelection: new Set(),
    selectedTodoId: null,
    selectedEvent: null,
  });
