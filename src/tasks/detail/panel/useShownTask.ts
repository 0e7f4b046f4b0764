import type { Todo } from "common/tasks";
import { useEffect, useState } from "react";
import { useTasksStore } from "../../state/TasksProvider";
import { useShownDraft } from "../draft/useShownDraft";
import { createOpenTask, type OpenTask } from "./open-task";

/** The task in the panel with all that is typed into it. Whatever is left unsaved is saved on leaving it. */
export function useShownTask(todo: Todo | null): OpenTask | null {
  const store = useTasksStore();
  const [opened] = useState(() => new Map<number, OpenTask>());

  function open(record: Todo) {
    const typed = store.draftOf(record);
    const task = opened.get(typed.key) ?? createOpenTask(typed, () => store.currentId(typed.key));
    opened.set(typed.key, task);
    return task;
  }
  const task = todo && open(todo);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of the task is no other opening
  useEffect(() => (todo ? task?.enter(todo) : undefined), [task]);
  useShownDraft(task?.draft, "最后一次修改未能保存，请重新打开任务确认");

  const id = todo?.id ?? 0;
  const updatedAt = todo?.updated_at;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed record may have other things around it
  useEffect(() => {
    // What waits for the network is not on the server, nor is anything that belongs to it.
    if (task && id > 0) task.lists.load().catch(() => {});
  }, [task, id, updatedAt]);

  return task;
}
