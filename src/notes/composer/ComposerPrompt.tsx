/*
 * Shows a button that opens the composer in a full-height sheet, with the store deciding whether
 * the sheet is open. The composer is mounted only while it is, but the draft lives in the store
 * and outlasts it.
 */
import { PenLine } from "lucide-react";
import { MobileSheet } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { NoteComposer } from "./NoteComposer";

/** Phones: the way into the composer, which has a sheet of its own. */
export function ComposerPrompt() {
  const store = useNotesStore();
  const isOpen = useNotes((state) => state.composerSheetOpen);
  // Not trimmed: a single space already counts as a draft to go on with.
  const hasDraft = useNotes((state) => state.draft !== "");
  return (
    <>
      <button
        type="button"
        onClick={() => store.openComposer()}
        className="flex h-12 w-full items-center gap-2.5 rounded-xl border border-line-strong bg-raised px-4 text-left text-lg text-muted active:bg-hover"
      >
        <PenLine size={16} className="text-accent" />
        {hasDraft ? "继续编辑草稿…" : "记下此刻的想法…"}
      </button>
      {isOpen && (
        <MobileSheet title="记一条" fullHeight onClose={store.closeComposerSheet}>
          <NoteComposer />
        </MobileSheet>
      )}
    </>
  );
}
