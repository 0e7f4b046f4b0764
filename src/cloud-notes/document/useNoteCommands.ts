/*
 * Bundles the store, some of its flags and the commands on the open note for the menus. The flags
 * are subscriptions, so their component draws again when one changes, while a download reads the
 * draft only at the moment of the call.
 */
import { useToast } from "@/core/ui";
import { downloadCloudNoteFile } from "../download/downloadCloudNoteFile";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";

/** What the more-menu and the phone's sheet have in common. */
export function useNoteCommands() {
  const store = useCloudNotesStore();
  const toast = useToast();
  const isPreview = useCloudNotes((state) => state.previewMode);
  const isSource = useCloudNotes((state) => state.editorMode === "source");
  return {
    store,
    isPreview,
    isSource,
    isCollecting: useCloudNotes((state) => state.collectingKnowledge),
    isDownloading: useCloudNotes((state) => state.downloadingNote),
    togglePreview: () => store.setState({ previewMode: !isPreview }),
    toggleSource: () => store.setState({ editorMode: isSource ? "rich" : "source" }),
    async download() {
      // No `finally` is needed for the reset, as `downloadCloudNoteFile` reports a failed download
      // in a toast instead of throwing.
      store.setState({ downloadingNote: true });
      await downloadCloudNoteFile(store.getState().draft, toast);
      store.setState({ downloadingNote: false });
    },
  };
}
