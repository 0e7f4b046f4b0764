import { isList } from "../../markdown/note-elements";
import { formatBlocks } from "../document/blocks";
import { insertTaskLine } from "../document/insert-blocks";
import { type ListTag, toggleList } from "../document/lists";
import { caretTo, currentBlock, keepSelection } from "../document/selection";
import { textOf } from "../document/text";

const FORMATS: Record<string, string> = {
  "#": "h1",
  "##": "h2",
  "###": "h3",
  "####": "h4",
  ">": "blockquote",
  "```": "pre",
};
const LISTS: Record<string, ListTag> = { "-": "ul", "*": "ul", "1.": "ol" };
const TASKS = ["[]", "[ ]"];

/** Takes a block's own text away. Lists that hang under it stay. */
function emptyBlock(block: HTMLElement) {
  block.replaceChildren(document.createElement("br"), ...[...block.childNodes].filter(isList));
  caretTo(block, "start");
}

/** What a space does behind a mark that stands alone in its block. */
export function shortcutAtCaret(root: HTMLElement): (() => void) | undefined {
  const block = currentBlock(root);
  if (!block || !getSelection()?.isCollapsed || block.localName === "pre" || block.closest("td, th"))
    return undefined;
  const mark = block.querySelector("img") ? "" : textOf(block);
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
  if (!TASKS.includes(mark)) return undefined;
  return () => {
    emptyBlock(block);
    insertTaskLine(root);
  };
}
