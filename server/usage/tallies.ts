import { groupBy } from "common/groupBy";
import type { UsageEvent } from "common/usage";
import { knownModule, type Module } from "./modules";

/** Every time zone begins its days on a full quarter of an hour. */
export const QUARTER_MS = 900_000;
export const quarterOf = (moment: number) => moment - (moment % QUARTER_MS);

export interface Counts {
  seconds: number;
  visits: number;
  actions: number;
  operations: number;
}

/** What one user did in a quarter of an hour. */
export interface Tally {
  start: number;
  modules: { module: Module; counts: Counts }[];
  /** The modules that were opened, in order. */
  views: Module[];
}

export const noCounts = (): Counts => ({ seconds: 0, visits: 0, actions: 0, operations: 0 });

export function addTo(sum: Counts, more: Counts) {
  sum.seconds += more.seconds;
  sum.visits += more.visits;
  sum.actions += more.actions;
  sum.operations += more.operations;
  return sum;
}

// No spreading here: a report adds up some twenty thousand of these, and objects of one shape are many times faster.
function tallyQuarter(start: number, events: UsageEvent[]): Tally {
  const modules = new Map<Module, Counts>();
  const views: Module[] = [];
  for (const event of events) {
    const module = knownModule(event.module);
    const counts = modules.get(module) ?? noCounts();
    modules.set(module, counts);
    counts.seconds += event.duration_seconds ?? 0;
    if (event.action === "click") counts.actions++;
    if (event.action !== "view") continue;
    counts.visits++;
    views.push(module);
  }
  return { start, modules: Array.from(modules, ([module, counts]) => ({ module, counts })), views };
}

export function tallyEvents(events: readonly UsageEvent[]): Tally[] {
  // The batches of two devices arrive in any order.
  const inOrder = events.toSorted((first, second) => (first.occurred_at < second.occurred_at ? -1 : 1));
  const quarters = groupBy(inOrder, ({ occurred_at }) => quarterOf(Date.parse(occurred_at)));
  return Array.from(quarters, ([start, inQuarter]) => tallyQuarter(start, inQuarter));
}

export const tallyOperations = (start: number, counts: Partial<Record<Module, number>>): Tally => ({
  start,
  modules: Object.entries(counts).map(([module, operations]) => ({
    module: knownModule(module),
    counts: { seconds: 0, visits: 0, actions: 0, operations },
  })),
  views: [],
});
