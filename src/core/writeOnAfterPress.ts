import { focusedIn } from "./ui/viewport";

const BUTTON = "button:not([role]), [role=button], summary";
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
  let button: Element | null = null;
  let isDown = false;
  let isFromText = false;
  const writeOn = () => text?.focus({ preventScroll: true });

  const listen = <Type extends keyof WindowEventMap>(
    type: Type,
    hear: (event: WindowEventMap[Type]) => void,
  ) => window.addEventListener(type, hear, true);

  listen("pointerdown", ({ target, pointerType }) => {
    const focused = focusedIn(document);
    const pressed = (target as Element).closest(BUTTON);
    isDown = true;
    // A finger would bring up the phone's keyboard.
    if (pointerType !== "mouse") button = null;
    isFromText = pointerType === "mouse" && pressed !== null && focused?.matches(TEXT) === true;
    if (isFromText) [text, button] = [focused as HTMLElement, pressed];
  });
  listen("pointerup", () => {
    isDown = false;
  });
  listen("mouseup", () => {
    // Some browsers focus no button, but what it stands in. What the press has opened keeps the focus.
    if (isFromText && document.activeElement?.contains(button)) writeOn();
  });
  // A menu that closes gives the focus to its button. Who works by keys wants it there.
  listen("focusin", ({ target, relatedTarget }) => {
    if (target === button && relatedTarget !== text && !isDown) writeOn();
  });
  listen("keydown", ({ key }) => {
    if (key === "Tab") button = null;
  });
}
