import { holdDragged, insertDropped } from "../clipboard/dropping";
import { outermostBlock } from "../document/blocks";
import { deleteSelection, holdLine, prepareDeleting } from "../document/delete-selection";
import { insertBreak, insertText } from "../document/insert-text";
import {
  avoidTaskBox,
  currentBlock,
  elementAround,
  selectedRange,
  selectsSeveralBlocks,
  settleCaret,
  TEXT_BLOCKS,
} from "../document/selection";
import { caretIsAt } from "../document/text";
import { reveal } from "../headings/folding";
import { runActiveCommand } from "../menu/run-menu-command";
import type { EditorSession } from "../session";
import { backspaceAtCaret, deleteAtCaret, dropCaretHold, stopAtTable } from "./deleting";
import { enterAtCaret } from "./enter";
import { typeBehindStars } from "./formatting";
import { composeInFormat, stayInFormat, typeBehindFormat } from "./leaving";
import { convertTyped } from "./shortcuts";

/** Enter in the place of selected text. */
function enterOver(root: HTMLElement) {
  deleteSelection(root);
  const enter = enterAtCaret(root);
  if (enter) enter();
  else document.execCommand("insertParagraph");
}

/** A new line in the same block, in the place of the selection. */
function breakOver(root: HTMLElement) {
  deleteSelection(root);
  const block = elementAround(getSelection()?.anchorNode)?.closest<HTMLElement>(`${TEXT_BLOCKS}, td, th`);
  if (block) insertBreak(block);
}

/** The editor's own answer to an input, where the browser's would not fit a note. */
function answerTo(event: InputEvent, { root }: EditorSession): (() => void) | undefined {
  const { data } = event;
  const wasAtBox = avoidTaskBox();
  const isCaret = selectedRange(root)?.collapsed;
  if (event.inputType === "insertText") {
    // The browser finds its caret again by counting characters from before the input, so it can't write here itself.
    if (data && (wasAtBox || selectsSeveralBlocks(root))) return () => insertText(root, data);
    return typeBehindStars(data) ?? typeBehindFormat(root, data);
  }
  if (event.inputType === "insertParagraph") return isCaret ? enterAtCaret(root) : () => enterOver(root);
  if (event.inputType === "insertLineBreak") return () => breakOver(root);
  if (isCaret && /(?:Back|For)ward$/.test(event.inputType)) {
    const isBackward = event.inputType.endsWith("Backward");
    // Not a whole word or line.
    const isCharacter = event.inputType.startsWith("deleteContent");
    const answer = isCharacter && (isBackward ? backspaceAtCaret(root) : deleteAtCaret(root));
    return answer || stopAtTable(root, isBackward);
  }
  if (event.inputType.startsWith("delete") && !isCaret) {
    return () => {
      // Some browsers delete before they tell of a composition, whose text belongs in that place.
      if (event.inputType === "deleteByComposition") composeInFormat(root);
      deleteSelection(root);
    };
  }
  return undefined;
}

/** Readies the place for text that the browser or an input method is about to write. */
export function prepareTyping(session: EditorSession) {
  session.quietly(() => {
    if (selectsSeveralBlocks(session.root)) deleteSelection(session.root);
    stayInFormat(session.root);
  });
  settleCaret();
}

/** Readies the two lines that a deletion is about to join. In a folded section it would run through the hidden text. */
function prepareJoining(session: EditorSession, inputType: string) {
  const { root } = session;
  const block = currentBlock(root);
  if (!block) return;
  const isBackward = inputType.endsWith("Backward");
  if (!caretIsAt(block, isBackward ? "start" : "end")) return;
  const outermost = outermostBlock(root, block);
  reveal(session, isBackward ? outermost.previousElementSibling : outermost.nextElementSibling);

  const blocks = [...root.querySelectorAll<HTMLElement>(TEXT_BLOCKS)];
  const neighbour = blocks[blocks.indexOf(block) + (isBackward ? -1 : 1)];
  if (neighbour) session.quietly(() => holdLine(isBackward ? block : neighbour));
}

export function beforeInput(event: InputEvent, session: EditorSession) {
  const { inputType } = event;
  if (inputType === "historyUndo" || inputType === "historyRedo") {
    event.preventDefault();
    session.travel(inputType === "historyUndo" ? -1 : 1);
    return;
  }
  // Notes have no underlining, and their code has no formats.
  const isInCode = currentBlock(session.root)?.localName === "pre";
  if (inputType === "formatUnderline" || (isInCode && inputType.startsWith("format")))
    return event.preventDefault();
  if (inputType === "deleteByDrag") return holdDragged(event, session);
  if (inputType === "insertFromDrop") return insertDropped(event, session);
  // Phones report Enter only here.
  if (inputType === "insertParagraph" && runActiveCommand(session)) return event.preventDefault();

  if (inputType.startsWith("delete")) session.quietly(() => dropCaretHold(inputType.endsWith("Backward")));
  const answer = answerTo(event, session);
  if (answer) {
    event.preventDefault();
    session.change(answer);
    if (inputType === "insertText") convertTyped(session);
    return;
  }
  session.beforeChange();
  if (inputType === "insertText") prepareTyping(session);
  if (inputType.startsWith("delete")) prepareJoining(session, inputType);
  if (/^(?:delete|insertParagraph)/.test(inputType)) session.quietly(() => prepareDeleting(session.root));
}
