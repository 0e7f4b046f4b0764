/*
 * Lets the user reorder chapters and directories by dragging, and set whether chapters count from
 * 0 or 1. dnd-kit turns mouse, touch or keyboard input into a drag, `closestSibling` picks the
 * target, and `drop` asks `reorderDirectoryRows` for the new order. That order is shown at once
 * from local state and then sent to the store. Once the store holds another `detail`, its
 * directories take over again.
 */
import {
  type Announcements,
  DndContext,
  type DragEndEvent,
  KeyboardSensor,
  MouseSensor,
  TouchSensor,
  useSensor,
  useSensors,
} from "@dnd-kit/core";
import { childrenOf } from "common/knowledge-bases";
import { Plus } from "lucide-react";
import { useState } from "react";
import { Button, LAYERS, useBackDismiss } from "@/core/ui";
import { KBModal } from "../../shared/KBModal";
import { reorderDirectoryRows } from "../rules/directories";
import { useBases, useBasesStore, useIsBusy } from "../state/context";
import { DirectoryRows } from "./DirectoryRows";
import { closestSibling, sameParentKeyboardCoordinates } from "./drag-targets";

/**
 * Replaces dnd-kit's English texts for screen readers. The rows must put their `path` into the
 * drag data, since the announcements read it from there.
 */
const ACCESSIBILITY = {
  screenReaderInstructions: { draggable: "按空格键拿起，用上下方向键移动，再按空格键放下，按 Esc 取消。" },
  announcements: {
    onDragStart: ({ active }) => `开始拖动“${active.data.current?.path}”`,
    // Off any target there is no position to name, so no text is given.
    onDragOver: ({ over }) => (over ? `移到“${over.data.current?.path}”的位置` : undefined),
    onDragEnd: () => "拖动结束",
    onDragCancel: () => "已取消拖动",
  } satisfies Announcements,
};

export default function DirectoryManager() {
  const { closeDialog, openDialog, reorderDirectories, setChapterStart } = useBasesStore();
  const detail = useBases((state) => state.detail);
  const isBusy = useIsBusy();
  // Kept here because the layer that catches Escape and the back gesture may be active only during
  // a drag.
  const [isDragging, setDragging] = useState(false);
  // A drop shows at once, until the base is loaded again.
  const [moved, setMoved] = useState({ from: detail, directories: detail?.directories });
  // The local order counts only while `detail` is the very object it was made from. After a drop
  // on detail A the moved rows show; when a reload puts detail B in the store, the comparison
  // fails and B's own directories show, without an effect to reset anything.
  const directories = (moved.from === detail ? moved.directories : detail?.directories) ?? [];
  // A mouse has to travel 5 pixels, so a plain click is no drag. A finger has to rest for 180 ms
  // within 6 pixels, so a swipe still scrolls the dialog.
  const sensors = useSensors(
    useSensor(MouseSensor, { activationConstraint: { distance: 5 } }),
    useSensor(TouchSensor, { activationConstraint: { delay: 180, tolerance: 6 } }),
    useSensor(KeyboardSensor, { coordinateGetter: sameParentKeyboardCoordinates, scrollBehavior: "instant" }),
  );
  // Escape ends the drag, not the dialog. The sensors hear only the key's `code`, the layers only its `key`.
  useBackDismiss(
    isDragging,
    () => document.dispatchEvent(new KeyboardEvent("keydown", { code: "Escape" })),
    LAYERS.drag.priority,
  );

  // Clears the drag flag before anything can return, or a drop without effect would leave the
  // Escape layer active.
  function drop({ active, over }: DragEndEvent) {
    setDragging(false);
    // A drop outside any target, or during another action, changes nothing, and the same goes for
    // a move the rules turn down. dnd-kit ids may be strings or numbers, hence the conversion.
    const order = over && !isBusy && reorderDirectoryRows(directories, Number(active.id), Number(over.id));
    if (!order) return;
    // Tied to the present `detail`, and set before the request so that the row does not jump back
    // while the store is at work.
    setMoved({ from: detail, directories: order.directories });
    // Sends the parent with the ids of its children in their new order, so one drop concerns a
    // single level of the tree.
    void reorderDirectories(order.parent, order.orderedIds);
  }

  // The rows start from the empty parent, which holds the chapters. Without any chapter there is
  // nothing to drag, and a hint takes the place of the drag area.
  return (
    <KBModal title="调整目录" busy={isBusy} onClose={closeDialog}>
      <div className="flex flex-col gap-4">
        <p className="text-muted text-sm">
          按住左侧手柄拖动章节或同章内的目录；触屏可长按拖动。文章会留在原目录中。
        </p>
        <div className="flex items-center gap-2">
          <h3 className="mr-auto font-medium text-sm">章节编号</h3>
          {[0, 1].map((start) => (
            <Button
              key={start}
              aria-pressed={start === detail?.chapter_start}
              disabled={isBusy}
              className="aria-pressed:border-accent aria-pressed:bg-accent-soft aria-pressed:text-accent"
              onClick={() => setChapterStart(start)}
            >
              从第 {start} 章开始
            </Button>
          ))}
        </div>
        {childrenOf(directories, "").length > 0 ? (
          <DndContext
            sensors={sensors}
            collisionDetection={closestSibling}
            accessibility={ACCESSIBILITY}
            onDragStart={() => setDragging(true)}
            onDragEnd={drop}
            onDragCancel={() => setDragging(false)}
          >
            <DirectoryRows directories={directories} parent="" />
          </DndContext>
        ) : (
          <p className="py-6 text-center text-faint text-sm">还没有目录，可以先新建第 0 章。</p>
        )}
        <footer className="flex justify-between">
          <Button
            icon={<Plus size={15} />}
            disabled={isBusy}
            onClick={() => openDialog({ kind: "new-directory", chapterZero: true })}
          >
            新建第 0 章
          </Button>
          <Button kind="primary" disabled={isBusy} onClick={closeDialog}>
            完成
          </Button>
        </footer>
      </div>
    </KBModal>
  );
}
