import { Extension, findParentNodeClosestToPos } from "@tiptap/core";
import { TextSelection } from "@tiptap/pm/state";

/** Writing goes on below a pasted table. The framework leaves the caret in its last cell, where a second one would go. */
export const belowPastedTable = Extension.create({
  name: "belowPastedTable",
  // Not as a part of the paste: in a line that stood there before, Chromium would write in front of the table.
  onTransaction({ editor: { state, view }, transaction }) {
    if (transaction.getMeta("uiEvent") !== "paste") return;
    const table = findParentNodeClosestToPos(state.selection.$from, ({ type }) => type.name === "table");
    if (!table || !transaction.mapping.invert().mapResult(table.start).deleted) return;
    const { tr, schema } = state;
    const end = table.pos + table.node.nodeSize;
    if (!tr.doc.resolve(end).nodeAfter?.isTextblock) tr.insert(end, schema.node("paragraph"));
    tr.setSelection(TextSelection.create(tr.doc, end + 1)).setMeta("appendedTransaction", transaction);
    view.dispatch(tr.scrollIntoView());
  },
});
