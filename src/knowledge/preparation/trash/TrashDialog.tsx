/*
 * Shows what lies in the trash and restores it one entry at a time. The dialog keeps no state of
 * its own: the list comes from the store, and each button hands its entry to restoreTrashEntry.
 * During an action the buttons are disabled and the dialog stays open.
 */
import { Trash2 } from "lucide-react";
import { Button, EmptyState, RowsInView } from "@/core/ui";
import { KBModal } from "../../shared/KBModal";
import { ENTRY_KIND_LABELS } from "../rules/labels";
import { entryKey } from "../rules/stages";
import { useIsActing, usePreparation, usePreparationStore } from "../state/PreparationProvider";

/**
 * In pixels. RowsInView reckons with it and each row is styled to it, so the two must agree: ten
 * rows take 560.
 */
const ROW_HEIGHT = 56;
/**
 * Keyed by the kind of an entry, like ENTRY_KIND_LABELS; a new kind needs a text in both.
 */
const RESTORE_LABELS = { source: "恢复来源", card: "恢复卡片", job: "恢复任务" };

export function TrashDialog() {
  const store = usePreparationStore();
  const isActing = useIsActing();
  const entries = usePreparation((state) => state.lists.trash);
  return (
    <KBModal title="回收站" busy={isActing} onClose={() => store.setState({ isTrashOpen: false })}>
      <p className="text-muted text-sm">
        资料恢复到收集箱，卡片和任务记录恢复到对应阶段；已取消的任务不会自动重新执行。
      </p>
      {entries.length === 0 ? (
        <EmptyState icon={<Trash2 size={28} strokeWidth={1.5} />} title="回收站为空" />
      ) : (
        <RowsInView items={entries} rowHeight={ROW_HEIGHT} className="-mx-1 mt-3 max-h-[55dvh] px-1">
          {(entry) => (
            <li
              key={entryKey(entry)}
              style={{ height: ROW_HEIGHT }}
              className="flex items-center gap-3 border-line border-t"
            >
              <div className="min-w-0 flex-1">
                <p className="truncate font-medium">{entry.title}</p>
                <p className="text-muted text-xs">{ENTRY_KIND_LABELS[entry.kind]}</p>
              </div>
              <Button
                size="sm"
                aria-label={`${RESTORE_LABELS[entry.kind]}：${entry.title}`}
                disabled={isActing}
                onClick={() => store.restoreTrashEntry(entry)}
              >
                {RESTORE_LABELS[entry.kind]}
              </Button>
            </li>
          )}
        </RowsInView>
      )}
    </KBModal>
  );
}
