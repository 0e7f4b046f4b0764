import { useTextOfNow } from "@/core/calendar/useToday";

type Moment = string | number | null | undefined;

const MONTHS = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"];

// By hand: a browser takes 20 to 50 ms to make its first `Intl.DateTimeFormat`, and the list would wait for that.
const twoDigits = (number: number) => String(number % 100).padStart(2, "0");
const timeOf = (date: Date) =>
  `${date.getHours() % 12 || 12}:${twoDigits(date.getMinutes())} ${date.getHours() < 12 ? "AM" : "PM"}`;
const dayOf = (date: Date) => `${MONTHS[date.getMonth()]} ${twoDigits(date.getDate())}`;
const dayAndYearOf = (date: Date) =>
  [date.getMonth() + 1, date.getDate(), date.getFullYear()].map(twoDigits).join("/");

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
  if (isRecent(date, now)) return timeOf(date);
  return (monthsOf(now) - monthsOf(date) <= 1 ? dayOf : dayAndYearOf)(date);
}

/** `formatListDate` for what stays open: a mail of this morning is tomorrow one of yesterday. */
export const useListDate = (value: Moment) => useTextOfNow(() => formatListDate(value));

export function formatTime(value: Moment) {
  const date = parseDateValue(value);
  return date ? timeOf(date) : "";
}

/** "Mar 5, 2024, 3:05:09 PM" */
export function formatFullDate(value: Moment) {
  const date = parseDateValue(value);
  return date?.toLocaleString("en-US", { dateStyle: "medium", timeStyle: "medium" }) ?? "";
}

/** Whether `formatListDate` gives a day, so that the time is worth adding. */
export function showsDateLabel(value: Moment) {
  const date = parseDateValue(value);
  return date !== undefined && !isRecent(date, new Date());
}
