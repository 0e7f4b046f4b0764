import { Selection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

/** The caret alone gets behind none of these. */
const NEEDS_LINE_AFTER = ["table", "horizontalRule"];

/** Whether the mouse is in the room that a note leaves below its text. */
export function isBelowText({ dom }: EditorView, { target, clientY }: MouseEvent) {
  const last = dom.lastElementChild;
  return target === dom && last !== null && clientY > last.getBoundingClientRect().bottom;
}

/** Puts the caret at the end of the note, behind a table into a new line. */
export function writeAtEnd(view: EditorView) {
  if (!view.editable) return;
  const { doc, schema, tr } = view.state;
  if (NEEDS_LINE_AFTER.includes(doc.lastChild?.type.name ?? ""))
    // No change of the note until something stands in it.
    tr.insert(doc.content.size, schema.node("paragraph"))
      .setMeta("preventUpdate", true)
      .setMeta("addToHistory", false);
  view.dispatch(tr.setSelection(Selection.atEnd(tr.doc)).scrollIntoView());
  view.focus();
}
