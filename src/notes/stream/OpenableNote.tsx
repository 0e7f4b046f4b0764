import type { QuickNote } from "common/notes";
import { cutText } from "common/text";
import { wordsOf } from "common/typed-markup";
import { type KeyboardEvent, type MouseEvent, useLayoutEffect, useRef, useState } from "react";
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
  const body = useRef<HTMLDivElement>(null);
  // A button would hide the links inside it from screen readers.
  const [holdsLinks, setHoldsLinks] = useState(false);
  useLayoutEffect(
    () => setHoldsLinks(Boolean(content && body.current?.querySelector("a, button, [tabindex]"))),
    [content],
  );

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
    // biome-ignore lint/a11y/noStaticElementInteractions: it has one of two roles
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles take a name
    <div
      ref={body}
      role={holdsLinks ? "group" : "button"}
      tabIndex={0}
      aria-label={`打开随手记 ${cutText(wordsOf(content), 32) || "空记录"}`}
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
