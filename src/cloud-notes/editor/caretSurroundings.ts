/*
 * Computes decorations that give the class "near-caret" to top-level blocks around the two ends of
 * the selection. They follow from the editor state alone, so nothing is stored or has to be
 * cleared.
 */
import { Extension } from "@tiptap/core";
import { Plugin } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";

/** Marks the blocks at both ends of the selection and their neighbours, for the sake of `note-page.css`. */
export const caretSurroundings = Extension.create({
  name: "caretSurroundings",
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        decorations({ doc, selection: { $from, $to } }) {
          // A caret in block 4 gives 3, 4 and 5. A selection from block 2 to 9 gives 1 to 3 and 8
          // to 10, without the middle.
          const indexes = new Set(
            [$from, $to].flatMap((end) => [-1, 0, 1].map((step) => end.index(0) + step)),
          );
          const blocks = [...indexes].flatMap((index) => {
            // An index before the first or behind the last block finds none and is passed over.
            const block = doc.maybeChild(index);
            const from = block ? $from.posAtIndex(index, 0) : 0;
            return block ? Decoration.node(from, from + block.nodeSize, { class: "near-caret" }) : [];
          });
          return DecorationSet.create(doc, blocks);
        },
      },
    }),
  ],
});
