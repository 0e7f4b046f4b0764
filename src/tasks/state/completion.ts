import type { Todo } from "common/tasks";
import { afterPaint } from "@/core/afterPaint";
import { playCompletionChime } from "./completion-chime";
import type { LoadingService } from "./loading";
import type { OfflineQueue } from "./offline-queue";
import { causeOf, type Page } from "./page";
import type { Saving } from "./saving";

/** How long a task stays in its place after it was ticked off. */
const LINGER_MS = 650;
const UNDO_MS = 6000;

interface Press {
  /** Takes back what was said of it. */
  closeMessage?(): void;
}

export function createCompletion(
  page: Page,
  { refreshTodoData }: LoadingService,
  queue: OfflineQueue,
  saving: Saving,
) {
  const { getState, setState, toast } = page;
  /** The last press on each task's box. Of that one alone the end is told. */
  const presses = new Map<number, Press>();
  const lingering = new Map<number, ReturnType<typeof setTimeout>>();

  function endLinger(todoId: number) {
    clearTimeout(lingering.get(todoId));
    if (!lingering.delete(todoId)) return;
    setState({ completingIds: new Set(lingering.keys()) });
  }

  function linger(todoId: number) {
    clearTimeout(lingering.get(todoId));
    lingering.set(
      todoId,
      setTimeout(() => endLinger(todoId), LINGER_MS),
    );
  }

  /** Shows and saves it. Gives the server's task, or null when the change waits for the network. */
  async function setCompleted(todo: Todo, completed: boolean): Promise<Todo | null> {
    const completed_at = completed ? new Date().toISOString() : null;
    const patch = { completed, abandoned: false };
    const save = () => saving.save(todo.id, patch, { offline: !navigator.onLine });
    try {
      return await saving.showing(new Map([[todo.id, { ...patch, completed_at }]]), save, {
        completingIds: new Set(lingering.keys()),
      });
    } catch (error) {
      endLinger(todo.id);
      throw error;
    }
  }

  async function undo(todo: Todo) {
    endLinger(todo.id);
    try {
      await setCompleted(todo, false);
    } catch (error) {
      toast.error(`撤销失败：${causeOf(error)}`);
    }
  }

  return {
    /** Ticks a task off, or opens it again, also while the press before is on its way. */
    async toggleTodoCompleted(todoId: number) {
      const id = queue.currentId(todoId);
      const todo = getState().todosById.get(id);
      if (!todo) return;
      const press: Press = {};
      presses.get(id)?.closeMessage?.();
      presses.set(id, press);
      const isLatest = () => presses.get(id) === press;
      const completed = !todo.completed;
      if (completed) {
        linger(id);
        // Opening the sound device takes longer than drawing the tick.
        afterPaint(playCompletionChime);
      } else endLinger(id);
      try {
        const answer = await setCompleted(todo, completed);
        // The next one of its series has come, even if this one is open again.
        if (answer && completed && todo.repeat_rule) refreshTodoData();
        if (!isLatest() || saving.find(id)?.completed !== completed) return;
        if (!answer) toast.success("完成状态已离线保存");
        else if (completed) {
          const action = todo.repeat_rule ? undefined : { label: "撤销", onClick: () => undo(answer) };
          press.closeMessage = toast.toast("任务已完成", "success", action && UNDO_MS, action);
        }
      } catch (error) {
        if (isLatest()) toast.error(`更新失败：${causeOf(error)}`);
      }
    },

    stopLingering() {
      for (const timer of lingering.values()) clearTimeout(timer);
      lingering.clear();
      setState({ completingIds: new Set() });
    },
  };
}
