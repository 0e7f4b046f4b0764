/**
 * Sorts records by their stored place, equal places by id, and finds the next free place.
 */
interface Placed {
  id: number;
  sort_order: number;
}

export const bySortOrder = (a: Placed, b: Placed) => a.sort_order - b.sort_order || a.id - b.id;

/**
 * The -1 gives an empty list 0; places 0 and 4 give 5.
 */
export const orderAfter = (records: readonly Placed[]) =>
  Math.max(-1, ...records.map(({ sort_order }) => sort_order)) + 1;
