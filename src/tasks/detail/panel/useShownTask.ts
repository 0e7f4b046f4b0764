import type { Todo } from "common/tasks";
import { useEffect, useLayoutEffect, useState } from "react";
import { useAuth } from "@/core/session";
import { useShownDraft } from "../draft/useShownDraft";
import { createOpenTask, type FindTodo, type OpenTask, type SaveTodo } from "./open-task";

/** Tasks opened on this visit. One that is opened again may still have a save under way. */
function createOpenTasks(userId: number | undefined, latest: FindTodo) {
  const tasks: OpenTask[] = [];
  return (todo: Todo) => {
    const known = tasks.find(({ key }) => key === todo.id || latest(key)?.id === todo.id);
    const task = known ?? createOpenTask(todo, userId, latest);
    if (!known) tasks.push(task);
    return task;
  };
}

/** The task in the panel with all that is typed into it. Whatever is left unsaved is saved on leaving it. */
export function useShownTask(todo: Todo | null, save: SaveTodo, latest: FindTodo): OpenTask | null {
  const { user } = useAuth();
  const [find] = useState(() => createOpenTasks(user?.id, latest));
  const task = todo && find(todo);

  useLayoutEffect(() => {
    if (todo) task?.follow(todo, save);
  });
  useEffect(() => task?.enter(), [task]);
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
