import { useLayoutEffect, useRef } from "react";
import { isComposing } from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";

export function TitleField({ noteId }: { noteId: number }) {
  const store = useCloudNotesStore();
  const title = useCloudNotes((state) => state.draft.title);
  const field = useRef<HTMLTextAreaElement>(null);
  // Before the next key comes.
  useLayoutEffect(() => {
    if (store.getState().untitledNoteId !== noteId) return;
    store.setState({ untitledNoteId: null });
    field.current?.focus();
    field.current?.select();
  }, [store, noteId]);

  return (
    // A text area, so that a long title wraps.
    <textarea
      ref={field}
      rows={1}
      aria-label="笔记名称"
      placeholder="无标题"
      className="field-sizing-content mt-4 mb-2 block w-full shrink-0 resize-none bg-transparent font-semibold text-[26px]! leading-9 outline-none placeholder:text-faint md:mt-8"
      value={title}
      onChange={({ target }) =>
        store.changeCloudDraft({ title: target.value.replace(/[\r\n]+/g, " ") }, noteId)
      }
      onBlur={() => store.requestCloudSave(noteId)}
      onKeyDown={(event) => {
        if (event.key !== "Enter" || isComposing(event)) return;
        event.preventDefault();
        const source = event.currentTarget.closest("section")?.querySelectorAll("textarea")[1];
        (document.getElementById("cloud-note-rich-editor") ?? source)?.focus();
      }}
    />
  );
}
