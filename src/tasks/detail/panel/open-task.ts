import type { TaskDraft } from "../../state/task-drafts";
import { createSideLists } from "../side-lists/side-lists";

/** Everything about one task that the panel shows, from its first opening until the page closes. */
export function createOpenTask(typed: TaskDraft, currentId: () => number) {
  /** The description as the editor last reported it. */
  let described = { markdown: "", html: "" };

  return {
    ...typed,
    currentId,
    lists: createSideLists(currentId),
    /** The task is opened, for the first time or again. */
    enter() {
      described = { markdown: "", html: "" };
      typed.scope.setState({ repeatScope: "single" });
    },
    describe(markdown: string, html: string) {
      described = { markdown, html };
      typed.draft.edit({ description: markdown });
    },
    descriptionHtml: () =>
      described.markdown === typed.draft.getState().form.description ? described.html : "",
  };
}

export type OpenTask = ReturnType<typeof createOpenTask>;
