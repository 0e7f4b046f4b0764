import { useState } from "react";
import { useWhenGone } from "@/core/saving";
import { MomentField } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";

/** When the open note was written. A new time is stored as soon as the field is left. */
export function NoteTimeField({ noteId }: { noteId: number }) {
  const store = useNotesStore();
  const time = useNotes((state) => state.selectedNote?.created_at.slice(0, 16).replace(" ", "T"));
  // Forgotten when the time changes elsewhere, so that leaving the field never brings an old one back.
  const [typed, setTyped] = useState<{ over?: string; value: string }>();
  const value = (typed && typed.over === time ? typed.value : time) ?? "";
  useWhenGone(() => {
    // Another note may have taken its place.
    if (typed && store.getState().selectedNote?.id === noteId) store.changeNoteTime(value);
  });
  return (
    <MomentField
      look="quiet"
      type="datetime-local"
      label="笔记记录时间"
      value={value}
      onChange={(next) => setTyped(next ? { over: time, value: next } : undefined)}
      onBlur={() => store.changeNoteTime(value)}
      className="-mx-2 h-7 w-fit text-muted text-sm"
    />
  );
}
