import { usePaneWidth } from "@/core/ui";
import { useCloudNotes } from "./state/CloudNotesProvider";

/** In px, as `CloudNoteOutline` is drawn. */
const OUTLINE_WIDTH = 240;

/** One of the panes before the text. With both there, an outline behind the text would leave it no room. */
export function useNotesPane(options: Parameters<typeof usePaneWidth>[0]) {
  const hasOutline = useCloudNotes((state) => state.notebookPaneOpen && state.outlineOpen);
  return usePaneWidth({ ...options, alsoBeside: hasOutline ? OUTLINE_WIDTH : 0 });
}
