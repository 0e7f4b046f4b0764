import { Plugin, type Selection, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

function deleteSelection(view: EditorView) {
  const { tr, selection } = view.state;
  const marks = selection.$from.marksAcross(selection.$to);
  view.dispatch(tr.deleteSelection().ensureMarks(marks ?? []));
}

const endsWithLink = ({ empty, $to }: Selection) =>
  !empty && !$to.textOffset && !!$to.nodeBefore?.marks.some(({ type }) => type.spec.inclusive === false);

/** For the rich editors: takes the selected text out before an input method writes in its place. */
export const composeOverSelection = new Plugin({
  props: {
    handleDOMEvents: {
      // Some browsers delete it before they tell of a composition, and table cells with it.
      beforeinput(view, event) {
        if (event.inputType !== "deleteByComposition" || view.state.selection.empty) return false;
        event.preventDefault();
        deleteSelection(view);
        return true;
      },
      // Others delete blocks by themselves, and the word breaks when these are drawn anew; or they write its first
      // letters into the link that ends there, and all of them once more behind it.
      compositionstart(view) {
        const { selection } = view.state;
        const hasBlocks = !selection.empty && !(selection instanceof TextSelection);
        if (hasBlocks || endsWithLink(selection)) deleteSelection(view);
        return false;
      },
    },
  },
});
