import { useEffect, useState } from "react";
import { localStore, onOtherTabWrite } from "@/core/storage";

/** The follow-up that is being written on a note. `place` is its key in the browser's storage. */
export function useFollowUpDraft(place: string) {
  const [draft, setDraft] = useState(() => localStore.read(place) ?? "");

  // Another tab that shows the same text must not save it a second time, nor write an old one over it.
  useEffect(
    () =>
      onOtherTabWrite(({ key, oldValue, newValue }) => {
        if (key === place) setDraft((known) => (known === (oldValue ?? "") ? (newValue ?? "") : known));
      }),
    [place],
  );

  return {
    draft,
    changeDraft(text: string) {
      setDraft(text);
      localStore.write(place, text || null);
    },
    /** What has been typed since the note was left and opened again stays. */
    clearDraft(saved: string) {
      setDraft("");
      if (localStore.read(place)?.trim() === saved) localStore.remove(place);
    },
  };
}
