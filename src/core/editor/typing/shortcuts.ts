import { createTaskLine, isList } from "../../markdown/note-elements";
import { formatBlocks } from "../document/blocks";
import { insertTaskLine } from "../document/insert-blocks";
import { itemToParagraph, type ListTag, toggleList } from "../document/lists";
import { caretTo, currentBlock, keepSelection } from "../document/selection";
import { caretIsAt, textNodesOf, textOf } from "../document/text";
import type { EditorSession } from "../session";
import { formatTyped } from "./formatting";

const FORMATS: Record<string, string> = {
  "#": "h1",
  "##": "h2",
  "###": "h3",
  "####": "h4",
  ">": "blockquote",
  "```": "pre",
};
const LISTS: Record<string, ListTag> = { "-": "ul", "*": "ul", "1.": "ol" };
const TASK_MARK = /^\[([ xX]?)\]\s$/;

/** Takes a block's own text away. Lists that hang under it stay. */
function emptyBlock(block: HTMLElement) {
  block.replaceChildren(document.createElement("br"), ...[...block.childNodes].filter(isList));
  caretTo(block, "start");
}

/** Makes a task of a bullet's text when a task's mark was typed in front of it. */
function bulletToTask(bullet: HTMLElement): (() => void) | undefined {
  const { anchorNode: text, anchorOffset = 0 } = getSelection() ?? {};
  if (!bullet.matches("ul > li") || !(text instanceof Text) || textNodesOf(bullet)[0] !== text)
    return undefined;
  const [mark, sign] = TASK_MARK.exec(text.data.slice(0, anchorOffset)) ?? [];
  if (!mark) return undefined;
  return () => {
    text.deleteData(0, mark.length);
    const paragraph = itemToParagraph(bullet);
    const task = createTaskLine(document, [...paragraph.childNodes], /x/i.test(sign ?? ""));
    paragraph.replaceWith(task);
    caretTo(task.lastChild ?? task, "start");
  };
}

/** What a space has completed behind a mark that stands alone in its block. */
function shortcutAtCaret(root: HTMLElement): (() => void) | undefined {
  const block = currentBlock(root);
  if (!block || !getSelection()?.isCollapsed || block.localName === "pre" || block.closest("td, th"))
    return undefined;
  const text = block.querySelector("img") || !caretIsAt(block, "end") ? "" : textOf(block);
  const mark = /^(\S+)\s$/.exec(text)?.[1] ?? "";
  const format = FORMATS[mark];
  const list = LISTS[mark];
  if (format && block.localName !== format) {
    return () => {
      emptyBlock(block);
      keepSelection(() => formatBlocks([block], format));
    };
  }
  if (list && block.parentElement?.localName !== list) {
    return () => {
      emptyBlock(block);
      keepSelection(() => toggleList([block], list));
    };
  }
  const [task, sign = ""] = TASK_MARK.exec(text) ?? [];
  if (!task) return bulletToTask(block);
  return () => {
    emptyBlock(block);
    insertTaskLine(root, /x/i.test(sign));
  };
}

/** Converts what the sign just typed has completed, as a step of its own: an undo gives back what was typed. */
export function convertTyped(session: EditorSession) {
  const shortcut = shortcutAtCaret(session.root);
  if (shortcut) session.change(shortcut);
  else formatTyped(session);
}
