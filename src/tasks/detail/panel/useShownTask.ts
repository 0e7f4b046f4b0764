import type { Todo } from "common/tasks";
import { useEffect, useLayoutEffect, useState } from "react";
import { useToast } from "@/core/ui";
import { isGone } from "../draft/draft";
import { type OpenTask, openTask, type SaveTodo } from "./open-task";

/** Tasks opened on this visit. One that could not be saved keeps what was typed until it is opened again. */
function openTasks() {
  const tasks = new Map<number, OpenTask>();
  return (todo: Todo, currentId: (todoId: number) => number) => {
    const known = tasks.get(todo.id) ?? [...tasks.values()].find(({ key }) => currentId(key) === todo.id);
    const task = known ?? openTask(todo);
    tasks.set(todo.id, task);
    return task;
  };
}

const sameId = (todoId: number) => todoId;

/** The task in the panel with all that is typed into it. Whatever is left unsaved is saved on leaving it. */
export function useShownTask(todo: Todo | null, save: SaveTodo, currentId = sameId): OpenTask | null {
  const toast = useToast();
  const [find] = useState(openTasks);
  const task = todo && find(todo, currentId);

  useLayoutEffect(() => {
    if (todo) task?.follow(todo, save);
  });

  useEffect(() => {
    if (!task) return;
    task.enter();
    return () => {
      task.draft.leave().catch((error) => {
        if (!isGone(error)) toast.error("最后一次修改未能保存，请重新打开任务确认");
      });
    };
  }, [task, toast]);

  useEffect(() => {
    if (!task) return;
    const { draft } = task;
    // Also how an update asks before it reloads the page.
    const keepPage = (event: BeforeUnloadEvent) => {
      if (draft.isSaved()) return;
      event.preventDefault();
      draft.save().catch(() => {});
    };
    const saveInBackground = () => {
      if (document.hidden) draft.save().catch(() => {});
    };
    window.addEventListener("beforeunload", keepPage);
    document.addEventListener("visibilitychange", saveInBackground);
    return () => {
      window.removeEventListener("beforeunload", keepPage);
      document.removeEventListener("visibilitychange", saveInBackground);
    };
  }, [task]);

  const id = todo?.id ?? 0;
  const updatedAt = todo?.updated_at;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed record may have other things around it
  useEffect(() => {
    // What waits for the network is not on the server, nor is anything that belongs to it.
    if (task && id > 0) task.lists.load().catch(() => {});
  }, [task, id, updatedAt]);

  return task;
}
