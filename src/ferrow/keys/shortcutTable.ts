export type HotkeyScope = "navigation" | "thread-display" | "global" | "mail-list" | "compose";

export interface Shortcut {
  /** As on a US keyboard. "mod" is Command on a Mac and Control elsewhere. */
  keys: string[];
  /** Also the end of its label's key, "pages.settings.shortcuts.actions.…". */
  action: string;
  scope: HotkeyScope;
  preventDefault?: boolean;
}

const rowsOf = (scope: HotkeyScope, rows: Omit<Shortcut, "scope">[]) =>
  rows.map((row) => ({ ...row, scope }));

/** A row without a handler in its scope is only listed: the piece that it belongs to hears the keys itself. */
export const shortcutTable: Shortcut[] = [
  ...rowsOf("navigation", [
    { keys: ["g", "d"], action: "goToDrafts" },
    { keys: ["g", "i"], action: "inbox" },
    { keys: ["g", "t"], action: "sentMail" },
    { keys: ["g", "s"], action: "goToSettings" },
    { keys: ["g", "a"], action: "goToArchive" },
    { keys: ["g", "b"], action: "goToBin" },
    { keys: ["?", "shift"], action: "helpWithShortcuts" },
  ]),
  ...rowsOf("thread-display", [
    { keys: ["r"], action: "reply", preventDefault: true },
    { keys: ["a"], action: "replyAll", preventDefault: true },
    { keys: ["f"], action: "forward", preventDefault: true },
    { keys: ["meta", "backspace"], action: "delete" },
  ]),
  ...rowsOf("global", [
    { keys: ["mod", "z"], action: "undoLastAction", preventDefault: true },
    { keys: ["v"], action: "openVoice" },
    { keys: ["c"], action: "newEmail", preventDefault: true },
    { keys: ["mod", "k"], action: "commandPalette" },
    { keys: ["mod", "shift", "f"], action: "clearAllFilters", preventDefault: true },
  ]),
  ...rowsOf("mail-list", [
    { keys: ["r"], action: "markAsRead" },
    { keys: ["u"], action: "markAsUnread" },
    { keys: ["i"], action: "markAsImportant" },
    { keys: ["a"], action: "bulkArchive" },
    { keys: ["d"], action: "bulkDelete" },
    { keys: ["s"], action: "bulkStar" },
    { keys: ["e"], action: "archiveEmail" },
    { keys: ["escape"], action: "exitSelectionMode" },
    { keys: ["mod", "a"], action: "selectAll", preventDefault: true },
    { keys: ["1"], action: "showImportant" },
    { keys: ["2"], action: "showAllMail" },
    { keys: ["3"], action: "showPersonal" },
    { keys: ["4"], action: "showUpdates" },
    { keys: ["5"], action: "showPromotions" },
    { keys: ["6"], action: "showUnread" },
    { keys: ["alt", "shift", "click"], action: "selectUnderCursor" },
  ]),
  ...rowsOf("compose", [
    { keys: ["mod", "Enter"], action: "sendEmail" },
    { keys: ["escape"], action: "closeCompose" },
  ]),
];

/** These choose the category at their own position, whatever their names say. */
export const CATEGORY_ACTIONS = [
  "showImportant",
  "showAllMail",
  "showPersonal",
  "showUpdates",
  "showPromotions",
  "showUnread",
];
