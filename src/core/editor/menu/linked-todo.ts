import { onOneLine } from "common/text";
import { createTaskLine, isList } from "../../markdown/note-elements";
import { outdentItem } from "../document/lists";
import { currentBlock, selectedRange } from "../document/selection";
import { textOf } from "../document/text";
import type { EditorSession } from "../session";

/** The line goes before the item's list, with the items that hung under it. */
function replaceItem(item: HTMLElement, line: HTMLElement) {
  while (outdentItem(item));
  const list = item.parentElement;
  list?.before(line, ...[...item.children].filter(isList));
  item.remove();
  if (!list?.childElementCount) list?.remove();
}

/** Makes a task of the selected text or the current block, which then becomes a task line of the note. */
export async function convertToLinkedTodo(session: EditorSession) {
  const { props, root, view } = session;
  if (!props.createLinkedTodo || view.getState().convertingTodo) return;
  const block = currentBlock(root);
  const text = onOneLine(selectedRange(root)?.toString() ?? "") || onOneLine(block ? textOf(block) : "");
  if (!text) return;

  view.setState({ convertingTodo: true });
  try {
    const answer = await props.createLinkedTodo(text);
    if (answer === false || !session.isMounted || !block || !root.contains(block)) return;
    session.changeAndSave(() => {
      const line = createTaskLine(document, [onOneLine(textOf(block)) || text]);
      if (block.localName === "li") replaceItem(block, line);
      else block.replaceWith(line);
    });
  } catch {
    // Whoever makes the task reports the failure; the text stays as it was.
  } finally {
    view.setState({ convertingTodo: false });
  }
}
