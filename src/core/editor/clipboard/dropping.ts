import { CARET_HOLD } from "../../markdown/note-elements";
import { deleteSelection } from "../document/delete-selection";
import { select, selectedRange } from "../document/selection";
import type { EditorSession } from "../session";
import { insertCopied, insertPictures, partOwnPictures, readCopied } from "./pasting";

const PLACE = "data-drop-place";

/**
 * Holds back the deletion of dragged text until it is clear where the text goes. The browser deletes first, and when
 * that joins the blocks around it, it finds the place no more.
 */
export function holdDragged(event: InputEvent, session: EditorSession) {
  event.preventDefault();
  session.dragged = selectedRange(session.root)?.cloneRange();
}

/** Takes dragged text away that went to another field. */
export function releaseDragged(session: EditorSession) {
  const { dragged } = session;
  session.dragged = undefined;
  if (!dragged) return;
  session.changeAndSave(() => {
    select(dragged);
    deleteSelection(session.root);
  });
}

/** Deletes the dragged text and leaves the caret at another place. */
function leaveFor(place: Range, dragged: Range, root: HTMLElement) {
  const mark = document.createElement("span");
  mark.setAttribute(PLACE, "");
  mark.append(CARET_HOLD);
  place.insertNode(mark);
  select(dragged);
  deleteSelection(root);
  // The browser may have made the blocks anew.
  const kept = root.querySelector(`[${PLACE}]`);
  if (!kept) return;
  place.selectNode(kept);
  place.deleteContents();
  select(place);
}

/** Puts text that was dragged here, from anywhere, in like a pasted one. */
export function insertDropped(event: InputEvent, session: EditorSession) {
  const { dataTransfer } = event;
  const [target] = event.getTargetRanges();
  if (!dataTransfer || !target) return;
  event.preventDefault();
  const { dragged } = session;
  session.dragged = undefined;
  const place = document.createRange();
  place.setStart(target.startContainer, target.startOffset);
  const [copied, pictures] = partOwnPictures(readCopied(dataTransfer));
  session.changeAndSave(() => {
    if (dragged) leaveFor(place, dragged, session.root);
    else select(place);
    insertCopied(session.root, copied);
  });
  void insertPictures(session, pictures);
}
