/*
 * Lets the user write and save a follow-up; the text and the saving itself belong to the
 * `followUps` object, so this form holds no state of its own.
 */
import { useId } from "react";
import { Button, GrowingTextArea, isComposing } from "@/core/ui";
import { useNotes } from "../state/NotesProvider";
import type { FollowUps } from "./useFollowUps";

/** Where a new thought on the note is written. */
export function FollowUpForm({ followUps }: { followUps: FollowUps }) {
  // `isSaving` is true only for this form's own request and turns the button's spinner and words
  // on. `isBusy` also covers a link being added, which locks the form without claiming that
  // something is being saved.
  const { draft, changeDraft, save, isSaving, isLoading, error } = followUps;
  const isBusy = useNotes((state) => state.followUpBusy);
  const heading = useId();
  return (
    <section aria-labelledby={heading} className="mt-5 border-line border-t pt-4">
      <h3 id={heading} className="font-medium text-base">
        写延伸记录
      </h3>
      <p className="mb-2 text-muted text-sm">基于原文，补充此刻的新想法、进展或反思。</p>
      <GrowingTextArea
        aria-label="延伸记录内容"
        placeholder="现在，你有了什么新的想法？"
        value={draft}
        // Not disabled: that would take the focus away, and with it a phone's keyboard.
        readOnly={isBusy}
        onChange={(event) => changeDraft(event.target.value)}
        onKeyDown={(event) => {
          // Enter alone makes a new line, and an Enter that belongs to an input method's
          // composition is passed over. The shortcut does not go through the button's `disabled`,
          // so it relies on `save` to refuse blank text, a running request, or connections that
          // are loading or failed.
          if (event.key !== "Enter" || !(event.metaKey || event.ctrlKey) || isComposing(event)) return;
          event.preventDefault();
          save();
        }}
        className="kit-field kit-text-area max-h-80 min-h-24 read-only:opacity-60"
      />
      <div className="mt-2 flex items-center justify-between gap-3">
        <span className="text-faint text-xs">{draft && "草稿已保留 · "}保存后成为独立记录</span>
        <Button
          kind="primary"
          busy={isSaving}
          disabled={!draft.trim() || isBusy || isLoading || error !== ""}
          onClick={save}
        >
          {isSaving ? "保存中…" : "保存新记录"}
        </Button>
      </div>
    </section>
  );
}
