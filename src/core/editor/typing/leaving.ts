import { CARET_HOLD } from "../../markdown/note-elements";
import { insertText } from "../document/insert-text";
import { emptyParagraph } from "../document/paragraphs";
import {
  caretAfter,
  caretTo,
  elementAround,
  select,
  selectedRange,
  tightenSelection,
} from "../document/selection";
import { caretIsAt, endedFormat } from "../document/text";
import type { EditorSession } from "../session";

const CLOSED_BLOCKS = "pre, blockquote, table, hr, img";

/** Text that is typed behind a link or a piece of code. */
export function typeBehindFormat(root: HTMLElement, data: string | null): (() => void) | undefined {
  const format = data && endedFormat(root);
  if (!format) return undefined;
  return () => {
    caretAfter(format);
    insertText(root, data);
  };
}

/**
 * What takes the place of the end of a link or a piece of code goes on inside it, where the browser would write only
 * the first letter there.
 */
export function stayInFormat(root: HTMLElement) {
  tightenSelection(root);
  const range = selectedRange(root);
  const format = elementAround(range?.endContainer)?.closest("a, code");
  if (!range || range.collapsed || !format?.contains(range.startContainer) || !root.contains(format)) return;
  const rest = range.cloneRange();
  rest.selectNodeContents(format);
  rest.setStart(range.endContainer, range.endOffset);
  if (!rest.toString()) format.append(CARET_HOLD);
}

/**
 * A composition in the place of the beginning of a link or a piece of code: some browsers take all of it away before
 * they write its last state, which would then stand in front.
 */
export function composeInFormat(root: HTMLElement) {
  stayInFormat(root);
  const range = selectedRange(root);
  const start = range?.startContainer;
  const format = elementAround(start)?.closest("a, code");
  if (!range || range.collapsed || !(start instanceof Text) || !format || !root.contains(format)) return;
  const before = range.cloneRange();
  before.selectNodeContents(format);
  before.setEnd(start, range.startOffset);
  if (before.toString()) return;
  start.insertData(0, CARET_HOLD);
  range.setStart(start, 1);
  select(range);
}

/** A composition needs a place outside of them before it begins. */
export function leaveEndedFormat(root: HTMLElement) {
  const format = endedFormat(root);
  if (!format) return;
  const outside = document.createTextNode(CARET_HOLD);
  format.after(outside);
  caretTo(outside, "end");
}

/** Adds a paragraph behind a last block in which Enter does not lead on to a new one. */
function addLastParagraph(session: EditorSession): boolean {
  const last = session.root.lastElementChild;
  if (!last?.matches(CLOSED_BLOCKS)) return false;
  session.change(() => {
    const paragraph = emptyParagraph();
    last.after(paragraph);
    caretTo(paragraph, "start");
  });
  return true;
}

/** Arrow down at the end of such a block. */
export function leaveDownwards(session: EditorSession): boolean {
  const last = session.root.lastElementChild;
  const anchor = getSelection()?.anchorNode;
  if (!(last instanceof HTMLElement) || !anchor || !last.contains(anchor)) return false;
  const isAtEnd =
    last.localName === "table"
      ? !![...last.querySelectorAll("tr")].at(-1)?.contains(anchor)
      : caretIsAt(last, "end");
  return isAtEnd && addLastParagraph(session);
}

/** A press on the empty space below the text. */
export function pressBelow(event: MouseEvent, session: EditorSession): boolean {
  const bottom = session.root.lastElementChild?.getBoundingClientRect().bottom ?? 0;
  return event.target === session.root && event.clientY > bottom && addLastParagraph(session);
}
