import { currentBlock, elementAround, selectedRange } from "../document/selection";
import type { EditorSession } from "../session";

const INLINE_FORMATS = ["bold", "italic", "strikeThrough"];

/** Puts the selection toolbar above selected text, or takes it away. */
export function updateSelectionToolbar({ root, view }: EditorSession) {
  const range = selectedRange(root);
  if (!range?.toString().trim()) {
    if (view.getState().selectionToolbar) view.setState({ selectionToolbar: undefined });
    return;
  }
  const box = range.getBoundingClientRect();
  const centre = box.left + box.width / 2;
  view.setState({
    selectionToolbar: {
      top: Math.max(8, box.top - 44),
      left: Math.max(8, Math.min(window.innerWidth - 210, centre - 100)),
    },
  });
}

/** Notes the formats at the selection, which the toolbars show pressed, and the link around the caret. */
export function readFormats({ root, view }: EditorSession) {
  const range = selectedRange(root);
  const block = range && currentBlock(root);
  const element = elementAround(range?.startContainer);
  const formats = range ? INLINE_FORMATS.filter((command) => document.queryCommandState(command)) : [];
  if (block)
    formats.push(block.localName === "li" ? (block.parentElement?.localName ?? "") : block.localName);

  const old = view.getState();
  const link = range?.collapsed ? (element?.closest<HTMLAnchorElement>("a[href]") ?? undefined) : undefined;
  if (formats.join() !== old.formats.join() || link !== old.link) view.setState({ formats, link });
}
