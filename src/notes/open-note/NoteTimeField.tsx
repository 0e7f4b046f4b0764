import { useState } from "react";
import { classes } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";

/** When the open note was written. A new time is stored as soon as the field is left. */
export function NoteTimeField({ className }: { className?: string }) {
  const store = useNotesStore();
  const createdAt = useNotes((state) => state.selectedNote?.created_at ?? "");
  const [value, setValue] = useState(() => createdAt.slice(0, 16).replace(" ", "T"));
  return (
    <input
      type="datetime-local"
      aria-label="笔记记录时间"
      value={value}
      onChange={(event) => setValue(event.target.value)}
      onBlur={() => store.changeNoteTime(value)}
      className={classes(
        "-mx-1.5 h-7 rounded-md bg-transparent px-1.5 text-muted text-sm tabular-nums hover:bg-hover max-md:h-11",
        className,
      )}
    />
  );
}
