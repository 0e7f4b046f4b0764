import type { CloudNotebook, CloudNotebookGroup } from "common/cloud-notes";
import { isDefaultNotebook } from "./snapshots";

/** The ungrouped notebooks, then those of each group. */
export const inDisplayOrder = (notebooks: CloudNotebook[], groups: CloudNotebookGroup[]) =>
  [null, ...groups.map(({ id }) => id)].flatMap((place) =>
    notebooks.filter(({ group_id }) => group_id === place),
  );

/** Before a notebook of its new place, or else at the end of that place. */
export function withNotebookMoved(
  notebooks: CloudNotebook[],
  moved: CloudNotebook,
  groupId: number | null,
  beforeId?: number,
) {
  const group_id = isDefaultNotebook(moved.name) ? null : groupId;
  const others = notebooks.filter(({ id }) => id !== moved.id);
  const index = others.findIndex((other) => other.id === beforeId && other.group_id === group_id);
  return others.toSpliced(index < 0 ? others.length : index, 0, { ...moved, group_id });
}

/** None when nothing can move. */
export function withGroupMoved(
  groups: CloudNotebookGroup[],
  movedId: number,
  targetId: number,
  after: boolean,
) {
  const moved = groups.find(({ id }) => id === movedId);
  const others = groups.filter((group) => group !== moved);
  const index = others.findIndex(({ id }) => id === targetId);
  return moved && index >= 0 ? others.toSpliced(after ? index + 1 : index, 0, moved) : undefined;
}
