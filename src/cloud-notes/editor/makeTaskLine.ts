import type { Editor, EditorEvents } from "@tiptap/core";

/** Makes a task of the selection's first line once `agree` says yes. The writer may go on typing meanwhile. */
export async function makeTaskLine(editor: Editor, agree: () => Promise<boolean> | undefined) {
  const asked = editor.state.selection;
  let lineStart = asked.$from.start();
  let isGone = false;
  function track({ transaction, appendedTransactions }: EditorEvents["transaction"]) {
    for (const { mapping } of [transaction, ...appendedTransactions]) {
      const { pos, deletedAcross } = mapping.mapResult(lineStart);
      lineStart = pos;
      isGone ||= deletedAcross;
    }
  }
  editor.on("transaction", track);
  const isAgreed = await agree();
  editor.off("transaction", track);
  if (!isAgreed || isGone || editor.isDestroyed) return;

  const { selection } = editor.state;
  let caret = selection.getBookmark();
  function carryCaret({ transaction }: EditorEvents["transaction"]) {
    caret = caret.map(transaction.mapping);
  }
  editor.on("transaction", carryCaret);
  editor.commands.setTextSelection(selection.eq(asked) ? asked.from : lineStart);
  if (!editor.isActive("taskItem")) {
    // Out of its list first, or every line of the list would become a task.
    while (editor.commands.liftListItem("listItem"));
    editor.commands.toggleTaskList();
  }
  editor.off("transaction", carryCaret);
  if (!selection.eq(asked))
    editor.view.dispatch(editor.state.tr.setSelection(caret.resolve(editor.state.doc)));
  editor.commands.focus();
}
