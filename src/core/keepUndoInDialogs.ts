/**
 * Some browsers have one list of edits for the whole page: whoever has taken back all that was typed in a dialog would go on
 * with the text behind it, unseen.
 */
export function keepUndoInDialogs() {
  window.addEventListener(
    "beforeinput",
    (event) => {
      if (!event.inputType.startsWith("history")) return;
      const dialog = document.activeElement?.closest("[role=dialog], [role=alertdialog]");
      if (!dialog || dialog.contains(event.target as Node)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}
