import { useEffect } from "react";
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
    // Also how an update asks before it reloads the page.
    const keepPage = (event: BeforeUnloadEvent) => {
      if (draft.isSaved()) return;
      event.preventDefault();
      draft.flush();
    };
    const saveInBackground = () => {
      if (document.hidden) draft.flush();
    };
    draft.flush();
    window.addEventListener("beforeunload", keepPage);
    document.addEventListener("visibilitychange", saveInBackground);
    return () => {
      window.removeEventListener("beforeunload", keepPage);
      document.removeEventListener("visibilitychange", saveInBackground);
      const warn = () => toast.error(failureOnLeaving);
      draft.leave().then(
        () => draft.isUndecided() && warn(),
        (error) => isGone(error) || warn(),
      );
    };
  }, [draft, toast, failureOnLeaving]);
}
