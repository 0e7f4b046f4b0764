import type { Anniversary } from "common/anniversaries";
import { type AnniversaryTiming, nextAnniversaryOccurrence } from "common/lunar";

export interface TimedAnniversary extends AnniversaryTiming {
  record: Anniversary;
}

export type CategoryFilter = Anniversary["category"] | "all";

export const withTimings = (records: Anniversary[], today: string): TimedAnniversary[] =>
  records.map((record) => ({ record, ...nextAnniversaryOccurrence(record, today) }));

const pinnedFirst = (a: TimedAnniversary, b: TimedAnniversary) => b.record.pinned - a.record.pinned;

/** The nearest day that is still to come. */
export const featuredOf = (all: TimedAnniversary[]) =>
  all
    .filter(({ days }) => days >= 0)
    .sort((a, b) => a.days - b.days || pinnedFirst(a, b) || a.record.id - b.record.id)[0];

export const inCategory = (all: TimedAnniversary[], category: CategoryFilter) =>
  all.filter(({ record }) => category === "all" || record.category === category);

/** Pinned days, then coming ones, then passed ones; in each the nearest first. */
export function shownCards(all: TimedAnniversary[], category: CategoryFilter, search: string) {
  const wanted = search.trim().toLocaleLowerCase();
  return inCategory(all, category)
    .filter(({ record }) => `${record.title} ${record.note}`.toLocaleLowerCase().includes(wanted))
    .sort(
      (a, b) =>
        pinnedFirst(a, b) ||
        Number(a.days < 0) - Number(b.days < 0) ||
        Math.abs(a.days) - Math.abs(b.days) ||
        a.record.id - b.record.id,
    );
}
