import type { Todo, TodoBatchAction } from "common/tasks";
import type { LoadingService } from "./loading";
import { causeOf, type Page } from "./page";
import type { Saving } from "./saving";

/** Actions of the batch bar on all selected tasks. They need the network. */
export interface BatchActions {
  runBatchAction(action: "complete" | "delete"): Promise<void>;
  runBatchAction(action: "move", listId: number): Promise<void>;
  /** `label` names the day in the message: "今天", "无日期". */
  batchSetDueDate(date: string | null, label: string): Promise<void>;
}

export function createBatchActions(
  page: Page,
  { refreshTodoData }: LoadingService,
  saving: Saving,
): BatchActions {
  const { getState, setState, toast } = page;

  /** Patches the selected tasks, or without a patch deletes them. Gives their number: 0 when that failed. */
  async function act(action: TodoBatchAction, patch: Partial<Todo> | undefined, name: string) {
    const { batchSelection, todosById } = getState();
    const ids = [...batchSelection];
    if (ids.length === 0) return 0;
    const todos = ids.flatMap((id) => todosById.get(id) ?? []);
    const send = () => saving.batch(todos, action, patch);
    setState({ batchSelection: new Set() });
    try {
      await (patch ? saving.showing(new Map(ids.map((id) => [id, patch])), send) : saving.hiding(ids, send));
      return ids.length;
    } catch (error) {
      setState({ batchSelection });
      toast.error(`${name}失败：${causeOf(error)}`);
      return 0;
    }
  }

  return {
    async runBatchAction(action: "complete" | "delete" | "move", listId?: number) {
      const { name, patch } = {
        complete: { name: "完成", patch: { completed: true, abandoned: false } },
        delete: { name: "删除", patch: undefined },
        move: { name: "移动", patch: { list_id: listId } },
      }[action];
      const count = await act(action, patch, "批量操作");
      if (!count) return;
      toast.success(`已${name} ${count} 个任务`);
      await refreshTodoData();
    },

    async batchSetDueDate(date, label) {
      const count = await act("setDate", { due_date: date }, "批量排期");
      if (count) toast.success(`已将 ${count} 个任务设为${label}`);
    },
  };
}
