import { safeNoteUrl } from "../../markdown/addresses";
import { formatBlocks, selectedBlocks, toggleLists } from "../document/blocks";
import { insertTable } from "../document/insert-blocks";
import { currentBlock, keepSelection, select, selectedRange } from "../document/selection";
import type { EditorSession } from "../session";
import { readFormats, updateSelectionToolbar } from "./selection";

export const HIGHLIGHT = "#fef08a";

export type ToolbarCommand =
  | "undo"
  | "redo"
  | "h1"
  | "h2"
  | "h3"
  | "h4"
  | "blockquote"
  | "pre"
  | "ul"
  | "ol"
  | "bold"
  | "italic"
  | "strikeThrough"
  | "removeFormat"
  | "createLink"
  | "foreColor"
  | "hiliteColor"
  | "table";

function apply({ root }: EditorSession, command: ToolbarCommand, value?: string) {
  switch (command) {
    case "ul":
    case "ol":
      return keepSelection(() => toggleLists(selectedBlocks(root), command));
    case "h1":
    case "h2":
    case "h3":
    case "h4":
    case "blockquote":
    case "pre":
      return keepSelection(() => formatBlocks(selectedBlocks(root), command));
    case "table":
      return insertTable(root);
    default: {
      // Code has no formats, so none may show that would not be saved.
      if (currentBlock(root)?.localName === "pre") return;
      // Colours live in styles, every other format in an element of its own.
      const isColor = command === "foreColor" || command === "hiliteColor";
      document.execCommand("styleWithCSS", false, String(isColor));
      document.execCommand(command, false, value);
      document.execCommand("styleWithCSS", false, "false");
    }
  }
}

/** Runs a command of a toolbar at the selection. */
export function runCommand(session: EditorSession, command: ToolbarCommand, value?: string) {
  session.root.focus({ preventScroll: true });
  if (command === "undo" || command === "redo") session.travel(command === "undo" ? -1 : 1);
  else session.change(() => apply(session, command, value));
  session.commitAndSave();
  updateSelectionToolbar(session);
  // A format chosen for the text to come changes no selection.
  readFormats(session);
}

export function promptForLink(session: EditorSession) {
  const range = selectedRange(session.root)?.cloneRange();
  const answer = window.prompt("输入链接地址", "https://");
  if (!answer?.trim()) return;
  const address = safeNoteUrl(answer);
  if (!address) return window.alert("仅支持 http、https、mailto 或站内链接");
  session.root.focus({ preventScroll: true });
  if (range) select(range);
  runCommand(session, "createLink", address);
}
