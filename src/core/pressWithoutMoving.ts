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
  const position = positionAt(view, press);
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  pressed = press;
  function release() {
    pressed = undefined;
    listening.abort();
  }
  window.addEventListener(
    "mousemove",
    (event) => {
      if (!event.buttons) return release();
      pressed = event;
      const isSlip = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) < SLIP;
      if (isSlip && positionAt(view, press) !== position) event.stopPropagation();
    },
    options,
  );
  // A browser's own menu may keep the release for itself.
  for (const type of ["mousedown", "mouseup", "contextmenu", "keydown"] as const)
    window.addEventListener(type, release, options);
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
