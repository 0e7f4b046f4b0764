import type { QuickNote } from "common/notes";
import { cutText } from "common/text";
import type { KeyboardEvent, MouseEvent } from "react";
import { classes } from "@/core/ui";
import { NoteText } from "../markdown/NoteText";
import { useNotesStore } from "../state/NotesProvider";

interface OpenableNoteProps {
  note: QuickNote;
  className?: string;
}

/** A note as its reader sees it. A press opens it; the links inside lead where they lead. */
export function OpenableNote({ note, className }: OpenableNoteProps) {
  const store = useNotesStore();
  const { content } = note;

  function press(event: MouseEvent) {
    const isOnLink = (event.target as Element).closest("a, button") !== null;
    if (!isOnLink && !hasSelection(event.currentTarget)) store.openNote(note);
  }

  function pressKey(event: KeyboardEvent) {
    if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return;
    event.preventDefault();
    store.openNote(note);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a button element may hold neither links nor paragraphs
    <div
      role="button"
      tabIndex={0}
      aria-label={`打开随手记 ${cutText(content, 32) || "空记录"}`}
      onClick={press}
      onKeyDown={pressKey}
      className={classes("-mx-2 cursor-pointer rounded-md px-2", className)}
    >
      <NoteText text={content} />
    </div>
  );
}

/** Who marks text with the mouse wants to copy it, not to open the note. */
function hasSelection(element: Element) {
  const selection = getSelection();
  return selection !== null && !selection.isCollapsed && selection.containsNode(element, true);
}
