import { useMemo } from "react";
import { classes } from "@/core/ui";
import { renderNoteMarkdown } from "./renderNoteMarkdown";
import "./note-text.css";

/** A note as its reader sees it. */
export function NoteText({ text, className }: { text: string; className?: string }) {
  const html = useMemo(() => renderNoteMarkdown(text), [text]);
  return (
    // biome-ignore lint/security/noDangerouslySetInnerHtml: the renderer escapes all that the note holds
    <div className={classes("note-text", className)} dangerouslySetInnerHTML={{ __html: html }} />
  );
}

/** The id of the note whose link a click or a key on a rendered note went to. */
export function linkedNoteId(target: EventTarget): number | undefined {
  const link = target instanceof Element ? target.closest<HTMLElement>("[data-note-link-id]") : null;
  return link ? Number(link.dataset.noteLinkId) : undefined;
}
