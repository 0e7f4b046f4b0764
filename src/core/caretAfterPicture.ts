import { type EditorState, NodeSelection, Plugin, TextSelection, type Transaction } from "@tiptap/pm/state";

/** Leaves a picture that has just come into the text and is selected: the next key would replace it. */
export function leavePicture(tr: Transaction): Transaction {
  const { selection, doc } = tr;
  if (!(selection instanceof NodeSelection) || selection.node.type.name !== "image") return tr;
  const { to, $to } = selection;
  if ($to.parent.inlineContent) return tr.setSelection(TextSelection.create(doc, to));
  const { paragraph } = doc.type.schema.nodes;
  if (!$to.nodeAfter?.isTextblock && paragraph) tr.insert(to, paragraph.create());
  return tr.setSelection(TextSelection.create(tr.doc, to + 1));
}

const isArrival = (tr: Transaction) => ["paste", "drop"].includes(tr.getMeta("uiEvent"));

/** After a paste or a drop the caret stands behind the picture, or below one that is a block. */
export const caretAfterPicture = () =>
  new Plugin({
    appendTransaction(transactions: readonly Transaction[], _: EditorState, { tr }: EditorState) {
      return transactions.some(isArrival) && leavePicture(tr).selectionSet ? tr : null;
    },
  });
