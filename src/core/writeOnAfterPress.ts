import { focusedIn } from "./ui/viewport";

/** Not what has text to mark, such as a note that opens by a press. */
const BUTTON = "button:not([role]), summary";
/** Not what chooses from a list, which would open again, nor what searches: there one goes on with what was found. */
const TEXT =
  "textarea:not([role]), [contenteditable=true], input:not([role], [list]):is(:not([type]), [type=text], [type=email], [type=url], [type=tel], [type=password], [type=number])";

/**
 * Whoever presses a button with the mouse while writing goes on writing. The press takes the focus, since many fields take
 * over what was typed when they are left. The release gives it back, before the click: what that opens finds the text as
 * the place to return to.
 */
export function writeOnAfterPress() {
  let text: HTMLElement | null = null;
  let button: HTMLElement | null = null;
  let isDown = false;
  let isFromText = false;
  let lastFocused: Element | null = null;
  const writeOn = () => text?.focus({ preventScroll: true });

  const listen = <Type extends keyof WindowEventMap>(
    type: Type,
    hear: (event: WindowEventMap[Type]) => void,
  ) => window.addEventListener(type, hear, true);

  listen("pointerdown", ({ target, pointerType }) => {
    // A panel of the page around this frame has taken the focus from what had it here.
    const isBesidePanel = frameElement?.ownerDocument.activeElement?.matches("[data-popover]");
    const holder = isBesidePanel ? lastFocused : focusedIn(document);
    // What the last press has opened took the focus from the text of a frame, whose keys it would not hear.
    const isBeside = holder?.matches("[data-popover]") && !holder.contains(target as Node);
    const focused = isFromText && isBeside ? text : holder;
    const isWriting = focused?.matches(TEXT) === true;
    // A finger would bring up the phone's keyboard. Outside its search, one goes on with what was found.
    const canWriteOn =
      pointerType === "mouse" && focused?.closest("search")?.contains(target as Node) !== false;
    isDown = true;
    // A press on anything else leaves the text for good.
    if (isWriting || !canWriteOn) {
      text = focused as HTMLElement;
      button = canWriteOn ? (target as Element).closest<HTMLElement>(BUTTON) : null;
    }
    isFromText = isWriting && button !== null;
  });
  listen("pointerup", () => {
    isDown = false;
  });
  listen("mouseup", () => {
    // Some browsers focus no button, but what it stands in. What the press has opened keeps the focus.
    if (isFromText && document.activeElement?.contains(button)) writeOn();
  });
  listen("click", ({ target }) => {
    if (!button?.contains(target as Node)) return;
    // The button keeps the focus when it has put the text away, as a row does that opens another record.
    setTimeout(() => {
      const isFree = [text, document.body].includes(document.activeElement as HTMLElement);
      if (isFree && !text?.checkVisibility()) button?.focus({ preventScroll: true });
    });
  });
  // A menu that closes gives the focus to its button. Who works by keys wants it there.
  listen("focusin", ({ target, relatedTarget }) => {
    if (target === button && relatedTarget !== text && !isDown) writeOn();
  });
  listen("focusout", ({ target }) => {
    lastFocused = target as Element;
  });
  listen("keydown", ({ key }) => {
    if (key === "Tab") button = null;
  });
}
