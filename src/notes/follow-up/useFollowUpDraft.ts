import { difference } from "common/difference";
import { newId } from "common/new-id";
import { useEffect, useState } from "react";
import { localStore, onOtherTabWrite } from "@/core/storage";
import { useNotesStore } from "../state/NotesProvider";

/** The follow-up that is being written on a note. `place` is its key in the browser's storage. */
export function useFollowUpDraft(place: string) {
  const store = useNotesStore();
  const [draft, setDraft] = useState(() => localStore.read(place) ?? "");
  const keyPlace = `${place}:key`;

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
      // Written anew, it is another note than the one that the server may have.
      if (difference(draft, text).removed === draft) localStore.remove(keyPlace);
      setDraft(text);
      store.setState({ followUpAtRisk: !localStore.write(place, text || null) });
    },
    /** Under which the draft is sent, however often it takes, also after a reload or with words added. */
    sendingKey() {
      const key = localStore.read(keyPlace) ?? newId();
      localStore.write(keyPlace, key);
      return key;
    },
    /** What has been typed since the note was left and opened again stays. */
    clearDraft(saved: string) {
      setDraft("");
      localStore.remove(keyPlace);
      // A storage without room has an older state of it.
      if (store.getState().followUpAtRisk || localStore.read(place)?.trim() === saved)
        localStore.remove(place);
      store.setState({ followUpAtRisk: false });
    },
  };
}
