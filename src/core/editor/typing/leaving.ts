import { CARET_HOLD, isElement } from "../../markdown/note-elements";
import { insertText } from "../document/insert-text";
import { emptyParagraph } from "../document/paragraphs";
import { caretAfter, caretTo, elementAround, selectedRange } from "../document/selection";
import { caretIsAt } from "../document/text";
import type { EditorSession } from "../session";

const CLOSED_BLOCKS = "pre, blockquote, table, hr, img";

/** The piece of code at whose end the caret stands. What is written there is no code, though the browser adds it. */
function codeBeforeCaret(root: HTMLElement): HTMLElement | undefined {
  const { anchorNode: anchor, anchorOffset } = getSelection() ?? {};
  if (!anchor || !root.contains(anchor)) return undefined;
  const isText = anchor instanceof Text;
  const before = isText
    ? !anchorOffset && anchor.previousSibling
    : anchor.childNodes[(anchorOffset ?? 0) - 1];
  if (before && isElement(before) && before.localName === "code") return before;
  const code = elementAround(anchor)?.closest<HTMLElement>("code");
  return code && !code.closest("pre") && caretIsAt(code, "end") ? code : undefined;
}

/** Text that is typed behind a piece of code. */
export function typeBehindCode(root: HTMLElement, data: string | null): (() => void) | undefined {
  const code = data && codeBeforeCaret(root);
  if (!code) return undefined;
  return () => {
    caretAfter(code);
    insertText(root, data);
  };
}

/**
 * What takes the place of the end of a link or a piece of code goes on inside it, where the browser would write only
 * the first letter there.
 */
export function stayInFormat(root: HTMLElement) {
  const range = selectedRange(root);
  const format = elementAround(range?.endContainer)?.closest("a, code");
  if (!range || range.collapsed || !format?.contains(range.startContainer) || !root.contains(format)) return;
  const rest = range.cloneRange();
  rest.selectNodeContents(format);
  rest.setStart(range.endContainer, range.endOffset);
  if (!rest.toString()) format.append(CARET_HOLD);
}

/** A composition needs a place outside the code before it begins. */
export function leaveInlineCode(root: HTMLElement) {
  const code = codeBeforeCaret(root);
  if (!code) return;
  const outside = document.createTextNode(CARET_HOLD);
  code.after(outside);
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
