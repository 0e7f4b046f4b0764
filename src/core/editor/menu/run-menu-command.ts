import { formatClock, formatFullDay } from "../../format/dates";
import { isEmpty } from "../document/blank";
import { formatBlocks, toggleLists } from "../document/blocks";
import { insertRule, insertTable, insertTaskLine } from "../document/insert-blocks";
import { insertText } from "../document/insert-text";
import { caretTo, currentBlock, keepSelection, selectContents } from "../document/selection";
import { textNodesOf } from "../document/text";
import type { EditorSession } from "../session";
import type { CommandMenuState } from "../view";
import { commandsFor, type MenuAction, type MenuCommand } from "./command-table";
import { isBehindSign } from "./following";
import { convertToLinkedTodo } from "./linked-todo";

/** Takes the text that opened the menu out of the block. Formats, links and images before it stay. */
function removeOpener({ block, query, byKey }: CommandMenuState) {
  if (byKey) {
    if (isBehindSign()) document.execCommand("delete");
    return;
  }
  const texts = textNodesOf(block);
  let left = query.length + 1;
  for (const node of texts.toReversed()) {
    const taken = Math.min(left, node.length);
    node.deleteData(node.length - taken, taken);
    left -= taken;
  }
  const lastText = texts.findLast((node) => node.length);
  if (lastText) return caretTo(lastText, "end");
  if (!block.querySelector("br, img")) block.prepend(document.createElement("br"));
  caretTo(block, "start");
}

function runAction(root: HTMLElement, action: MenuAction) {
  const block = currentBlock(root);
  switch (action.kind) {
    case "format": {
      if (!block) return;
      const [formatted] =
        block.localName === action.tag ? [block] : keepSelection(() => formatBlocks([block], action.tag));
      if (!formatted || !isEmpty(formatted) || !action.placeholder) return;
      formatted.textContent = action.placeholder;
      return selectContents(formatted);
    }
    case "list":
      return block && keepSelection(() => toggleLists([block], action.tag));
    case "task":
      return insertTaskLine(root);
    case "table":
      return insertTable(root);
    case "rule":
      return insertRule(root);
    case "date":
      return insertText(root, formatFullDay(new Date()));
    case "time":
      return insertText(root, `${formatFullDay(new Date())} ${formatClock(new Date())}`);
  }
}

/** Runs the active row of the open menu, if there is one. */
export function runActiveCommand(session: EditorSession): boolean {
  const { menu } = session.view.getState();
  const command = menu && commandsFor(menu.query, session.props)[menu.active];
  if (command) runMenuCommand(session, command);
  return command !== undefined;
}

export function runMenuCommand(session: EditorSession, { action }: MenuCommand) {
  const { menu } = session.view.getState();
  if (!menu) return;
  session.view.setState({ menu: undefined });
  session.change(() => {
    removeOpener(menu);
    runAction(session.root, action);
  });
  if (action.kind === "linkedTodo") void convertToLinkedTodo(session);
  if (action.kind === "image" || action.kind === "file") session.chooseFile(action.kind);
}
