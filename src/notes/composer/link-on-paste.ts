import { syntaxTree } from "@codemirror/language";
import type { EditorState } from "@codemirror/state";
import { EditorView } from "@codemirror/view";
import { TEXT_LINK } from "../markdown/links";

const ADDRESS = /^(https?:\/\/|mailto:|xmpp:|www\.)/;
const NO_PLAIN_TEXT = /Link|Image|URL|Code|HTML/;

function isPlainText(state: EditorState, from: number, to: number) {
  let isPlain = true;
  syntaxTree(state).iterate({
    from,
    to,
    enter(node) {
      if (node.from < to && node.to > from && NO_PLAIN_TEXT.test(node.name)) isPlain = false;
    },
  });
  return isPlain;
}

/** An address that is pasted over words becomes their link. Any other text takes their place. */
export const linkOnPaste = EditorView.domEventHandlers({
  paste({ clipboardData }, view) {
    const { state } = view;
    const { from, to, empty } = state.selection.main;
    const pasted = clipboardData?.getData("text/plain").trim() ?? "";
    if (empty || !ADDRESS.test(pasted) || !isPlainText(state, from, to)) return false;
    const address = pasted.startsWith("www.") ? `https://${pasted}` : pasted;
    const link = `[${state.sliceDoc(from, to)}](${address})`;
    // More than an address, or words over several lines, would read as no link.
    if (link.replace(TEXT_LINK, "")) return false;
    view.dispatch({
      changes: { from, to, insert: link },
      selection: { anchor: from + link.length },
      userEvent: "input.paste",
      scrollIntoView: true,
    });
    return true;
  },
});
