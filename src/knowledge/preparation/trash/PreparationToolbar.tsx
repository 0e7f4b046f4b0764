/*
 * Draws the bar that manages the list of entries: ticking, deleting in bulk, opening the trash and
 * reloading. The store holds the mode and the ticks; the bar derives its count from them at each
 * render and passes each click back to the store. Deleting only opens the dialog that asks for
 * consent. While an action runs, all of the controls are disabled, so no second one starts from
 * here.
 */
import { ListChecks, ListX, RefreshCw, Trash2 } from "lucide-react";
import { Checkbox, ManagementAction, ManagementToolbar } from "@/core/ui";
import { BULK_LIMIT } from "../rules/stages";
import {
  useIsActing,
  usePreparation,
  usePreparationStore,
  useVisibleEntries,
} from "../state/PreparationProvider";
import { mayTrash, tickedAmong } from "../state/trash";

export function PreparationToolbar() {
  const store = usePreparationStore();
  const isActing = useIsActing();
  const isManaging = usePreparation((state) => state.isManaging);
  const isTrashOpen = usePreparation((state) => state.isTrashOpen);
  // Changes only the name of the checkbox: during a search, "all" means all results found.
  const isSearching = usePreparation((state) => state.search !== "");
  const unit = usePreparation((state) => (state.stage === "inbox" ? "份资料" : "项"));
  const ticked = usePreparation((state) => state.ticked);
  const entries = useVisibleEntries();
  // Ticks count only among the visible entries, the same ones that the bulk dialog lists, so both
  // show the same number.
  const count = tickedAmong(entries, ticked).length;
  // Without the first condition an empty list would count as fully ticked, as 0 equals 0. With 3
  // of 5 ticked the box is indeterminate and a click ticks all 5; with 5 of 5 it is checked and a
  // click unticks them.
  const isAll = count > 0 && count === entries.length;

  return (
    <div className="border-line max-md:in-data-[mobile-keyboard-open=true]:hidden md:border-t md:border-r">
      {count > BULK_LIMIT && (
        <p role="status" className="bg-warning-soft px-4 py-2 text-warning text-xs">
          每次最多删除 {BULK_LIMIT} 项，请缩小搜索范围或减少勾选。
        </p>
      )}
      {/* On phones the round button of the frame floats over its right end. */}
      <ManagementToolbar label="知识整理管理" className="flex items-center px-3 max-md:pr-20 md:py-2">
        {isManaging && (
          <Checkbox
            aria-label={isSearching ? "全选搜索结果" : "全选当前列表"}
            className="justify-center md:h-8 md:pl-2.5"
            checked={isAll}
            indeterminate={count > 0 && !isAll}
            disabled={isActing || entries.length === 0}
            onChange={() => store.tick(entries, !isAll)}
          />
        )}
        <span aria-live="polite" className="min-w-0 flex-1 truncate pl-2.5 text-muted text-xs tabular-nums">
          {isManaging ? `已选 ${count} 项` : `${entries.length} ${unit}`}
        </span>
        {isManaging && (
          <ManagementAction
            label="删除所选"
            disabled={isActing || !mayTrash(count)}
            onClick={store.openBulkDialog}
          >
            <ListX size={16} className="text-danger" />
          </ManagementAction>
        )}
        <ManagementAction
          label={isManaging ? "取消批量管理" : "批量管理"}
          active={isManaging}
          disabled={isActing || (!isManaging && entries.length === 0)}
          onClick={store.toggleManaging}
        >
          <ListChecks size={16} />
        </ManagementAction>
        <ManagementAction
          label="回收站"
          active={isTrashOpen}
          disabled={isActing}
          onClick={() => store.setState({ isTrashOpen: true })}
        >
          <Trash2 size={16} />
        </ManagementAction>
        <ManagementAction label="刷新知识整理" disabled={isActing} onClick={() => store.loadWorkspace()}>
          <RefreshCw size={16} />
        </ManagementAction>
      </ManagementToolbar>
    </div>
  );
}
