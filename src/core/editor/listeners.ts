/*
 * Routes the browser's events to the editor's modules and decides when each may act. Two session
 * flags steer this: changing marks the editor's own edits and composing an open input method, and
 * both hold back the usual work on input. Typing runs from beforeinput through input to a commit;
 * a composition is prepared at its start and committed at its end. Listeners on the document and
 * window follow selection, scrolling and the mouse button beyond the root, and the signal removes
 * them all.
 */
import { TASK } from "../markdown/note-elements";
import { copySelection } from "./clipboard/copying";
import { paste } from "./clipboard/pasting";
import { deleteSelection } from "./document/delete-selection";
import { avoidTaskBox, currentBlock, keepSelection, leaveNextLine } from "./document/selection";
import { tidy } from "./document/tidy";
import { chipAround, clickChip, leaveChip, unselectChip } from "./files/chips";
import { listenToDragging } from "./files/dragging";
import { followBlock, moveMenu } from "./menu/following";
import type { EditorSession } from "./session";
import { readFormats, updateSelectionToolbar } from "./toolbar/selection";
import { beforeInput, prepareTyping } from "./typing/before-input";
import { dropUsedHold } from "./typing/formatting";
import { keepCaretInside, pressKey } from "./typing/keys";
import { composeInFormat, leaveEndedFormat, pressBelow } from "./typing/leaving";
import { convertTyped } from "./typing/shortcuts";

/**
 * The text is committed as it was typed before a shortcut may convert it. Deletions and cancelled
 * compositions are committed, too, but convert nothing.
 */
function endTyping(session: EditorSession, typed: boolean) {
  session.quietly(dropUsedHold);
  session.commit(typed);
  if (typed) convertTyped(session);
}

function input(event: InputEvent, session: EditorSession) {
  const { root, view } = session;
  session.markEmpty();
  if (session.changing) return;
  // A menu opened by its key closes at the next input other than the sign itself.
  if (view.getState().menu?.byKey && event.data !== "、") view.setState({ menu: undefined });
  // A composition that the browser gave up has no end event, and nothing would be saved after it.
  if (event.isComposing === false) session.composing = false;
  if (session.composing) return;
  const typed = event.inputType === "insertText";
  // Plain typing inside a block skips the pass over the whole document. Other input, or text
  // outside of a block, is tidied with the selection kept, since tidying replaces nodes.
  if (!typed || !currentBlock(root)) session.quietly(() => keepSelection(() => tidy(root)));
  leaveChip(session);
  endTyping(session, typed);
}

function press(event: MouseEvent, session: EditorSession) {
  unselectChip(session);
  const target = event.target as Element;
  // A click on a task's box leaves the caret where it is.
  if (target.matches(`${TASK} input`)) return event.preventDefault();
  if (event.button !== 0 || target.closest("input, button, a")) return;
  if (pressBelow(event, session)) event.preventDefault();
  // The browser gets a frame to set the focus itself; this only helps where it did not.
  requestAnimationFrame(() => {
    if (session.isMounted && !session.hasFocus) session.root.focus({ preventScroll: true });
  });
}

function click(event: MouseEvent, session: EditorSession) {
  const target = event.target as Element;
  const chip = chipAround(target);
  const link = target.closest("a");
  // A triple click can select up to the start of the next block.
  if (event.detail > 2) leaveNextLine(session.root);
  if (chip) {
    event.preventDefault();
    clickChip(chip, session);
  } else if (link && (event.ctrlKey || event.metaKey)) {
    event.preventDefault();
    window.open(link.href, "_blank", "noopener,noreferrer");
  } else if (target.matches(`${TASK} input`)) {
    // The browser has already flipped the box when the click arrives, so only committing and
    // saving remain.
    session.commitAndSave();
  }
}

function cut(event: ClipboardEvent, session: EditorSession) {
  // Nothing is deleted unless it was copied.
  if (!copySelection(event, session.root)) return;
  session.changeAndSave(() => deleteSelection(session.root));
}

function leave(session: EditorSession) {
  // A flag left standing would keep later input from being tidied and committed.
  session.composing = false;
  session.leave();
  // The focus may come straight back, as when a command takes it to the document.
  setTimeout(() => {
    if (!session.isMounted || session.isFocusNear) return;
    session.view.setState({ selectionToolbar: undefined, menu: undefined, link: undefined });
    session.props.onBlur();
  });
}

/** Ties the document's events to what the editor does with them, until the signal ends it. */
export function listen(session: EditorSession, signal: AbortSignal) {
  const { root, view } = session;
  const on = <Type extends keyof HTMLElementEventMap>(
    type: Type,
    listener: (event: HTMLElementEventMap[Type]) => void,
  ) => root.addEventListener(type, listener, { signal });

  on("beforeinput", (event) => {
    // Some browsers tell of the editor's own commands here, too.
    if (!session.composing && !session.changing) beforeInput(event, session);
  });
  on("input", (event) => input(event as InputEvent, session));
  on("compositionstart", () => {
    session.beforeChange();
    avoidTaskBox();
    prepareTyping(session);
    session.quietly(() => composeInFormat(root));
    leaveEndedFormat(root);
    // Set last: the steps above change the document or move the caret, which must be done before
    // the browser owns the composed text.
    session.composing = true;
  });
  on("compositionend", (event) => {
    session.composing = false;
    // Empty data means the composition was cancelled.
    endTyping(session, event.data !== "");
    session.requestSave();
  });

  // Before those who then save what they were told.
  for (const type of ["beforeunload", "pagehide"])
    window.addEventListener(type, () => session.reportWord(), { signal, capture: true });

  on("keydown", (event) => pressKey(event, session));
  on("keyup", (event) => {
    keepCaretInside(session);
    // Otherwise letting go of Escape could reopen the toolbar or menu.
    if (event.key === "Escape") return;
    updateSelectionToolbar(session);
    if (!session.composing) followBlock(session);
  });
  on("mousedown", (event) => press(event, session));
  on("click", (event) => click(event, session));
  on("mousemove", (event) => {
    const hoveredHeading = (event.target as Element).closest<HTMLElement>("h1, h2, h3, h4") ?? undefined;
    // The mouse moves far more often than the heading changes, so equal values are not stored.
    if (hoveredHeading !== view.getState().hoveredHeading) view.setState({ hoveredHeading });
  });
  on("mouseleave", () => view.setState({ hoveredHeading: undefined }));

  on("copy", (event) => copySelection(event, root));
  on("cut", (event) => cut(event, session));
  on("paste", (event) => void paste(event, session));
  on("focusout", (event) => {
    if (!root.contains(event.relatedTarget as Node | null)) leave(session);
  });
  listenToDragging(session, signal);

  // Scroll events of elements do not bubble; capturing them here catches every scrolling container
  // around the document.
  document.addEventListener(
    "scroll",
    (event) => {
      // Scrolling inside a floating menu moves nothing beneath it.
      if (event.target instanceof Element && event.target.closest("[data-editor-floating]")) return;
      updateSelectionToolbar(session);
      moveMenu(session);
      if (view.getState().link) view.setState({ link: undefined });
    },
    { signal, capture: true, passive: true },
  );

  // A selection can end outside the document, and on a touch screen it grows without a mouse.
  let isPressed = false;
  document.addEventListener(
    "selectionchange",
    () => {
      leaveChip(session);
      readFormats(session);
      // While the button is held, the toolbar waits for its release.
      if (!isPressed) updateSelectionToolbar(session);
    },
    { signal },
  );
  root.addEventListener("mousedown", () => (isPressed = true), { signal });
  // The button may be released outside the document, so the window listens.
  window.addEventListener(
    "mouseup",
    () => {
      isPressed = false;
      // A click into a selection can collapse it only after this event.
      setTimeout(() => session.isMounted && updateSelectionToolbar(session));
    },
    { signal },
  );
}
