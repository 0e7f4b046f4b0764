import { Plugin } from "@tiptap/pm/state";

/** In px. A hand that holds the mouse still moves it by less. */
const STILL = 4;

let pressed: MouseEvent | undefined;
const release = () => {
  pressed = undefined;
};

/**
 * For the rich editors: a press that hardly moves only sets the caret. With each movement the editor selects from where
 * the press began to what is under the mouse by now. When the text has moved meanwhile, that holds whole paragraphs, and
 * the next letter takes their place.
 */
export const pressWithoutMoving = new Plugin({
  props: {
    handleDOMEvents: {
      mousedown(_view, event) {
        pressed = event;
        window.addEventListener("mouseup", release, { once: true });
      },
      mousemove(_view, event) {
        if (!pressed) return;
        if (Math.hypot(event.clientX - pressed.clientX, event.clientY - pressed.clientY) < STILL)
          event.stopPropagation();
        else release();
      },
    },
    // A second click is aimed at what stood there.
    handleScrollToSelection: () => pressed !== undefined,
  },
});
