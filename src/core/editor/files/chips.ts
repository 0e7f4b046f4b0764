import { attachmentName, CHIP } from "../../markdown/note-elements";
import { elementAround, select } from "../document/selection";
import type { EditorSession } from "../session";

const SELECTED = "data-selected";

export const chipAround = (node: Node | null | undefined) => elementAround(node)?.closest<HTMLElement>(CHIP);

const selectedChip = (root: HTMLElement) => root.querySelector<HTMLElement>(`${CHIP}[${SELECTED}]`);

/** Takes a caret out of a chip, where nothing can be typed. Clicks and deletions beside one leave it there. */
export function leaveChip({ root }: EditorSession) {
  const { anchorNode, anchorOffset, isCollapsed } = getSelection() ?? {};
  const chip = chipAround(anchorNode);
  if (!isCollapsed || !chip || !root.contains(chip)) return;
  const range = document.createRange();
  if (anchorOffset) range.setStartAfter(chip);
  else range.setStartBefore(chip);
  select(range);
}

export function unselectChip({ root }: EditorSession) {
  selectedChip(root)?.removeAttribute(SELECTED);
}

/** Shows the file of a clicked chip. The chip stays selected until the next press, typing or moving. */
export function clickChip(chip: HTMLElement, session: EditorSession) {
  unselectChip(session);
  chip.setAttribute(SELECTED, "");
  session.props.previewAttachment?.({
    id: Number(chip.dataset.noteAttachmentId),
    note_id: session.props.noteId,
    original_name: attachmentName(chip),
    mime_type: chip.dataset.noteAttachmentMime || null,
    size: 0,
    created_at: "",
  });
}

/** Removes the chip that is selected or holds the caret. */
export function removeChip(session: EditorSession): boolean {
  const chip = chipAround(getSelection()?.anchorNode) ?? selectedChip(session.root);
  if (!chip || !session.root.contains(chip)) return false;
  session.changeAndSave(() => chip.remove());
  return true;
}
