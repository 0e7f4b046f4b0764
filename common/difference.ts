/** How many items two lists, or letters two texts, share at their beginning, and how many behind that at their end. */
export function sharedEnds<Item>(
  one: ArrayLike<Item>,
  other: ArrayLike<Item>,
  isSame: (item: Item, otherItem: Item) => boolean = Object.is,
) {
  const isShared = (at: number, otherAt: number) => isSame(one[at] as Item, other[otherAt] as Item);
  const shorter = Math.min(one.length, other.length);
  let start = 0;
  while (start < shorter && isShared(start, start)) start++;
  let end = 0;
  while (end < shorter - start && isShared(one.length - 1 - end, other.length - 1 - end)) end++;
  return { start, end };
}

/** What is left of two texts without the beginning and the end that they share, and where it stands. */
export function difference(before: string, after: string) {
  const { start, end } = sharedEnds(before, after);
  return {
    start,
    removed: before.slice(start, before.length - end),
    added: after.slice(start, after.length - end),
  };
}
