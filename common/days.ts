/** Days travel as texts "yyyy-MM-dd", which sort by date and know no time zone. */

export const DAY_MS = 86_400_000;
const midnight = (day: string) => Date.parse(`${day}T00:00:00Z`);

export const composeDateText = (year: number, month: number, day: number) =>
  `${year}-${`${month}`.padStart(2, "0")}-${`${day}`.padStart(2, "0")}`;

/** The day on this clock, which on the server is the user's only within `onUsersClock`. */
export const toLocalDateText = (date: Date) =>
  composeDateText(date.getFullYear(), date.getMonth() + 1, date.getDate());

/** Of an all-day event. It ends with that day, or with the midnight after it. */
export const lastWholeDay = (start: Date, end: Date) => toLocalDateText(new Date(Math.max(+start, +end - 1)));

export const plusDays = (day: string, days: number) =>
  new Date(midnight(day) + days * DAY_MS).toISOString().slice(0, 10);

export const daysBetween = (from: string, to: string) => Math.round((midnight(to) - midnight(from)) / DAY_MS);

/** Whether a text names a day that the calendar has. */
export const isDay = (text: string) =>
  /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(midnight(text)) && plusDays(text, 0) === text;

/** The days to answer on each side of a range of so many days: a month's grid also shows some of its neighbours'. */
export const marginOfRange = (days: number) => (days >= 28 ? 6 : 0);

/** 0 for Sunday. */
export const weekdayOf = (day: string) => new Date(midnight(day)).getUTCDay();

/** A day of the month that lies `monthIndex` months after January, or null when that month lacks the day. */
export function monthDay(year: number, monthIndex: number, day: number) {
  const date = new Date(year, monthIndex, day);
  return day >= 1 && date.getDate() === day ? date : null;
}

/** Minutes since midnight of a time "HH:mm". */
export function minutesOf(time: string) {
  const [hours = 0, minutes = 0] = time.split(":").map(Number);
  return hours * 60 + minutes;
}
