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
      // What is set along with the first repeat of a task belongs to its series.
      const { repeat_rule } = typed.draft.getState().form;
      typed.scope.setState({ repeatScope: repeat_rule ? "single" : "series" });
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
