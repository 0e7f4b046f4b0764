import type { Todo } from "common/tasks";
import { afterPaint } from "@/core/afterPaint";
import { playCompletionChime } from "./completion-chime";
import type { LoadingService } from "./loading";
import type { OfflineQueue } from "./offline-queue";
import { causeOf, type Page } from "./page";
import type { Saving } from "./saving";

/** How long a task stays in its place after it was ticked off. */
const LINGER_MS = 650;

export function createCompletion(
  page: Page,
  { refreshTodoData }: LoadingService,
  queue: OfflineQueue,
  saving: Saving,
) {
  const { getState, setState, toast } = page;
  const busy = new Set<number>();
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
    /** Ticks a task off, or opens it again. */
    async toggleTodoCompleted(todoId: number) {
      const id = queue.currentId(todoId);
      const todo = getState().todosById.get(id);
      if (!todo || busy.has(id)) return;
      busy.add(id);
      const completed = !todo.completed;
      if (completed) {
        linger(id);
        // Opening the sound device takes longer than drawing the tick.
        afterPaint(playCompletionChime);
      } else endLinger(id);
      try {
        const answer = await setCompleted(todo, completed);
        if (!answer) toast.success("完成状态已离线保存");
        else if (completed && todo.repeat_rule) {
          refreshTodoData();
          toast.success("任务已完成");
        } else if (completed) toast.success("任务已完成", { label: "撤销", onClick: () => undo(answer) });
      } catch (error) {
        toast.error(`更新失败：${causeOf(error)}`);
      } finally {
        busy.delete(id);
      }
    },

    stopLingering() {
      for (const timer of lingering.values()) clearTimeout(timer);
      lingering.clear();
      setState({ completingIds: new Set() });
    },
  };
}
