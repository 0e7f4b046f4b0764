/*
 * Shows one module of the features sheet in two forms. Outside editing the whole tile is a link
 * that closes the sheet; in editing it becomes a sortable card with a drag handle and a button to
 * the other zone. The zone stored in the sortable data is what other tiles and the sheet's drop
 * handler read during a drag.
 */
import { useSortable } from "@dnd-kit/sortable";
import { CSS } from "@dnd-kit/utilities";
import { GripVertical, Minus, Plus } from "lucide-react";
import { Link } from "react-router";
import { type NavModule, TO_START } from "@/core/navigation";
import { classes, IconButton } from "@/core/ui";
import { FeatureFace, PRESSABLE_TILE } from "./FeatureFace";
import type { NavZone } from "./moveNavKey";
import { NAV_ZONES } from "./zones";

interface MobileFeatureTileProps {
  module: NavModule;
  zone: NavZone;
  editing: boolean;
  onClose(): void;
  /** Moves the module to the other zone. */
  onMoveAway(): void;
}

export function MobileFeatureTile({ module, zone, editing, onClose, onMoveAway }: MobileFeatureTileProps) {
  // `setNodeRef` marks the whole card as the thing moved and dropped on, while the activator ref
  // and the listeners go to the handle alone. Pressing the move button therefore starts no drag.
  const {
    attributes,
    listeners,
    setNodeRef,
    setActivatorNodeRef,
    transform,
    transition,
    isDragging,
    isOver,
    active,
  } = useSortable({
    id: module.key,
    data: { zone },
    disabled: !editing,
    attributes: { roleDescription: "可拖动" },
  });

  // Returns after the hook, which has to run in both modes; `disabled` keeps sorting off
  // meanwhile.
  if (!editing)
    return (
      <Link ref={setNodeRef} to={module.to} state={TO_START} onClick={onClose} className={PRESSABLE_TILE}>
        <FeatureFace icon={module.icon} label={module.label} />
      </Link>
    );

  // There are two zones, so the target of the button follows from the current one: a tile in
  // "bottom" offers "all" with a minus, any other offers "bottom" with a plus.
  const otherZone: NavZone = zone === "bottom" ? "all" : "bottom";
  // Highlights a change of zone, not mere reordering: a tile in "bottom" gets the accent border
  // under one dragged from "all", but not under a neighbour from "bottom".
  const comesFromOtherZone = isOver && active?.data.current?.zone === otherZone;
  return (
    <div
      ref={setNodeRef}
      style={{ transform: CSS.Translate.toString(transform), transition }}
      className={classes(
        "flex flex-col rounded-lg border bg-page pt-2.5",
        comesFromOtherZone ? "border-accent" : "border-line",
        isDragging && "opacity-[0.28]",
      )}
    >
      <FeatureFace icon={module.icon} label={module.label} />
      <div className="flex justify-between">
        <button
          ref={setActivatorNodeRef}
          type="button"
          {...attributes}
          {...listeners}
          aria-label={`拖动${module.label}`}
          className="flex size-11 cursor-grab touch-none select-none items-center justify-center rounded-lg text-faint active:bg-hover"
        >
          <GripVertical size={18} />
        </button>
        <IconButton
          label={`${module.label}移入${NAV_ZONES[otherZone].title}`}
          data-move-button
          className="size-11 *:text-accent"
          onClick={onMoveAway}
        >
          {zone === "bottom" ? <Minus size={18} /> : <Plus size={18} />}
        </IconButton>
      </div>
    </div>
  );
}
