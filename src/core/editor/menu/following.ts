import { currentBlock } from "../document/selection";
import { caretIsAt, textOf } from "../document/text";
import type { EditorSession } from "../session";
import type { CloudRichEditorProps } from "../types";
import { isCommandName } from "./command-table";

const MENU_HEIGHT = 390;
const MENU_WIDTH = 272;
const PHONE_WIDTH = 768;

function placeAt(block: HTMLElement) {
  const box = block.getBoundingClientRect();
  const left = Math.max(8, Math.min(window.innerWidth - MENU_WIDTH, box.left));
  const below = box.bottom + 4;
  if (window.innerWidth >= PHONE_WIDTH) {
    return { top: Math.max(8, Math.min(window.innerHeight - MENU_HEIGHT, below)), left };
  }
  // Above a phone's keyboard the menu takes the larger side of the line, which stays in view.
  const visible = window.visualViewport?.height ?? window.innerHeight;
  const roomBelow = visible - below - 8;
  const roomAbove = box.top - 12;
  const maxHeight = Math.min(MENU_HEIGHT, Math.max(roomBelow, roomAbove));
  return { top: roomBelow >= roomAbove ? below : box.top - 4 - maxHeight, left, maxHeight };
}

/** Opens the command menu at a block, or keeps it there with another query. */
export function openMenu({ view }: EditorSession, block: HTMLElement, query: string, byKey: boolean) {
  view.setState({ menu: { block, query, ...placeAt(block), active: 0, byKey } });
}

/** Keeps the menu at its block while the page scrolls. */
export function moveMenu({ view }: EditorSession) {
  const { menu } = view.getState();
  if (menu) view.setState({ menu: { ...menu, ...placeAt(menu.block) } });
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
