/*
 * Edits the title of a note in a growing text area: each change goes into the draft in the store,
 * and leaving the field asks for a save. A note that the store marks as untitled gets the focus
 * once, with its title selected, and Enter leads on to the body.
 */
import { useLayoutEffect, useRef } from "react";
import { GrowingTextArea, isComposing } from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";

export function TitleField({ noteId }: { noteId: number }) {
  const store = useCloudNotesStore();
  const title = useCloudNotes((state) => state.draft.title);
  const field = useRef<HTMLTextAreaElement>(null);
  // Before the next key comes.
  useLayoutEffect(() => {
    // The mark is cleared before the focus moves, so a later run of this effect does not take the
    // focus again.
    if (store.getState().untitledNoteId !== noteId) return;
    store.setState({ untitledNoteId: null });
    field.current?.focus();
    field.current?.select();
  }, [store, noteId]);

  return (
    <GrowingTextArea
      ref={field}
      aria-label="笔记名称"
      placeholder="无标题"
      boxClassName="mt-4 mb-2 shrink-0 md:mt-8"
      className="overflow-hidden bg-transparent font-semibold text-[26px]! leading-9 outline-none placeholder:text-faint"
      value={title}
      onChange={({ target }) =>
        store.changeCloudDraft({ title: target.value.replace(/[\r\n]+/g, " ") }, noteId)
      }
      onBlur={() => store.requestCloudSave(noteId)}
      onKeyDown={(event) => {
        // An Enter that only confirms the candidate of an input method stays in the field.
        if (event.key !== "Enter" || isComposing(event)) return;
        event.preventDefault();
        // The title is a text area itself, so the source editor is sought as the second one, and
        // used when no rich editor is in the page.
        const source = event.currentTarget.closest("section")?.querySelectorAll("textarea")[1];
        (document.getElementById("cloud-note-rich-editor") ?? source)?.focus();
      }}
    />
  );
}
