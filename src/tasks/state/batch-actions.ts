import type { Todo } from "common/tasks";
import type { LoadingService } from "./loading";
import { causeOf, type Page } from "./page";
import { withDescendants } from "./records";
import type { Saving } from "./saving";

/** Actions of the batch bar on all selected tasks. They need the network. */
export interface BatchActions {
  runBatchAction(action: "complete" | "delete"): Promise<void>;
  runBatchAction(action: "move", listId: number): Promise<void>;
  /** `label` names the day in the message: "今天", "无日期". */
  batchSetDueDate(date: string | null, label: string): Promise<void>;
}

export function openBatchActions(
  page: Page,
  { refreshTodoData }: LoadingService,
  saving: Saving,
): BatchActions {
  const { getState, setState, toast } = page;

  const patchAll = (ids: Iterable<number>, patch: Partial<Todo>) =>
    saving.show(new Map([...ids].map((id) => [id, patch])));

  /** Acts on the selection, and selects it again when that fails. */
  async function act(
    show: (ids: Set<number>) => () => void,
    send: (ids: number[]) => Promise<void>,
    name: string,
  ) {
    const selected = new Set(getState().batchSelection);
    if (selected.size === 0) return 0;
    const takeBack = show(selected);
    setState({ batchSelection: new Set() });
    try {
      await send([...selected]);
      return selected.size;
    } catch (error) {
      takeBack();
      setState({ batchSelection: selected });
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
      const count = await act(
        (ids) => (patch ? patchAll(ids, patch) : saving.hide(withDescendants(ids, getState().subtasks))),
        (ids) => saving.batch(ids, action, patch),
        "批量操作",
      );
      if (!count) return;
      toast.success(`已${name} ${count} 个任务`);
      await refreshTodoData();
    },

    async batchSetDueDate(date, label) {
      const count = await act(
        (ids) => patchAll(ids, { due_date: date }),
        (ids) => saving.batch(ids, "setDate", { due_date: date }),
        "批量排期",
      );
      if (count) toast.success(`已将 ${count} 个任务设为${label}`);
    },
  };
}
