import { type ClipboardEvent, type DragEvent, type RefObject, useEffect } from "react";
import { toast } from "sonner";
import { isComposing } from "@/core/ui/composition";
import { useHotkey } from "../keys/hotkeys";
import { filesWord, INLINE_IMAGE_TYPES } from "./files/file-texts";
import type { Composer } from "./state/createComposer";

/** From inside the composer, or from anywhere in its dialog, unless a layer lies above it. */
function isForComposer(composer: HTMLElement | null) {
  if (!composer) return false;
  if (!composer.contains(document.activeElement) && !composer.closest("[role=dialog]")) return false;
  const layers = document.querySelectorAll("[role=menu], [role=listbox], [role=dialog], [role=alertdialog]");
  return [...layers].every((layer) => layer.contains(composer));
}

/** Escape closes the composer, and Ctrl+Enter sends from wherever one is in it. */
export function useComposerKeys(frame: RefObject<HTMLElement | null>, { close, send }: Composer) {
  const sendFromHere = (event: KeyboardEvent) => {
    if (!isForComposer(frame.current)) return;
    event.preventDefault();
    if (!event.repeat) send();
  };
  useHotkey("mod+Enter", sendFromHere, { scope: "global", inFields: true });

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      if (event.key !== "Escape" || isComposing(event) || !isForComposer(frame.current)) return;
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
