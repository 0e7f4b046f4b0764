/*
 * Works out the new order of sibling directories after a drag, and returns it with renumbered
 * copies of the rows.
 */
import { childrenOf, type KnowledgeDirectory, parentOf } from "common/knowledge-bases";

/** The outcome of dropping a row on another one; nothing unless the two are siblings. */
export function reorderDirectoryRows(directories: KnowledgeDirectory[], draggedId: number, targetId: number) {
  const dragged = directories.find(({ id }) => id === draggedId);
  if (!dragged || draggedId === targetId) return;
  const parent = parentOf(dragged.path);
  const siblings = childrenOf(directories, parent).map(({ id }) => id);
  // Taken before the dragged row is removed, so a row moved down lands behind its target: in [2,
  // 1, 5], dropping 2 on 1 gives [1, 2, 5].
  const place = siblings.indexOf(targetId);
  if (place < 0) return;
  const orderedIds = siblings.filter((id) => id !== draggedId);
  orderedIds.splice(place, 0, draggedId);
  return {
    parent,
    orderedIds,
    directories: directories.map((row) =>
      orderedIds.includes(row.id) ? { ...row, sort_order: orderedIds.indexOf(row.id) } : row,
    ),
  };
}
