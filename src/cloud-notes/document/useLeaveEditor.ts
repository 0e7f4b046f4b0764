import { useCloudNotesStore } from "../state/CloudNotesProvider";

/** The phone's way back to the list. */
export function useLeaveEditor() {
  const { leaveMobileEditor } = useCloudNotesStore();
  return () => {
    // Notebook and tags hand over what was typed when their field is left, which a back gesture does not do.
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
    return leaveMobileEditor();
  };
}
