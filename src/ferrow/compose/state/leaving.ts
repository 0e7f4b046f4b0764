import { useLayoutEffect, useState } from "react";
import { guardUnload } from "@/core/saving";
import { tellMissing, whenDraftsRestored } from "../../core/data/rescued-drafts";
import type { Composer } from "./createComposer";

/** Those on screen, and those that have gone with text that the server has not taken yet. */
const watched = new Set<Composer>();
const lastSaves = new Set<Promise<unknown>>();

guardUnload(() =>
  [...watched].some(({ saver, store }) => saver.hasUnsavedWork() || store.getState().isSending),
);

let isPageGone = false;
// A frame that is removed is not asked first.
addEventListener("pagehide", () => {
  isPageGone = true;
  for (const { saver } of watched) saver.saveWhileLeaving();
});
addEventListener("pageshow", () => {
  isPageGone = false;
});
// A page that goes is hidden after that.
document.addEventListener("visibilitychange", () => {
  if (document.hidden && !isPageGone) for (const { saver } of watched) saver.saveHidden();
});

/** Nobody sees the composer's own word of them any more. */
async function tellLostFiles({ attachments, saver, store }: Composer) {
  if (saver.hasEnded()) return;
  // The last save has tried the failed ones again.
  await attachments.whenSent();
  const { failedFiles } = store.getState();
  if (failedFiles.length > 0) tellMissing(failedFiles, "The upload failed.");
}

/** Gives what to call when the composer goes from the screen. `onRest` follows its last save. */
export function keepSafe(composer: Composer, onRest: () => void) {
  const { saver, attachments, store } = composer;
  for (const gone of watched) if (gone.saver.isOver()) watched.delete(gone);
  watched.add(composer);
  saver.setLeft(false);
  return () => {
    saver.setLeft(true);
    // A mail that is on its way is saved again only if it does not go.
    if (store.getState().isSending && !saver.hasEnded()) return;
    // The text first: a file may take its time.
    const lastSave = saver
      .save()
      .then(attachments.whenSent)
      .then(saver.save)
      .then(() => {
        lastSaves.delete(lastSave);
        if (saver.isOver()) watched.delete(composer);
        onRest();
        tellLostFiles(composer);
      });
    lastSaves.add(lastSave);
  };
}

/** A composer that follows another must not read a draft that is still being written. */
export function useDraftsAtRest() {
  const [isAtRest, setAtRest] = useState(false);
  useLayoutEffect(() => {
    Promise.all([whenDraftsRestored(), ...lastSaves]).then(() => setAtRest(true));
  }, []);
  return isAtRest;
}
