/** Closer than the presses of somebody who goes on from one thing to the next. */
const DOUBLE_CLICK_MS = 400;
const CONTROLS = "a,button,input,label,[role=option],[role=menuitem]";

function controlOf(click: Event) {
  // The first of the path also stands in the shadow root of a mail's body.
  const found = (click.composedPath()[0] as Element).closest<HTMLLabelElement>(CONTROLS);
  // The browser sends a click on a label on to the control that it names. Several elements may be one control, such as
  // the days of a month, and one element several.
  return found && (found.control ?? found.dataset.control ?? found);
}

/**
 * The second half of a double click would hit whatever has come under the pointer since the first one, such as the button
 * of the next mail. Quick presses on one control all count.
 */
export function refuseStrayClicks() {
  let last: Element | string | null;
  let lastAt = 0;
  let isStray = false;

  function look(event: MouseEvent) {
    // Pressed by a key or by the page itself.
    if (!event.detail) return;
    if (event.type === "click") {
      const control = controlOf(event);
      isStray = event.detail > 1 && event.timeStamp - lastAt < DOUBLE_CLICK_MS && control !== last;
      last = control;
      lastAt = event.timeStamp;
    }
    if (!isStray) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  // Before anybody else's listeners.
  for (const type of ["click", "dblclick"] as const) window.addEventListener(type, look, true);
}
