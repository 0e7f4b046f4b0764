import { caretBox, currentBlock } from "../document/selection";
import { caretIsAt, textOf } from "../document/text";
import type { EditorSession } from "../session";
import type { CloudRichEditorProps } from "../types";
import { isCommandName } from "./command-table";

const MENU_HEIGHT = 380;
const MENU_WIDTH = 272;

/** Below the line with the caret, or else on its larger side: the line stays in view, also above a phone's keyboard. */
function placeAt(root: HTMLElement, block: HTMLElement) {
  const line = caretBox(root) ?? block.getBoundingClientRect();
  const left = Math.max(8, Math.min(window.innerWidth - MENU_WIDTH, block.getBoundingClientRect().left));
  const visible = window.visualViewport?.height ?? window.innerHeight;
  const roomBelow = visible - line.bottom - 12;
  const roomAbove = line.top - 12;
  const isAbove = roomBelow < Math.min(MENU_HEIGHT, roomAbove);
  return {
    left,
    top: isAbove ? Math.min(visible - 8, line.top - 4) : Math.max(8, line.bottom + 4),
    translate: isAbove ? "0 -100%" : undefined,
    maxHeight: Math.min(MENU_HEIGHT, isAbove ? roomAbove : roomBelow),
  };
}

/** Opens the command menu at a block, or keeps it there with another query. */
export function openMenu({ view, root }: EditorSession, block: HTMLElement, query: string, byKey: boolean) {
  view.setState({ menu: { block, query, place: placeAt(root, block), active: 0, byKey } });
}

/** Keeps the menu at its block while the page scrolls. */
export function moveMenu({ view, root }: EditorSession) {
  const { menu } = view.getState();
  if (menu) view.setState({ menu: { ...menu, place: placeAt(root, menu.block) } });
}

/**
 * What is typed behind a "/" at the end of a text. Inside a word it must be the short name of a command: "1/2", "km/h",
 * "时间/日期" and addresses are none, and Enter behind them must not run one.
 */
function queryOf(text: string, props: CloudRichEditorProps): string | undefined {
  const match = /\/(\S*)$/.exec(text);
  if (!match) return undefined;
  const query = match[1] ?? "";
  const before = text[match.index - 1] ?? "";
  const isInWord = before !== "" && /^(?:[\w.)]|\p{Script=Han}.*\p{Script=Han})/u.test(before + query);
  const isText = before === ":" || (isInWord && query !== "" && !isCommandName(query, props));
  return isText ? undefined : query;
}

/** Closes what floats above the document at the user's wish. */
export function dismissFloating({ view }: EditorSession) {
  const { menu } = view.getState();
  view.setState({ menu: undefined, selectionToolbar: undefined, dismissedIn: menu?.block });
}

/** Whether the caret stands behind the sign whose key opened the menu. */
export function isBehindSign() {
  const { anchorNode: text, anchorOffset = 0 } = getSelection() ?? {};
  return text instanceof Text && text.data[anchorOffset - 1] === "、";
}

/** Opens or closes the command menu after the text of the current block. */
export function followBlock(session: EditorSession) {
  const { menu, dismissedIn } = session.view.getState();
  if (menu?.byKey && isBehindSign()) return;
  const block = currentBlock(session.root);
  const query =
    block && session.hasFocus && caretIsAt(block, "end") ? queryOf(textOf(block), session.props) : undefined;
  if (!block || query === undefined) {
    if (menu || dismissedIn) session.view.setState({ menu: undefined, dismissedIn: undefined });
  } else if (block !== dismissedIn && (menu?.block !== block || menu.query !== query)) {
    openMenu(session, block, query, false);
  }
}
