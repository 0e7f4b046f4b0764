import { optionAfterKey } from "../../ui";
import { avoidTaskBox, currentBlock, select, selectedRange } from "../document/selection";
import { removeChip, unselectChip } from "../files/chips";
import { commandsFor } from "../menu/command-table";
import { dismissFloating, openMenu } from "../menu/following";
import { runActiveCommand } from "../menu/run-menu-command";
import type { EditorSession } from "../session";
import { runCommand } from "../toolbar/commands";
import { dropCaretHold } from "./deleting";
import { indentSelection } from "./indentation";
import { leaveDownwards } from "./leaving";

type KeyRule = (event: KeyboardEvent, session: EditorSession) => boolean;

const hasModifier = (event: KeyboardEvent) =>
  event.shiftKey || event.ctrlKey || event.altKey || event.metaKey;
const isCommand = (event: KeyboardEvent, key: string) =>
  (event.ctrlKey || event.metaKey) && !event.altKey && event.key.toLowerCase() === key;

/** The open command menu takes the keys that choose in it. */
const chooseInMenu: KeyRule = (event, session) => {
  if (event.key === "Enter") return runActiveCommand(session);
  const { menu } = session.view.getState();
  const active =
    menu && optionAfterKey(event.key, menu.active, commandsFor(menu.query, session.props).length);
  if (!menu || active === undefined) return false;
  session.view.setState({ menu: { ...menu, active } });
  return true;
};

const closeFloating: KeyRule = (event, session) => {
  const { menu, selectionToolbar } = session.view.getState();
  if (event.key !== "Escape" || !(menu || selectionToolbar)) return false;
  dismissFloating(session);
  return true;
};

const deleteChip: KeyRule = (event, session) =>
  (event.key === "Backspace" || event.key === "Delete") && removeChip(session);

/** The enumeration comma opens the command menu and is typed all the same: mostly it only stands between two words. */
const openMenuByKey: KeyRule = (event, session) => {
  const block = event.key === "、" && !hasModifier(event) && currentBlock(session.root);
  if (block) openMenu(session, block, "", true);
  return false;
};

const save: KeyRule = (event, session) => {
  if (!isCommand(event, "s")) return false;
  session.props.onSave();
  return true;
};

const indent: KeyRule = (event, session) => {
  // WebKit on Linux has no name for it while Shift is held.
  const isTab = event.key === "Tab" || event.code === "Tab";
  if (!isTab || event.ctrlKey || event.altKey || event.metaKey) return false;
  const change = indentSelection(session.root, event.shiftKey);
  if (change) session.changeAndSave(change);
  return true;
};

/** Not every browser has keys for formats in a document. */
const format: KeyRule = (event, session) => {
  if (event.shiftKey) return false;
  if (isCommand(event, "b")) runCommand(session, "bold");
  else if (isCommand(event, "i")) runCommand(session, "italic");
  else return false;
  return true;
};

const travel: KeyRule = (event, session) => {
  const undoes = isCommand(event, "z") && !event.shiftKey;
  if (!undoes && !isCommand(event, "z") && !isCommand(event, "y")) return false;
  session.travel(undoes ? -1 : 1);
  return true;
};

const leaveLastBlock: KeyRule = (event, session) =>
  event.key === "ArrowDown" && !hasModifier(event) && leaveDownwards(session);

/** The first rule that takes the key keeps it from the browser. */
const RULES = [
  chooseInMenu,
  closeFloating,
  deleteChip,
  openMenuByKey,
  save,
  indent,
  format,
  travel,
  leaveLastBlock,
];

/** Above a task line an arrow key leads out of the document, where all that is typed would go nowhere. */
export function keepCaretInside(session: EditorSession) {
  const range = selectedRange(session.root);
  if (range) session.lastSelection = range.cloneRange();
  else if (session.lastSelection && getSelection()?.isCollapsed) select(session.lastSelection);
}

export function pressKey(event: KeyboardEvent, session: EditorSession) {
  keepCaretInside(session);
  // These keys belong to the input method while it composes.
  if (event.isComposing || session.composing) return;
  if (event.key === "ArrowLeft") session.quietly(() => dropCaretHold(true));
  // Only to the left the way leads through the box. A selection that Shift extends may end in it.
  else if (!event.shiftKey || getSelection()?.isCollapsed) avoidTaskBox();
  if (!RULES.some((rule) => rule(event, session))) return unselectChip(session);
  event.preventDefault();
  event.stopPropagation();
}
