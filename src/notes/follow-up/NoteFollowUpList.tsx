/*
 * Lists notes with their time and full text, each as a button that opens the note in the store.
 */
import type { QuickNote } from "common/notes";
import { ArrowUpRight } from "lucide-react";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { noteTimestamp } from "./short-forms";

/**
 * Keeps the order it is given and renders an empty list for an empty array; a hint for that case
 * is the caller's part. The text is shown as plain text with its line breaks, not as rendered
 * Markdown, so no link inside can compete with the button around it.
 */
export function NoteFollowUpList({ notes }: { notes: QuickNote[] }) {
  const store = useNotesStore();
  const isBusy = useNotes((state) => state.followUpBusy);
  return (
    <ul className="divide-y divide-line">
      {notes.map((note) => (
        <li key={note.id} className="py-1">
          <button
            type="button"
            disabled={isBusy}
            onClick={() => store.openNote(note)}
            className="-mx-2 group block w-[calc(100%+16px)] rounded-md px-2 py-1.5 text-left transition-colors hover:bg-hover"
          >
            <span className="flex items-center justify-between text-faint text-xs tabular-nums">
              {noteTimestamp(note)}
              <ArrowUpRight
                size={14}
                className="opacity-60 group-hover:text-accent group-hover:opacity-100"
              />
            </span>
            <span className="wrap-anywhere mt-0.5 block whitespace-pre-line">{note.content || "空记录"}</span>
          </button>
        </li>
      ))}
    </ul>
  );
}
