import { HANDLE } from "../../markdown/note-elements";
import { outermostBlock } from "../document/blocks";
import { insertBreak, insertText } from "../document/insert-text";
import {
  avoidTaskBox,
  currentBlock,
  deleteSelection,
  keepSelection,
  selectedRange,
  selectsSeveralBlocks,
  settleCaret,
} from "../document/selection";
import { caretIsAt } from "../document/text";
import { tidy } from "../document/tidy";
import { reveal } from "../headings/folding";
import { openMenu } from "../menu/following";
import { runActiveCommand } from "../menu/run-menu-command";
import type { EditorSession } from "../session";
import { backspaceAtCaret, clearWhole, dropCaretHold } from "./deleting";
import { enterAtCaret } from "./enter";
import { stayInFormat, typeBehindCode } from "./leaving";
import { shortcutAtCaret } from "./shortcuts";

/** Enter in the place of selected text. */
function enterOver(root: HTMLElement) {
  deleteSelection(root);
  const enter = enterAtCaret(root);
  if (enter) enter();
  else document.execCommand("insertParagraph");
}

/**
 * Makes way for text that takes the place of several blocks. The browser would keep the look of each and tear task
 * lines apart.
 */
function clearSelection(root: HTMLElement): (() => void) | undefined {
  if (!selectsSeveralBlocks(root)) return undefined;
  return (
    clearWhole(root) ??
    (() => {
      deleteSelection(root);
      keepSelection(() => tidy(root));
    })
  );
}

/** The editor's own answer to an input, where the browser's would not fit a note. */
function answerTo(event: InputEvent, { root }: EditorSession): (() => void) | undefined {
  const { data } = event;
  const wasAtBox = avoidTaskBox();
  const isCaret = selectedRange(root)?.collapsed;
  if (event.inputType === "insertText") {
    // The browser finds its caret again by counting characters from before the input, so it can't write here itself.
    if (data && (wasAtBox || selectsSeveralBlocks(root))) {
      return () => {
        clearSelection(root)?.();
        insertText(root, data);
      };
    }
    return (data === " " ? shortcutAtCaret(root) : undefined) ?? typeBehindCode(root, data);
  }
  if (event.inputType === "insertParagraph") return isCaret ? enterAtCaret(root) : () => enterOver(root);
  if (event.inputType === "insertLineBreak" && isCaret) {
    const block = currentBlock(root);
    return block && (() => insertBreak(block));
  }
  if (event.inputType === "deleteContentBackward" && isCaret) return backspaceAtCaret(root);
  if (event.inputType.startsWith("delete")) return clearWhole(root);
  return undefined;
}

/** Readies the place for text that the browser or an input method is about to write. */
export function prepareTyping(session: EditorSession) {
  session.quietly(() => {
    clearSelection(session.root)?.();
    stayInFormat(session.root);
  });
  settleCaret();
}

/** A deletion at the edge of a folded section would run through its hidden text. */
function revealNeighbour(session: EditorSession, inputType: string) {
  const block = currentBlock(session.root);
  if (!block) return;
  const isBackward = inputType.endsWith("Backward");
  if (!caretIsAt(block, isBackward ? "start" : "end")) return;
  const outermost = outermostBlock(session.root, block);
  reveal(session, isBackward ? outermost.previousElementSibling : outermost.nextElementSibling);
}

export function beforeInput(event: InputEvent, session: EditorSession) {
  const { inputType } = event;
  if (inputType === "historyUndo" || inputType === "historyRedo") {
    event.preventDefault();
    session.travel(inputType === "historyUndo" ? -1 : 1);
    return;
  }
  // Notes have no underlining.
  if (inputType === "formatUnderline") return event.preventDefault();
  if (inputType === "insertText" && event.data === "、" && session.keyPending) {
    event.preventDefault();
    session.keyPending = false;
    const block = currentBlock(session.root);
    if (block) openMenu(session, block, "", true);
    return;
  }

  // Phones report Enter only here.
  if (inputType === "insertParagraph" && runActiveCommand(session)) return event.preventDefault();

  if (inputType.startsWith("delete")) session.quietly(() => dropCaretHold(inputType.endsWith("Backward")));
  const answer = answerTo(event, session);
  if (answer) {
    event.preventDefault();
    session.change(answer);
    return;
  }
  session.beforeChange();
  if (inputType === "insertText") prepareTyping(session);
  if (inputType.startsWith("delete")) revealNeighbour(session, inputType);
  if (/^(?:delete|insertParagraph)/.test(inputType)) {
    // A handle at the beginning of a block would stand between it and the text before it.
    session.quietly(() => {
      for (const handle of session.root.querySelectorAll(HANDLE)) handle.remove();
    });
  }
}
