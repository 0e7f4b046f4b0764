import { Plugin } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

/** How far, in px, the mouse slips in a hand that means one place. */
const SLIP = 8;
/** With the mouse as near to the end of what is in sight, a selection goes on beyond it. */
const EDGE = 8;

/** Where the mouse is while it is pressed. */
let pressed: MouseEvent | undefined;

const positionAt = (view: EditorView, { clientX, clientY }: MouseEvent) =>
  view.posAtCoords({ left: clientX, top: clientY })?.pos;

const isAtEdge = ({ dom }: EditorView, { clientX, clientY }: MouseEvent) =>
  [-EDGE, EDGE].some((step) => !dom.contains(document.elementFromPoint(clientX, clientY + step)));

function follow(view: EditorView, press: MouseEvent) {
  // The edge of a column is on its way.
  if (view.dom.matches(".resize-cursor")) return;
  const position = positionAt(view, press);
  const listening = new AbortController();
  const { signal } = listening;
  let isSlip = true;
  pressed = press;
  function release() {
    pressed = undefined;
    listening.abort();
  }
  function move(event: MouseEvent) {
    if (!event.buttons) return release();
    pressed = event;
    isSlip &&= Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) < SLIP;
    if (isSlip && positionAt(view, press) !== position) event.stopPropagation();
  }
  window.addEventListener("mousemove", move, { capture: true, signal });
  window.addEventListener("wheel", () => (isSlip = false), { passive: true, signal });
  // Behind the editor's own listener, which may select once more.
  window.addEventListener("mouseup", release, { signal });
  // A browser's own menu may keep the release for itself.
  for (const type of ["mousedown", "contextmenu", "keydown"] as const)
    window.addEventListener(type, release, { capture: true, signal });
}

/**
 * For the rich editors. With each movement of a pressed mouse they select from where the press began to what is under it
 * by now. When the text has moved meanwhile, that holds whole paragraphs, and the next letter takes their place.
 */
export const pressWithoutMoving = new Plugin({
  props: {
    handleDOMEvents: { mousedown: follow },
    handleScrollToSelection: (view) => pressed !== undefined && !isAtEdge(view, pressed),
  },
});
