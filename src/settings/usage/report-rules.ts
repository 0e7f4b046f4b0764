/*
 * Small pure rules for usage reports: how dates are written, whether a report fits a query, and
 * whether it counted anything.
 */
import type { UsageReport } from "common/usage";

/** "2026.03.02" */
export const dottedDay = (date: string) => date.slice(0, 10).replaceAll("-", ".");

/** An instant is shown as the day that it was in the report's zone. */
export function dottedDayIn(timeZone: string, moment: string) {
  // A bare date has no zone; parsed, it would be UTC midnight, which in New York is still the day
  // before.
  if (moment.length <= 10) return dottedDay(moment);
  const form = { timeZone, year: "numeric", month: "2-digit", day: "2-digit" } as const;
  return new Date(moment).toLocaleDateString("zh-CN", form).replaceAll("/", ".");
}

export const answersQuestion = (report: UsageReport, days: number, aggregate: boolean) =>
  report.days === days && (report.scope === "aggregate") === aggregate;

export const holdsData = ({ summary }: UsageReport) =>
  summary.visits + summary.actions + summary.service_operations + summary.active_minutes > 0;
