/*
 * Turns the state of an event draft into notices with actions. It listens to two stores of the
 * draft, one for the kept form with its conflicts and one for trouble with storing, and the
 * buttons call back into the draft.
 */
import { useStore } from "zustand";
import { useAction } from "@/core/async";
import { ChangedElsewhere } from "@/core/saving/ChangedElsewhere";
import { Button, Notice } from "@/core/ui";
import type { EventDraft } from "./event-draft";

/** What keeps the changes of an event from being stored, and what the user can do about it. */
export function EventNotices({ draft, onClose }: { draft: EventDraft; onClose(): void }) {
  const { changedTwice, refusals } = useStore(draft.kept);
  const trouble = useStore(draft.trouble, (state) => state.trouble);
  const { run, isBusy } = useAction();

  // The draft is told to forget first, because closing can unmount the panel, whose cleanup calls
  // leave on the same draft.
  function giveUp() {
    draft.forget();
    onClose();
  }

  // A deleted event returns early, so neither the retry nor the choice between versions is offered
  // for it.
  if (trouble === "deleted")
    return (
      <Notice tone="warning" className="rounded-none px-5" title="这个日程已在另一设备或窗口删除">
        <p>这里的内容还在，可以用它重新创建日程。</p>
        <div className="mt-2.5 flex flex-wrap gap-2">
          <Button busy={isBusy} onClick={() => run(draft.remake)}>
            重新创建
          </Button>
          <Button disabled={isBusy} onClick={giveUp}>
            放弃
          </Button>
        </div>
      </Notice>
    );
  return (
    <>
      {trouble === "unsaved" && (
        <Notice tone="danger" className="rounded-none px-5" onRetry={draft.flush}>
          修改尚未保存
        </Notice>
      )}
      {changedTwice.length > 0 && (
        <div className="shrink-0 px-3 pt-3">
          <ChangedElsewhere
            form={{ changedTwice, refusals, keepOwn: draft.keepOwn, takeTheirs: draft.takeTheirs }}
          />
        </div>
      )}
    </>
  );
}
