/*
 * Shows all modules in two zones, the bottom bar's and the rest, and lets the user move them by
 * dragging or with a button on each tile. Both ways end in `move`, which tries the change on the
 * displayed state, tells the outcome and hands the change itself to the caller for saving.
 * Dragging is a state of its own: the back gesture first ends the drag, and unmounting ends it as
 * well. Editing waits until the stored preferences have been loaded.
 */
import {
  type Announcements,
  DndContext,
  type DragEndEvent,
  DragOverlay,
  KeyboardSensor,
  MouseSensor,
  TouchSensor,
  type UniqueIdentifier,
  useSensor,
  useSensors,
} from "@dnd-kit/core";
import { CircleUserRound, Plus, Search, Settings } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { Link } from "react-router";
import type { MobileNavState } from "@/core/navigation";
import { Button, LAYERS, MobileSheet, useBackDismiss } from "@/core/ui";
import { findDropTargets, navEditorKeyboardCoordinates } from "./drag-targets";
import { FeatureFace, PRESSABLE_TILE } from "./FeatureFace";
import { MobileFeatureZone } from "./MobileFeatureZone";
import { moveNavKey, type NavZone } from "./moveNavKey";
import { ResultMessage } from "./ResultMessage";
import { SaveStatus, type SaveStatusProps } from "./SaveStatus";
import { findNavModule, NAV_ZONES } from "./zones";

interface AllFeaturesSheetProps {
  state: MobileNavState;
  /** Until then `state` may be made of defaults, and an edit of it would replace what the user has stored. */
  isLoaded: boolean;
  /** Another device may have changed the modules since: the move is made on what is stored by then. */
  onMove(move: (state: MobileNavState) => MobileNavState): void;
  onClose(): void;
  onCreate(): void;
  onSearch(): void;
  onProfile(): void;
  /**
   * Seeds the state on mount; a later change of this prop has no effect on an open sheet.
   */
  initialEditing?: boolean;
  saveState?: SaveStatusProps["state"];
  onRetrySave?: SaveStatusProps["onRetry"];
}

const CANCELLED = "已取消拖动";
/**
 * The fallback word covers an id that matches no module, so an announcement never reads
 * "undefined".
 */
const labelOf = (key: UniqueIdentifier) => findNavModule(key)?.label ?? "功能";

const ANNOUNCEMENTS: Announcements = {
  onDragStart: ({ active }) => `开始拖动${labelOf(active.id)}`,
  onDragOver: ({ over }) =>
    over ? `移动到${NAV_ZONES[over.data.current?.zone as NavZone].title}` : "移出可放置区域",
  // Tells just that the drag is over; where the module landed is said by `move` through the result
  // message.
  onDragEnd: () => "拖动结束",
  onDragCancel: () => CANCELLED,
};
const INSTRUCTIONS = {
  draggable: "按空格开始拖动，方向键调整位置，空格放下，返回或 Escape 取消。",
};

/** The drag kit keeps listening until it hears this key itself, even after its context is gone. */
function endRunningDrag() {
  // Dispatching is synchronous, so listeners on the document have handled the key by the time this
  // returns.
  document.dispatchEvent(new KeyboardEvent("keydown", { code: "Escape" }));
}

export default function AllFeaturesSheet(props: AllFeaturesSheetProps) {
  const { state, onMove, onClose, onCreate, onSearch, onProfile, initialEditing = false } = props;
  const [wantsEditing, setEditing] = useState(initialEditing);
  // Keeps the wish apart from the permission: a sheet opened with `initialEditing` before loading
  // is done shows plain tiles, then switches to editing by itself once `isLoaded` turns true.
  const editing = wantsEditing && props.isLoaded;
  // `count` grows with each message, so saying the same text twice still changes the props of
  // `ResultMessage`.
  const [result, setResult] = useState({ text: "", count: 0 });
  const [draggedKey, setDraggedKey] = useState<UniqueIdentifier>();
  // Used as the key of `DndContext`; raising it remounts the context with all its tiles.
  const [dragContext, setDragContext] = useState(0);
  const toggle = useRef<HTMLButtonElement>(null);
  // A mouse has to travel 6px before a drag starts, so a plain click on the handle does nothing. A
  // finger has to rest for 200ms without straying more than 6px, which tells a drag from a swipe.
  const sensors = useSensors(
    useSensor(MouseSensor, { activationConstraint: { distance: 6 } }),
    useSensor(TouchSensor, { activationConstraint: { delay: 200, tolerance: 6 } }),
    useSensor(KeyboardSensor, {
      coordinateGetter: navEditorKeyboardCoordinates,
      // While the list glides, a quick drop would still hit the old place.
      scrollBehavior: "instant",
    }),
  );

  // Compared with undefined, not tested for truth, since the kit's ids may also be numbers and 0
  // would count as no drag.
  const dragging = draggedKey !== undefined;
  useBackDismiss(
    dragging,
    () => {
      // Comes before the context is replaced, so the running drag is cancelled while its handlers
      // are still there to clear `draggedKey`.
      endRunningDrag();
      // A fresh context, or the kit would take the focus back to the tile.
      setDragContext((count) => count + 1);
      // The handle that had the focus is remounted with the context, so the focus goes to the edit
      // button, which stays; the list must not jump on the way.
      toggle.current?.focus({ preventScroll: true });
    },
    LAYERS.drag.priority,
  );
  // The function is passed as the cleanup itself, so it runs on unmount and not on mount.
  useEffect(() => endRunningDrag, []);

  const say = (text: string) => setResult(({ count }) => ({ text, count: count + 1 }));

  function move(key: string, zone: NavZone, beforeKey?: string) {
    // A trial run on the displayed state, for its error and to see if anything changes.
    const { state: moved, error } = moveNavKey(state, key, zone, beforeKey);
    if (error === "full") say("底部已放满 6 个功能，请先移出一个");
    // Relies on `moveNavKey` returning the same object when nothing moves; a fresh copy would
    // trigger a needless save and message.
    if (moved === state) return;
    onMove((stored) => moveNavKey(stored, key, zone, beforeKey).state);
    say(`${labelOf(key)}已放入${NAV_ZONES[zone].title}`);
  }

  function drop({ active, over }: DragEndEvent) {
    setDraggedKey(undefined);
    // Released outside both zones: the order stays as it was.
    if (!over) return;
    const zone = over.data.current?.zone as NavZone;
    // Over the zone itself there is no tile to go in front of, so `beforeKey` stays undefined.
    // Dropped on the tile "habits", the module is moved with `beforeKey` "habits".
    move(String(active.id), zone, over.id === NAV_ZONES[zone].id ? undefined : String(over.id));
  }

  const dragged = draggedKey === undefined ? undefined : findNavModule(draggedKey);
  const hint = editing ? "拖动手柄调整，也可点加减按钮" : "把常用功能放到底部";
  const zone = { editing, onClose, onMove: move };
  return (
    <MobileSheet title="全部" bottomSheet desktopDialog className="h-176" onClose={onClose}>
      <div className="flex flex-col gap-4">
        <div className="flex items-center gap-3">
          <div className="min-w-0 flex-1 text-sm">
            <p className="text-muted">{props.isLoaded ? hint : "正在读取你的设置，稍后即可编辑"}</p>
            <SaveStatus state={props.saveState ?? "idle"} onRetry={props.onRetrySave} />
          </div>
          <Button
            ref={toggle}
            className="min-w-16"
            disabled={!props.isLoaded}
            aria-pressed={editing}
            onClick={() => {
              // The empty text clears the previous result, which would otherwise linger into the
              // new mode.
              setEditing(!editing);
              say("");
            }}
          >
            {editing ? "完成" : "编辑"}
          </Button>
        </div>

        <DndContext
          key={dragContext}
          sensors={sensors}
          collisionDetection={findDropTargets}
          accessibility={{ announcements: ANNOUNCEMENTS, screenReaderInstructions: INSTRUCTIONS }}
          onDragStart={({ active }) => {
            say("");
            setDraggedKey(active.id);
          }}
          onDragEnd={drop}
          onDragCancel={() => {
            setDraggedKey(undefined);
            say(CANCELLED);
          }}
        >
          <MobileFeatureZone zone="bottom" keys={state.bottom} {...zone} />
          <MobileFeatureZone zone="all" keys={state.all} {...zone} />
          {createPortal(
            <DragOverlay dropAnimation={null} zIndex={LAYERS.drag.zIndex}>
              {dragged && (
                <div className="flex h-full items-center rounded-lg border border-accent bg-raised shadow-floating">
                  <FeatureFace icon={dragged.icon} label={dragged.label} />
                </div>
              )}
            </DragOverlay>,
            document.body,
          )}
        </DndContext>

        <ResultMessage {...result} />

        <section className="flex flex-col gap-1.5">
          <h3 className="font-medium text-muted text-sm">系统功能</h3>
          <div className="grid grid-cols-4 gap-2">
            {[
              { label: "新建", icon: Plus, open: onCreate },
              { label: "搜索", icon: Search, open: onSearch },
              { label: "个人信息", icon: CircleUserRound, open: onProfile },
            ].map(({ label, icon, open }) => (
              <button
                key={label}
                type="button"
                onClick={() => {
                  // Closes this sheet along with opening the next, so the two don't lie over each
                  // other.
                  onClose();
                  open();
                }}
                className={PRESSABLE_TILE}
              >
                <FeatureFace icon={icon} label={label} />
              </button>
            ))}
            <Link to="/settings" onClick={onClose} className={PRESSABLE_TILE}>
              <FeatureFace icon={Settings} label="设置" />
            </Link>
          </div>
        </section>
      </div>
    </MobileSheet>
  );
}
