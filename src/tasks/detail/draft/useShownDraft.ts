import { useEffect } from "react";
import { guardUnload, onPageHidden } from "@/core/saving";
import { useToast } from "@/core/ui";
import { type Draft, isGone } from "./draft";
import type { Texts } from "./kept-texts";

/** Saves what is left of a draft when it is opened, when it is left, and when the page is hidden or closed. */
export function useShownDraft<Entity, Form extends Texts>(
  draft: Draft<Entity, Form> | undefined,
  failureOnLeaving: string,
) {
  const toast = useToast();
  useEffect(() => {
    if (!draft) return;
    draft.flush();
    const stopGuarding = guardUnload(() => {
      if (draft.isSaved()) return false;
      draft.flush();
      return true;
    });
    const stopWatching = onPageHidden(draft.flush);
    return () => {
      stopGuarding();
      stopWatching();
      draft.leave().catch((error) => {
        if (!isGone(error)) toast.error(failureOnLeaving);
      });
    };
  }, [draft, toast, failureOnLeaving]);
}
