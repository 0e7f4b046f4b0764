/*
 * Decides where a dragged tile would land, for pointer and keyboard alike. Collision detection
 * picks the targets from the present position, while the coordinate getter turns an arrow key into
 * the corner of the next target. Both rely on `isZoneId` to tell a zone from the tiles in it.
 */
import {
  type CollisionDetection,
  closestCenter,
  type KeyboardCoordinateGetter,
  pointerWithin,
  rectIntersection,
} from "@dnd-kit/core";
import { isZoneId } from "./zones";

/** A tile under the finger counts before the zone that holds it. */
export const findDropTargets: CollisionDetection = (drag) => {
  const found = drag.pointerCoordinates ? pointerWithin(drag) : rectIntersection(drag);
  const tiles = found.filter(({ id }) => !isZoneId(id));
  if (tiles.length > 0) return tiles;
  // A pointer outside all targets yields an empty list, so nothing is hit. Only a drag without a
  // pointer falls back to the closest centre.
  return found.length > 0 || drag.pointerCoordinates ? found : closestCenter(drag);
};

const ARROWS: Record<string, { along: "left" | "top"; across: "left" | "top"; sign: 1 | -1 }> = {
  ArrowRight: { along: "left", across: "top", sign: 1 },
  ArrowLeft: { along: "left", across: "top", sign: -1 },
  ArrowDown: { along: "top", across: "left", sign: 1 },
  ArrowUp: { along: "top", across: "left", sign: -1 },
};

/** An arrow key carries the dragged tile onto the next one in its direction, or into an empty zone. */
export const navEditorKeyboardCoordinates: KeyboardCoordinateGetter = (event, { active, context }) => {
  const arrow = ARROWS[event.code];
  const dragged = context.collisionRect;
  if (!arrow || !dragged) return;
  event.preventDefault();

  const droppables = context.droppableContainers.getEnabled();
  // A zone that holds an enabled tile is no target of its own, the dragged tile included. Only its
  // tiles can be reached there.
  const filledZones = droppables.filter(({ id }) => !isZoneId(id)).map(({ data }) => data.current?.zone);
  const targets = droppables
    .filter(({ id, data }) => id !== active && !(isZoneId(id) && filledZones.includes(data.current?.zone)))
    .flatMap(({ id }) => {
      const rect = context.droppableRects.get(id);
      if (!rect) return [];
      // For ArrowRight from 0,0, a tile at left 100, top 0 scores 100, while one at left 50, top
      // 80 scores 50 + 3 × 80 = 290, so the one in the same row wins. An offset of 1 pixel or less
      // does not count as ahead.
      const ahead = arrow.sign * (rect[arrow.along] - dragged[arrow.along]);
      const aside = Math.abs(rect[arrow.across] - dragged[arrow.across]);
      return ahead > 1 ? [{ rect, distance: ahead + 3 * aside }] : [];
    })
    .sort((one, other) => one.distance - other.distance);
  const nearest = targets[0]?.rect;
  return nearest && { x: nearest.left, y: nearest.top };
};
