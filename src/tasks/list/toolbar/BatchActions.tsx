/*
 * Draws the toolbar's actions for the selected tasks and passes each one to the store, which works
 * on its own batchSelection, so no task ids are handed over here.
 */
import { toLocalDateText } from "common/days";
import { addDays } from "date-fns";
import { CalendarOff, Check, Sun, Sunrise, Trash2, X } from "lucide-react";
import { LAYERS, useBackDismiss, useIsMobile } from "@/core/ui";
import { ListPicker } from "../../pickers/ListPicker";

import { useTasks, useTasksStore } from "../../state/TasksProvider";
import { ToolbarAction } from "./ToolbarAction";

/** What happens to all selected tasks at once. */
export function BatchActions() {
  const store = useTasksStore();
  // Can be zero, as selecting may begin with nothing chosen. The fieldset then disables the
  // actions, while cancel stands outside it and still works.
  const count = useTasks((state) => state.batchSelection.size);
  const lists = useTasks((state) => state.lists);
  const folders = useTasks((state) => state.folders);

  // Counts calendar days from now and sends a local date: 1 on 31 January gives 1 February. Null
  // takes the date away.
  function schedule(days: number | null, label: string) {
    store.batchSetDueDate(days === null ? null : toLocalDateText(addDays(new Date(), days)), label);
  }

  // Clears both parts, because TaskToolbar stays in selection mode while either one is set.
  const cancel = () => store.setState({ batchSelection: new Set(), isSelecting: false });
  // The hook runs on each render, and its first argument limits going back to cancel to phones.
  useBackDismiss(useIsMobile(), cancel, LAYERS.pageMode.priority);

  return (
    <>
      <span
        role="status"
        data-hides-quick-create
        className="mx-1.5 shrink-0 font-medium text-accent text-sm tabular-nums"
      >
        已选 {count} 项
      </span>
      <fieldset disabled={count === 0} className="contents">
        <ToolbarAction crowded icon={Check} label="完成" onClick={() => store.runBatchAction("complete")} />
        <ToolbarAction crowded icon={Sun} label="今天" onClick={() => schedule(0, "今天")} />
        <ToolbarAction crowded icon={Sunrise} label="明天" onClick={() => schedule(1, "明天")} />
        <ToolbarAction crowded icon={CalendarOff} label="无日期" onClick={() => schedule(null, "无日期")} />
        <ListPicker
          management
          label="移动到清单…"
          lists={lists}
          folders={folders}
          onSelect={({ id }) => store.runBatchAction("move", id)}
        />
        <ToolbarAction crowded icon={Trash2} label="删除" onClick={() => store.runBatchAction("delete")} />
      </fieldset>
      <ToolbarAction crowded icon={X} label="取消选择" text="取消" className="ml-auto" onClick={cancel} />
    </>
  );
}
