import { Extension, type RawCommands } from "@tiptap/core";
import { selectNodeBackward, selectNodeForward } from "@tiptap/pm/commands";
import { type Command, NodeSelection, Plugin, Selection } from "@tiptap/pm/state";
import { CellSelection, handlePaste } from "@tiptap/pm/tables";

/** What a deletion does beside a block that it can't join: it selects the block. Beside a table it only stops. */
const exceptTables =
  (select: Command): RawCommands["selectNodeForward"] =>
  () =>
  ({ state, dispatch, tr }) => {
    const { selection } = tr;
    const isSelected = select(state, dispatch);
    const now = tr.selection;
    if (now instanceof NodeSelection && now.node.type.name === "table") tr.setSelection(selection);
    return isSelected;
  };

/** Only the writer selects cells: the next letter takes the place of all that they hold. */
export const unselectedCells = Extension.create({
  name: "unselectedCells",
  addCommands: () => ({
    selectNodeBackward: exceptTables(selectNodeBackward),
    selectNodeForward: exceptTables(selectNodeForward),
  }),
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handlePaste(view, event, slice) {
          if (!handlePaste(view, event, slice)) return false;
          const { selection, tr } = view.state;
          // The end of selected cells is that of the last one.
          if (selection instanceof CellSelection)
            view.dispatch(tr.setSelection(Selection.near(selection.$to, -1)).scrollIntoView());
          return true;
        },
      },
    }),
  ],
});
