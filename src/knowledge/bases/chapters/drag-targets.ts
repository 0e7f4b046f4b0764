import {
  type Active,
  type CollisionDetection,
  closestCenter,
  type DroppableContainer,
  type KeyboardCoordinateGetter,
} from "@dnd-kit/core";

/** Chapters change places with chapters, and directories with those of their own chapter. */
const siblingsOf = (active: Active, rows: DroppableContainer[]) =>
  rows.filter((row) => row.data.current?.parent === active.data.current?.parent);

export const closestSibling: CollisionDetection = (drag) => {
  const droppableContainers = siblingsOf(drag.active, drag.droppableContainers);
  if (drag.pointerCoordinates) return closestCenter({ ...drag, droppableContainers });
  // An arrow key puts top edge on top edge. Going by their centres, a tall chapter would skip a short one.
  const distanceTo = ({ id }: DroppableContainer) =>
    Math.abs((drag.droppableRects.get(id)?.top ?? Number.POSITIVE_INFINITY) - drag.collisionRect.top);
  return droppableContainers.sort((a, b) => distanceTo(a) - distanceTo(b)).map(({ id }) => ({ id }));
};

export const sameParentKeyboardCoordinates: KeyboardCoordinateGetter = (event, { context }) => {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.code];
  if (!step) return;
  event.preventDefault();
  const { active, over, droppableContainers, droppableRects } = context;
  if (!active) return;
  const places = siblingsOf(active, droppableContainers.getEnabled())
    .flatMap(({ id }) => {
      const rect = droppableRects.get(id);
      return rect ? [{ id, x: rect.left, y: rect.top }] : [];
    })
    .sort((a, b) => a.y - b.y);
  const next = places[places.findIndex(({ id }) => id === (over ?? active).id) + step];
  return next && { x: next.x, y: next.y };
};
