/** Field by field, without looking inside them. */
export function isSame<Entity extends object>(a: Entity, b: Entity) {
  if (a === b) return true;
  const fields = Object.keys(a) as (keyof Entity)[];
  return fields.length === Object.keys(b).length && fields.every((field) => Object.is(a[field], b[field]));
}

/** For records that hold lists or other records. */
export const isSameJson = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b);

/**
 * What a form has changed in a record, so that a save undoes nothing that was changed elsewhere since. Fields that make
 * sense only `together` go as one.
 */
export function changedFields<Entity extends object>(
  before: Entity,
  now: Entity,
  together: readonly (keyof Entity)[] = [],
): Partial<Entity> {
  const fields = Object.keys(now) as (keyof Entity)[];
  const changed = new Set(fields.filter((field) => !isSameJson(before[field], now[field])));
  if (together.some((field) => changed.has(field))) for (const field of together) changed.add(field);
  return Object.fromEntries([...changed].map((field) => [field, now[field]])) as Partial<Entity>;
}

/** The records of an answer, but the known objects where nothing changed, so that nothing is drawn again. */
export function keepKnown<Entity extends { id: number }>(
  known: Entity[],
  answer: Entity[],
  isUnchanged: (before: Entity, now: Entity) => boolean = isSame,
): Entity[] {
  const knownById = new Map(known.map((record) => [record.id, record]));
  let news = known.length !== answer.length;
  const records = answer.map((record, index) => {
    const before = knownById.get(record.id);
    const kept = before && isUnchanged(before, record) ? before : record;
    if (kept !== known[index]) news = true;
    return kept;
  });
  return news ? records : known;
}
