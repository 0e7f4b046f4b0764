/*
 * Asks for consent before the ticked entries of the current stage go to the trash. It lists their
 * titles, words its warning by stage and leaves the work to the store's trashSelectedEntries.
 * While an action runs, the dialog refuses to close, and its cancel button is disabled.
 */
import { Button } from "@/core/ui";
import { KBModal } from "../../shared/KBModal";
import { entryKey } from "../rules/stages";
import {
  useIsActing,
  usePreparation,
  usePreparationStore,
  useVisibleEntries,
} from "../state/PreparationProvider";
import { mayTrash, tickedAmong } from "../state/trash";

/**
 * Keyed by stage: a new stage needs a title here, or its dialog would have none.
 */
const TITLES = {
  inbox: "批量删除资料",
  pending: "批量删除卡片",
  organizing: "批量删除任务",
  history: "批量删除记录",
};

export function BulkTrashDialog() {
  const store = usePreparationStore();
  const isActing = useIsActing();
  const stage = usePreparation((state) => state.stage);
  const ticked = usePreparation((state) => state.ticked);
  // Worked out anew at each render, so the number, the list and the check by mayTrash rest on the
  // same entries.
  const entries = tickedAmong(useVisibleEntries(), ticked);
  const close = () => store.setState({ isBulkDialogOpen: false });
  return (
    <KBModal title={TITLES[stage]} busy={isActing} onClose={close}>
      <p>
        确定将选中的 {entries.length} 项移入回收站吗？可从底部“回收站”恢复。
        {stage === "inbox"
          ? "已生成的知识卡片和已入库知识会保留，相关来源会标记为待复核。"
          : "原始资料和已入库知识会保留。相关的进行中任务会先取消，恢复后需手动重新检查或重试。"}
      </p>
      <ul className="my-4 max-h-56 space-y-1 overflow-y-auto rounded-lg bg-panel px-3 py-2 text-muted text-sm">
        {entries.map((entry) => (
          <li key={entryKey(entry)} className="truncate">
            {entry.title}
          </li>
        ))}
      </ul>
      <div className="flex justify-end gap-2">
        <Button disabled={isActing} onClick={close}>
          取消
        </Button>
        <Button
          kind="danger"
          busy={isActing}
          disabled={!mayTrash(entries.length)}
          onClick={store.trashSelectedEntries}
        >
          {isActing ? "正在删除" : "确认删除"}
        </Button>
      </div>
    </KBModal>
  );
}
