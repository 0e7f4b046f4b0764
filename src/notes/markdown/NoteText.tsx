import { type MouseEvent, useMemo } from "react";
import { classes } from "@/core/ui";
import { useNotesStore } from "../state/NotesProvider";
import { renderNoteMarkdown } from "./renderNoteMarkdown";
import "./note-text.css";

/** A note as its reader sees it. A press on a link to another note opens that one. */
export function NoteText({ text, className }: { text: string; className?: string }) {
  const store = useNotesStore();
  const html = useMemo(() => ({ __html: renderNoteMarkdown(text) }), [text]);

  function followLink({ target }: MouseEvent) {
    const link = (target as Element).closest<HTMLElement>("[data-note-link-id]");
    if (link) store.openLinkedNote(Number(link.dataset.noteLinkId));
  }

  if (!text.trim()) return <p className={classes("text-faint", className)}>空记录</p>;
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a link answers its keys by a click
    // biome-ignore lint/a11y/noStaticElementInteractions: only the links inside are pressed
    <div
      className={classes("note-text", className)}
      onClick={followLink}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the renderer escapes all that the note holds
      dangerouslySetInnerHTML={html}
    />
  );
}
