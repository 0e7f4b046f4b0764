import type { Todo } from "common/tasks";
import { isToday } from "date-fns";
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
    /** The task is opened, for the first time or again. Gives what to do when it is left. */
    enter({ revision, repeat_index, created_at }: Todo) {
      described = { markdown: "", html: "" };
      // What is set along with the first repeat of a task belongs to its series.
      const { repeat_rule } = typed.draft.getState().form;
      // So does what one that was typed with its repeat gets first, that day.
      const isJustMade = revision === 1 && repeat_index === 1 && isToday(created_at);
      typed.scope.setState({ repeatScope: repeat_rule && !isJustMade ? "single" : "series" });
      if (!repeat_rule || !isJustMade) return undefined;
      const stop = typed.draft.subscribe(({ form }, before) => {
        if (form.due_date === before.form.due_date) return;
        // Put off, it goes alone, like any other.
        typed.scope.setState({ repeatScope: "single" });
        stop();
      });
      return stop;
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
