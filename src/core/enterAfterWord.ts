import { Plugin } from "@tiptap/pm/state";
import { takeKeysAfterWord } from "./takeKeysAfterWord";

/** `takeKeysAfterWord` for the rich editors. */
export const enterAfterWord = new Plugin({
  view(view) {
    // Its types leave out what is the library's own.
    const { input } = view as unknown as { input: { compositionEndedAt: number } };
    const stop = takeKeysAfterWord(view.dom, () => {
      input.compositionEndedAt = 0;
    });
    return { destroy: stop };
  },
});
