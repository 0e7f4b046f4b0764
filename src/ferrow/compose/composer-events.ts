import { type ClipboardEvent, type DragEvent, type RefObject, useEffect } from "react";
import { toast } from "sonner";
import { isComposing } from "@/core/ui/composition";
import { filesWord, INLINE_IMAGE_TYPES } from "./files/file-texts";
import type { Composer } from "./state/createComposer";

/** Escape closes the composer from inside it, or from anywhere in its dialog, unless a layer lies above it. */
export function useEscape(frame: RefObject<HTMLElement | null>, close: () => void) {
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      const composer = frame.current;
      if (event.key !== "Escape" || isComposing(event) || !composer) return;
      if (!composer.contains(document.activeElement) && !composer.closest("[role=dialog]")) return;
      const layers = document.querySelectorAll(
        "[role=menu], [role=listbox], [role=dialog], [role=alertdialog]",
      );
      if ([...layers].some((layer) => !layer.contains(composer))) return;
      event.preventDefault();
      event.stopPropagation();
      close();
    }
    // On the window, to come before the dialog's own listener on the document.
    window.addEventListener("keydown", onKeyDown, true);
    return () => window.removeEventListener("keydown", onKeyDown, true);
  }, [frame, close]);
}

/** Files that are pasted or dropped become attachments, but for pictures that land in the text. */
export function fileHandlers({ attachments }: Composer) {
  function take(event: ClipboardEvent | DragEvent, { files: [...files] }: DataTransfer) {
    const target = event.target as Element;
    const arePictures = files.every(({ type }) => INLINE_IMAGE_TYPES.includes(type));
    if (files.length === 0 || !event.currentTarget.contains(target)) return;
    if (arePictures && target.closest(".composer-text[contenteditable=true]")) return;
    event.preventDefault();
    event.stopPropagation();
    if (attachments.add(files)) toast.success(`${files.length} ${filesWord(files.length)} attached`);
  }
  return {
    onPasteCapture: (event: ClipboardEvent) => take(event, event.clipboardData),
    onDropCapture: (event: DragEvent) => take(event, event.dataTransfer),
    onDragOver(event: DragEvent) {
      if (event.dataTransfer.types.includes("Files")) event.preventDefault();
    },
  };
}
