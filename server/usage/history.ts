import type { UsageEvent, UsageSettings } from "common/usage";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";

interface StoredSettings extends Stored, Omit<UsageSettings, "retention_days"> {}
const SETTINGS = defineKind<StoredSettings>("usage_settings");

/** A day of use has thousands of events, so an hour's share one record. */
interface UsageHour extends Stored {
  /** In UTC, as "2026-03-02T09". */
  hour: string;
  events: readonly UsageEvent[];
}
const USAGE_HOUR = defineKind<UsageHour>("usage_hour");

const RETENTION_DAYS = 90;
const DAY = 86_400_000;

const hourOf = (moment: string) => moment.slice(0, 13);

export function createUsage({ data, clock }: Backend) {
  const choices = data.collection(SETTINGS);
  const hours = data.collection(USAGE_HOUR);

  function settingsOf(user: number): UsageSettings {
    const { enabled = false, generation = 1 } = choices.list(user)[0] ?? {};
    return { enabled, retention_days: RETENTION_DAYS, generation };
  }

  function choose(user: number, patch: Partial<Omit<UsageSettings, "retention_days">>) {
    const stored = choices.list(user)[0];
    const { enabled, generation } = { ...settingsOf(user), ...patch };
    if (stored) choices.update(user, stored.id, { enabled, generation });
    else choices.insert(user, { enabled, generation });
    return settingsOf(user);
  }

  function keepHour(user: number, hour: string, events: UsageEvent[]) {
    const stored = hours.list(user).find((record) => record.hour === hour);
    // A client that waited too long for the answer sends the same events again.
    const known = new Set(stored?.events.map(({ id }) => id));
    const added = events.filter(({ id }) => !known.has(id) && known.add(id));
    if (!stored) hours.insert(user, { hour, events: added });
    else if (added.length > 0) hours.update(user, stored.id, { events: [...stored.events, ...added] });
  }

  return {
    settingsOf,
    choose,
    eventsOf: (user: number) => hours.list(user).flatMap(({ events }) => events),
    keep(user: number, events: readonly UsageEvent[]) {
      const now = clock.now().getTime();
      const oldest = new Date(now - RETENTION_DAYS * DAY).toISOString();
      const latest = new Date(now + DAY).toISOString();
      const believable = events.filter(({ occurred_at }) => occurred_at > oldest && occurred_at < latest);
      data.transaction(() => {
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
        return choose(user, { generation: settingsOf(user).generation + 1 });
      }),
  };
}
