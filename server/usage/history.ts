/*
 * Stores what users do, as events by the hour and as counts of server writes by the quarter hour,
 * and turns both into one history of tallies. `keep` and `keepOperation` add records and drop
 * those past the retention time; `historyOf` reads both kinds through `talliesOf`, which remembers
 * its result for each record object. Neither of the two that add looks at `enabled`, so that check
 * lies with the caller.
 */
import { DAY_MS } from "common/days";
import type { UsageEvent, UsageSettings } from "common/usage";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";
import { onePerOwner } from "../core/onePerOwner";
import type { Module } from "./modules";
import { quarterOf, type Tally, tallyEvents, tallyOperations } from "./tallies";

/**
 * `retention_days` is the same for everyone, so it is not stored; `settingsOf` adds it.
 */
interface StoredSettings extends Stored, Omit<UsageSettings, "retention_days"> {}
const SETTINGS = defineKind<StoredSettings>("usage_settings");

/** A day of use has thousands of events, so an hour's share one record. */
interface UsageHour extends Stored {
  /** In UTC, as "2026-03-02T09". */
  hour: string;
  events: readonly UsageEvent[];
}
const USAGE_HOUR = defineKind<UsageHour>("usage_hour");

/** How many writes the server took in a quarter of an hour. */
interface Operations extends Stored {
  start: number;
  /**
   * A module without writes in this quarter has no entry, which `keepOperation` reads as 0.
   */
  counts: Partial<Record<Module, number>>;
}
const OPERATIONS = defineKind<Operations>("usage_operations");

const RETENTION_DAYS = 90;

/** A record that changes is a new object, so each is tallied once however often the report is asked for. */
const tallied = new WeakMap<UsageHour | Operations, Tally[]>();

function talliesOf(record: UsageHour | Operations): Tally[] {
  let tallies = tallied.get(record);
  if (!tallies) {
    tallies =
      "events" in record ? tallyEvents(record.events) : [tallyOperations(record.start, record.counts)];
    tallied.set(record, tallies);
  }
  return tallies;
}

/**
 * "2026-03-02T09:41:00.000Z" becomes "2026-03-02T09".
 */
const hourOf = (moment: string) => moment.slice(0, 13);

export function createUsage({ data, clock }: Backend) {
  const choices = data.collection(SETTINGS);
  const choice = onePerOwner(choices, { enabled: false, generation: 1 });
  const hours = data.collection(USAGE_HOUR);
  const operations = data.collection(OPERATIONS);
  const oldestKept = () => clock.now().getTime() - RETENTION_DAYS * DAY_MS;

  function settingsOf(user: number): UsageSettings {
    const { enabled, generation } = choice.read(user);
    return { enabled, retention_days: RETENTION_DAYS, generation };
  }

  function choose(user: number, patch: Partial<Omit<UsageSettings, "retention_days">>) {
    choice.change(user, patch);
    return settingsOf(user);
  }

  function keepHour(user: number, hour: string, events: UsageEvent[]) {
    const stored = hours.list(user).find((record) => record.hour === hour);
    // A client that waited too long for the answer sends the same events again.
    const known = new Set(stored?.events.map(({ id }) => id));
    // `add` returns the set, which counts as true, so an id is marked as known while it passes.
    // That also drops a second event with the same id within one batch.
    const added = events.filter(({ id }) => !known.has(id) && known.add(id));
    // An hour that gains nothing is not written, so its record and the tallies remembered for it
    // stay as they are.
    if (!stored) hours.insert(user, { hour, events: added });
    else if (added.length > 0) hours.update(user, stored.id, { events: [...stored.events, ...added] });
  }

  return {
    settingsOf,
    choose,
    // Gives all that is stored, without the time limit of `historyOf`.
    eventsOf: (user: number) => hours.list(user).flatMap(({ events }) => events),
    /** Those who have ever used the switch. */
    users: choices.owners,
    /** The oldest first. */
    historyOf(user: number): Tally[] {
      const oldest = oldestKept();
      const history: Tally[] = [];
      for (const record of [...hours.list(user), ...operations.list(user)]) {
        // The limit is checked for each tally, as the record of the oldest hour may begin before
        // it.
        for (const tally of talliesOf(record)) if (tally.start >= oldest) history.push(tally);
      }
      return history.sort((first, second) => first.start - second.start);
    },
    keepOperation(user: number, module: Module, moment = clock.now().getTime()) {
      const start = quarterOf(moment);
      const kept = operations.list(user);
      const stored = kept.findLast((record) => record.start === start);
      const counts = { ...stored?.counts, [module]: (stored?.counts[module] ?? 0) + 1 };
      if (stored) return void operations.update(user, stored.id, { counts });
      const oldest = oldestKept();
      // Old counts are cleared only when a new quarter begins; writes within a known quarter end
      // above with one update.
      data.transaction(() => {
        for (const record of kept) if (record.start < oldest) operations.remove(user, record.id);
        operations.insert(user, { start, counts });
      });
    },
    keep(user: number, events: readonly UsageEvent[]) {
      const oldest = new Date(oldestKept()).toISOString();
      const latest = new Date(clock.now().getTime() + DAY_MS).toISOString();
      // These are compared as text, which follows time only while `occurred_at` has the form of
      // `toISOString`. A client's clock may run up to a day ahead.
      const believable = events.filter(({ occurred_at }) => occurred_at > oldest && occurred_at < latest);
      data.transaction(() => {
        // Only whole hours go. If the limit is 09:30, the record of 09 stays, and `historyOf`
        // leaves out its older tallies.
        for (const { id, hour } of hours.list(user)) if (hour < hourOf(oldest)) hours.remove(user, id);
        for (const hour of new Set(believable.map(({ occurred_at }) => hourOf(occurred_at)))) {
          const inHour = believable.filter(({ occurred_at }) => hourOf(occurred_at) === hour);
          keepHour(user, hour, inHour);
        }
      });
    },
    /** The generation tells every client to forget what it has not sent yet. */
    clear: (user: number) =>
      data.transaction(() => {
        for (const { id } of hours.list(user)) hours.remove(user, id);
        for (const { id } of operations.list(user)) operations.remove(user, id);
        // Raised in the same transaction as the removal, so no new generation stands beside old
        // records.
        return choose(user, { generation: settingsOf(user).generation + 1 });
      }),
  };
}
