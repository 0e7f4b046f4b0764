/** More than any mail needs. */
const AMPLE_WIDTH = "4000px";

const hidesSides = (box: HTMLElement) => /hidden|clip/.test(getComputedStyle(box).overflowX);

/** Those that would cut nothing if only the reader were wide enough. */
function wholeIfAmple(boxes: HTMLElement[], mail: HTMLElement) {
  const { minHeight } = mail.style;
  // A wide mail is low, and the page would lose the place to which it is scrolled.
  Object.assign(mail.style, { minWidth: AMPLE_WIDTH, minHeight: `${mail.offsetHeight}px` });
  const whole = boxes.filter(({ scrollWidth, clientWidth }) => scrollWidth <= clientWidth);
  Object.assign(mail.style, { minWidth: "", minHeight });
  return whole;
}

/** A name that is too long is text, and no box of its own. */
const cutsBox = (box: HTMLElement) =>
  box.scrollWidth > box.clientWidth &&
  [...box.querySelectorAll<HTMLElement>("*")].some(
    (inner) => inner.offsetWidth > box.clientWidth && getComputedStyle(inner).display !== "inline",
  );

/**
 * What a sender cuts on purpose stays cut. A page that hides what is too wide for it has cut nothing there, but would in
 * a reader that is narrower than its tables: then the mail is scrolled, as a whole.
 */
export function uncoverWideBoxes(mail: HTMLElement) {
  const hiding = [...(mail.shadowRoot ?? mail).querySelectorAll<HTMLElement>("*")].filter(hidesSides);
  if (hiding.length === 0) return;
  // The inner ones first: what they let out may be cut by those around them.
  for (const box of wholeIfAmple(hiding, mail).reverse()) {
    if (!cutsBox(box)) continue;
    // Its height still hides what the sender has folded away, and holds what floats in it.
    if (getComputedStyle(box).display === "block") box.style.setProperty("display", "flow-root", "important");
    box.style.setProperty("overflow", "visible clip", "important");
  }
}
