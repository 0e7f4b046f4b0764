/** Closer than the presses of somebody who goes on from one thing to the next. */
const DOUBLE_CLICK_MS = 400;
const CONTROLS = "a, button, input, label, select, summary, [role=option], [role=menuitem]";

function controlOf(click: MouseEvent) {
  // The first of the path also stands in the shadow root of a mail's body.
  const control = (click.composedPath()[0] as Element).closest<HTMLElement>(CONTROLS);
  // The browser sends a click on a label on to the control that it names.
  if (control instanceof HTMLLabelElement) return control.control;
  // Several elements may be one control, such as the days of a month, and one element several.
  return control?.dataset.control ?? control;
}

function refuse(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/**
 * The second half of a double click would hit whatever has come under the pointer since the first one, such as the button
 * of the next mail. Quick presses on one control all count.
 */
export function refuseStrayClicks() {
  let last: { control?: Element | string | null; time: number } = { time: Number.NEGATIVE_INFINITY };
  let isStray = false;

  // Before anybody else's listeners.
  window.addEventListener(
    "click",
    (event) => {
      // Pressed by a key or by the page itself.
      if (event.detail === 0) return;
      const control = controlOf(event);
      const isSecond = event.detail > 1 && event.timeStamp - last.time < DOUBLE_CLICK_MS;
      isStray = isSecond && control !== last.control;
      last = { control, time: event.timeStamp };
      if (isStray) refuse(event);
    },
    true,
  );
  window.addEventListener("dblclick", (event) => isStray && refuse(event), true);
}
