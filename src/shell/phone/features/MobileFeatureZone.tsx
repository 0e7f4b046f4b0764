/*
 * Draws one navigation zone as a titled, sortable grid of tiles that accepts drops only while
 * editing. The order itself lives with the parent: `keys` comes down as a prop, and a tile's move
 * button goes through `moveAway` to `onMove`, so a move shows only once new keys have been passed
 * in. The drag state is read from the surrounding dnd-kit context, which both zones need to share
 * for tiles to cross between them.
 */
import { useDndContext, useDroppable } from "@dnd-kit/core";
import { rectSortingStrategy, SortableContext } from "@dnd-kit/sortable";
import { useId, useRef } from "react";
import { flushSync } from "react-dom";
import { MOBILE_BOTTOM_NAV_MAX } from "@/core/navigation";
import { classes } from "@/core/ui";
import { MobileFeatureTile } from "./MobileFeatureTile";
import type { NavZone } from "./moveNavKey";
import { findNavModule, NAV_ZONES } from "./zones";

interface MobileFeatureZoneProps {
  zone: NavZone;
  keys: string[];
  editing: boolean;
  onClose(): void;
  onMove(key: string, zone: NavZone): void;
}

export function MobileFeatureZone({ zone, keys, editing, onClose, onMove }: MobileFeatureZoneProps) {
  const headingId = useId();
  const { id, title, empty, emptyWhileEditing } = NAV_ZONES[zone];
  const { setNodeRef } = useDroppable({ id, data: { zone }, disabled: !editing });
  const { active, over } = useDndContext();
  // `over` may be the zone itself or something inside it, so the zone named in its data is
  // compared and not its id.
  const isTarget = over?.data.current?.zone === zone;
  const section = useRef<HTMLElement>(null);

  function moveAway(key: string) {
    // `flushSync` puts the parent's update into the DOM before the next line runs. Without it the
    // old button could still be there holding the focus, and the check below would return too
    // early.
    flushSync(() => onMove(key, zone === "bottom" ? "all" : "bottom"));
    if (section.current?.contains(document.activeElement)) return;
    // The focused button went away with its tile: go on with the tile that took its place.
    const buttons = [...(section.current?.querySelectorAll<HTMLElement>("[data-move-button]") ?? [])];
    // `keys` is still the list from before the move. With a, b, c and b moved away, index 1 now
    // finds the button of c. With c moved away, index 2 finds nothing and the last button, b,
    // takes the focus. An emptied zone has no button to focus.
    (buttons[keys.indexOf(key)] ?? buttons.at(-1))?.focus({ preventScroll: true });
  }

  return (
    <section ref={section} aria-labelledby={headingId} className="flex flex-col gap-1.5">
      <div className="flex items-baseline gap-2 text-faint text-xs">
        <h3 id={headingId} className="font-medium text-muted text-sm">
          {title}
        </h3>
        <span className="tabular-nums">
          {zone === "bottom" ? `${keys.length}/${MOBILE_BOTTOM_NAV_MAX}` : keys.length}
        </span>
        {zone === "bottom" && <span className="ml-auto">含固定“全部”，底栏最多 7 个</span>}
      </div>
      <SortableContext items={keys} strategy={rectSortingStrategy}>
        <div
          ref={setNodeRef}
          className={classes(
            "grid min-h-[4.75rem] gap-2 rounded-lg outline-offset-2 transition-colors",
            editing ? "grid-cols-3" : "grid-cols-4",
            active && "outline outline-line-strong outline-dashed",
            active && isTarget && "bg-accent-soft",
          )}
        >
          {keys.length === 0 && (
            <p className="col-span-full self-center text-center text-faint text-sm">
              {editing ? emptyWhileEditing : empty}
            </p>
          )}
          {keys.map((key) => {
            // A key without a module draws no tile, yet it still counts in the number beside the
            // title.
            const module = findNavModule(key);
            return (
              module && (
                <MobileFeatureTile
                  key={key}
                  module={module}
                  zone={zone}
                  editing={editing}
                  onClose={onClose}
                  onMoveAway={() => moveAway(key)}
                />
              )
            );
          })}
        </div>
      </SortableContext>
    </section>
  );
}
