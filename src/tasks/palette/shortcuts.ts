import { parseJsonObject } from "common/json";

/** What can be done with a key of the user's own choice, with the key that it has at first. */
export const TODO_SHORTCUT_DEFAULTS = {
  commandPalette: "mod+k",
  newTask: "n",
  copyTask: "mod+d",
  scheduleToday: "mod+0",
  deleteTask: "delete",
  completeTask: "space",
};

export type TodoShortcutAction = keyof typeof TODO_SHORTCUT_DEFAULTS;
export type TodoShortcuts = Record<TodoShortcutAction, string>;

export const TODO_SHORTCUT_ACTIONS = Object.keys(TODO_SHORTCUT_DEFAULTS) as TodoShortcutAction[];

export const TODO_SHORTCUT_LABELS: Record<TodoShortcutAction, string> = {
  commandPalette: "打开命令面板",
  newTask: "快速添加任务",
  copyTask: "复制选中任务",
  scheduleToday: "设为今天",
  deleteTask: "删除选中任务",
  completeTask: "完成/恢复任务",
};

/** The stored keys laid over the defaults. */
export function readShortcuts(text: string): TodoShortcuts {
  const stored = parseJsonObject(text);
  const shortcuts = { ...TODO_SHORTCUT_DEFAULTS };
  for (const action of TODO_SHORTCUT_ACTIONS) {
    const combo = stored[action];
    if (typeof combo === "string" && combo) shortcuts[action] = combo;
  }
  return shortcuts;
}

type Keys = Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey">;

export const isModifierKey = (key: string) => ["Control", "Meta", "Alt", "Shift"].includes(key);

/** "mod+shift+k": Ctrl and Cmd are the same key to the user. */
export function keyComboFromEvent({ key, ctrlKey, metaKey, altKey, shiftKey }: Keys) {
  const parts = [(ctrlKey || metaKey) && "mod", altKey && "alt", shiftKey && "shift"];
  if (!isModifierKey(key)) parts.push(key === " " ? "space" : key.toLowerCase());
  return parts.filter(Boolean).join("+");
}

/** Whether a combination also stands for a letter or sign, so that it must leave text fields alone. */
export const typesText = (combo: string) => !/^(mod|alt)\+|^f\d+$/.test(combo);

const NAMES: Record<string, string> = { mod: "Ctrl/Cmd", space: "Space", delete: "Delete" };

export const formatKeyCombo = (combo: string) =>
  combo
    .split(/\+(?!$)/)
    .map((part) => NAMES[part] ?? (part.length === 1 ? part.toUpperCase() : part))
    .join(" + ");
