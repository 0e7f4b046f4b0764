/*
 * Fills the trash dialog and carries out what can be done in it. Restoring, erasing and emptying
 * share one helper that waits for the server before it takes tasks out of the shown trash, so a
 * failure leaves them there and gives a message.
 */
import type { Todo } from "common/tasks";
import { api } from "@/core/api";
import type { LoadingService } from "./loading";
import { causeOf, type Page } from "./page";

export interface TrashActions {
  /** Opens the dialog and fetches what is in the trash. */
  openTrash(): Promise<void>;
  restoreTodo(todo: Todo): Promise<void>;
  /** For good, without asking. */
  eraseTodo(todo: Todo): Promise<void>;
  emptyTrash(): Promise<void>;
}

export function createTrashActions(
  page: Page,
  { refreshTodoData, whileWriting }: LoadingService,
): TrashActions {
  const { setState, toast } = page;

  async function act(
    action: string,
    send: () => Promise<unknown>,
    done: string,
    isGone: (todo: Todo) => boolean,
  ) {
    try {
      await whileWriting(send);
      // Filters the list as it is once the request is done, not as it was at the click.
      setState(({ trashTodos }) => ({ trashTodos: trashTodos.filter((todo) => !isGone(todo)) }));
      toast.success(done);
      return true;
    } catch (error) {
      toast.error(`${action}失败：${causeOf(error)}`);
      return false;
    }
  }

  return {
    async openTrash() {
      // Tasks from an earlier opening stay in trashTodos until the new answer replaces them.
      setState({ trashOpen: true, trashState: "loading" });
      try {
        setState({ trashTodos: await api.todos.trash(), trashState: "ready" });
      } catch (error) {
        setState({ trashState: "failed" });
        toast.error(`载入回收站失败：${causeOf(error)}`);
      }
    },
    async restoreTodo({ id }) {
      const isDone = await act(
        "恢复",
        () => api.todos.restore(id),
        "任务已恢复",
        (todo) => todo.id === id,
      );
      // Only restoring changes the task list outside the trash, so the other two actions don't
      // refetch it.
      if (isDone) refreshTodoData();
    },
    async eraseTodo({ id }) {
      await act(
        "永久删除",
        () => api.todos.permanentDelete(id),
        "已永久删除",
        (todo) => todo.id === id,
      );
    },
    async emptyTrash() {
      await act(
        "清空回收站",
        () => api.todos.emptyTrash(),
        "回收站已清空",
        () => true,
      );
    },
  };
}
