import { emptyParagraph } from "../document/paragraphs";
import { caretTo } from "../document/selection";
import { caretIsAt } from "../document/text";
import type { EditorSession } from "../session";

const CLOSED_BLOCKS = "pre, blockquote, table, hr, img";

/** Text behind a piece of code is no code, though the browser keeps the caret inside. */
export function leaveInlineCode(session: EditorSession) {
  const anchor = getSelection()?.anchorNode;
  const code = anchor?.parentElement?.closest("code");
  if (!code || !session.root.contains(code) || code.closest("pre") || !caretIsAt(code, "end")) return;
  // An invisible character holds the caret outside. It is not saved.
  const outside = document.createTextNode("\u200b");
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
