import type { Todo } from "common/tasks";
import { isPast, isToday } from "date-fns";
import type { TaskDraft } from "../../state/task-drafts";
import type { Schedule } from "../schedule/schedule";
import { createSideLists } from "../side-lists/side-lists";

/** Everything about one task that the panel shows, from its first opening until the page closes. */
export function createOpenTask(typed: TaskDraft, currentId: () => number) {
  /** The description as the editor last reported it. */
  let described = { markdown: "", html: "" };
  /** The scope follows from how the task was made, and nobody has decided on it yet. */
  let isAssumed = false;
  let isPutOff = false;

  /** Put off, it goes alone, like any other. */
  function goAlone() {
    if (!isAssumed) return;
    typed.scope.setState({ repeatScope: "single" });
    isAssumed = false;
    isPutOff = true;
  }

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
      const isJustMade = !isPutOff && revision === 1 && repeat_index === 1 && isToday(created_at);
      typed.scope.setState({ repeatScope: repeat_rule && !isJustMade ? "single" : "series" });
      isAssumed = repeat_rule !== "" && isJustMade;
      return typed.draft.subscribe(({ form }, before) => {
        if (form.due_date !== before.form.due_date) goAlone();
      });
    },
    /** Whoever opens the choice of the scope has decided, also by leaving it as it is. */
    decideScope() {
      isAssumed = false;
    },
    /** A button puts off an hour that has come, while one that is typed corrects the series. */
    plan(schedule: Partial<Schedule>) {
      const { due_date, due_time } = typed.draft.getState().form;
      if (isAssumed && schedule.due_time !== due_time && isPast(`${due_date}T${due_time}`)) {
        // What was set before is still for the series. While it waits, all goes the same way.
        typed.draft.flush();
        if (navigator.onLine && typed.draft.getState().saveState !== "dirty") goAlone();
      }
      typed.draft.edit(schedule);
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
