/*
 * Turns tallies of quarter hours into the report on one user or on all. Both go through one pass
 * that puts each tally into its day and adds it up by module, and then through the same shaping of
 * figures, shares and insights. A history has to be sorted by time, since the pass only moves
 * forward through the days.
 */
import type { UsageFigures, UsageModuleStat, UsageReport } from "common/usage";
import { insightsOf } from "./insightsOf";
import { labelOf, type Module } from "./modules";
import type { Period } from "./periodOf";
import { addTo, type Counts, noCounts, type Tally } from "./tallies";

/** One user's tallies, the oldest first. */
type History = readonly Tally[];

const tenths = (value: number) => Math.round(value * 10) / 10;
const isUsed = ({ seconds, visits, actions, operations }: Counts) =>
  seconds + visits + actions + operations > 0;

/**
 * Rounding comes after adding, so the days need not add up to the summary: 2 seconds on each of
 * three days show 0 a day but 0.1 in all.
 */
const figuresOf = ({ seconds, visits, actions, operations }: Counts): UsageFigures => ({
  active_minutes: tenths(seconds / 60),
  visits,
  actions,
  service_operations: operations,
});

function sumUp(histories: History[], period: Period) {
  const days = period.days.map(({ date, start, end }) => ({ date, start, end, counts: noCounts() }));
  const modules = new Map<Module, Counts>();
  let switches = 0;
  let users = 0;
  for (const history of histories) {
    let place = 0;
    let viewed: Module | undefined;
    let wasActive = false;
    for (const tally of history) {
      let day = days[place];
      // A tally at a day's end belongs to the next day. Past the last day there is none left, and
      // a tally before the first is passed over too.
      while (day && tally.start >= day.end) day = days[++place];
      if (!day || tally.start < day.start) continue;
      wasActive = true;
      for (const { module, counts } of tally.modules) {
        addTo(day.counts, counts);
        const sum = modules.get(module);
        // `addTo` writes into its first argument, so a sum starts from fresh counts and leaves the
        // history's own untouched.
        if (sum) addTo(sum, counts);
        else modules.set(module, addTo(noCounts(), counts));
      }
      for (const module of tally.views) {
        if (viewed && module !== viewed) switches++;
        viewed = module;
      }
    }
    if (wasActive) users++;
  }
  return { days, modules, switches, users, total: [...modules.values()].reduce(addTo, noCounts()) };
}

function sharesOf(modules: Map<Module, Counts>, total: Counts): UsageModuleStat[] {
  // Once there is any time, visits and clicks weigh nothing. Operations have no weight either way;
  // with them alone the total is 0, and dividing by 1 gives shares of 0 instead of NaN.
  const weightOf = ({ seconds, visits, actions }: Counts) => (total.seconds > 0 ? seconds : visits + actions);
  return [...modules]
    .sort(([, first], [, second]) => weightOf(second) - weightOf(first))
    .map(([module, counts]) => ({
      module,
      label: labelOf(module),
      share_percent: tenths((100 * weightOf(counts)) / (weightOf(total) || 1)),
      ...figuresOf(counts),
    }));
}

function reportOf(sums: ReturnType<typeof sumUp>, { zone }: Period, isAggregate: boolean): UsageReport {
  const { days, total, switches } = sums;
  const active_days = days.filter(({ counts }) => isUsed(counts)).length;
  const summary = { ...figuresOf(total), active_days, module_switches: switches };
  const modules = sharesOf(sums.modules, total);
  return {
    days: days.length,
    start_date: days[0]?.date ?? "",
    end_date: days.at(-1)?.date ?? "",
    time_zone: zone,
    summary,
    modules,
    daily: days.map(({ date, counts }) => ({ date, ...figuresOf(counts) })),
    insights: insightsOf(summary, modules, isAggregate),
  };
}

export function personalReport(history: History, period: Period): UsageReport {
  const report = reportOf(sumUp([history], period), period, false);
  // Taken from the whole history, not just the period, and as the start of its first quarter hour;
  // undefined while the history is empty.
  const recorded_since = history[0] && new Date(history[0].start).toISOString();
  return { ...report, summary: { ...report.summary, recorded_since } };
}

export function aggregateReport(histories: History[], recording_users: number, period: Period): UsageReport {
  const sums = sumUp(histories, period);
  const report = reportOf(sums, period, true);
  // Any history counts here, while `active_users` needs a tally within the period.
  const recorded_users = histories.filter((history) => history.length > 0).length;
  const summary = { ...report.summary, active_users: sums.users, recording_users, recorded_users };
  return { ...report, scope: "aggregate", summary };
}
