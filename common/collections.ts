/** Changed copies of lists and sets; the given one stays as it is. */

/** Without the item when the list holds it, else with it at the end. */
export const toggledList = <Item>(items: readonly Item[], item: Item) =>
  items.includes(item) ? items.filter((other) => other !== item) : [...items, item];

/** With the item or without it; by default the opposite of now. */
export function toggledSet<Item>(items: ReadonlySet<Item>, item: Item, isIn = !items.has(item)) {
  const next = new Set(items);
  if (isIn) next.add(item);
  else next.delete(item);
  return next;
}

export const without = <Entity extends { id: unknown }>(records: readonly Entity[], id: Entity["id"]) =>
  records.filter((record) => record.id !== id);

/** With the record in the place of the one that has its id. */
export const replacing = <Entity extends { id: unknown }>(records: readonly Entity[], record: Entity) =>
  records.map((other) => (other.id === record.id ? record : other));
