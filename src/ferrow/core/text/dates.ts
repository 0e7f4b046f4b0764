type Moment = string | number | null | undefined;

const english = (options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat("en-US", options);
const TIME = english({ hour: "numeric", minute: "2-digit" });
const DAY = english({ month: "short", day: "2-digit" });
const DAY_AND_YEAR = english({ month: "2-digit", day: "2-digit", year: "2-digit" });
const FULL = english({ dateStyle: "medium", timeStyle: "medium" });

const TWELVE_HOURS = 12 * 3600_000;

export function parseDateValue(value: Moment) {
  if (!value) return undefined;
  const date = new Date(value);
  if (!Number.isNaN(date.getTime())) return date;
  console.error("Invalid date", value);
  return undefined;
}

const isRecent = (date: Date, now: Date) =>
  date.toDateString() === now.toDateString() || now.getTime() - date.getTime() <= TWELVE_HOURS;

const monthsOf = (date: Date) => date.getFullYear() * 12 + date.getMonth();

/** "3:05 PM" for today, "Mar 05" for this month and the last, "03/05/24" before that. A `Date` is written in full. */
export function formatListDate(value: Moment | Date, now = new Date()) {
  if (value instanceof Date)
    return value.toLocaleString(undefined, { dateStyle: "medium", timeStyle: "short" });
  const date = parseDateValue(value);
  if (!date) return "";
  if (isRecent(date, now)) return TIME.format(date);
  return (monthsOf(now) - monthsOf(date) <= 1 ? DAY : DAY_AND_YEAR).format(date);
}

export function formatTime(value: Moment) {
  const date = parseDateValue(value);
  return date ? TIME.format(date) : "";
}

/** "Mar 5, 2024, 3:05:09 PM" */
export function formatFullDate(value: Moment) {
  const date = parseDateValue(value);
  return date ? FULL.format(date) : "";
}

/** Whether `formatListDate` gives a day, so that the time is worth adding. */
export function showsDateLabel(value: Moment) {
  const date = parseDateValue(value);
  return date !== undefined && !isRecent(date, new Date());
}
