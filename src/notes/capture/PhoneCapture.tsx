/*
 * Connects the capture hook to the notes store and draws nothing itself. Transcripts go through
 * the stored draft first and then into the store, while the hook's listening state is copied to
 * recognizing for the composer to show.
 */
import { useEffect } from "react";
import { useAuth } from "@/core/session";
import { useNotesStore } from "../state/NotesProvider";
import { draftKey } from "../state/stored-draft";
import { mergeTranscriptIntoDraft } from "./mergeTranscriptIntoDraft";
import { useQuickNoteCapture } from "./useQuickNoteCapture";

/** Lets the phone's home screen write into the composer. */
export function PhoneCapture() {
  const store = useNotesStore();
  const { sessionVerified } = useAuth();
  const { userId } = store.getState();
  const recognizing = useQuickNoteCapture({
    userId,
    sessionVerified,
    openComposer: store.openComposer,
    // Reads the draft from the store at call time, since the user may have typed while the phone
    // listened. A false result leaves the draft untouched.
    applyTranscript(transcript) {
      const { text, applied } = mergeTranscriptIntoDraft(
        draftKey(userId),
        store.getState().draft,
        transcript,
      );
      if (applied) store.changeDraft(text);
      return applied;
    },
  });
  useEffect(() => store.setState({ recognizing }), [store, recognizing]);
  return null;
}
