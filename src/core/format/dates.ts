import { differenceInCalendarDays, isSameYear, lightFormat, startOfWeek } from "date-fns";

/** A text is read as `new Date` reads it, so a day without a time must be parsed first. */
type Moment = Date | string | number;

/** What stands before the name of a day, by its sign in the pattern. */
const WEEKDAYS: Record<string, string> = { EEE: "周", EEEE: "星期", EEEEE: "" };

/**
 * A pattern of date-fns' `lightFormat`, on the user's clock; besides, "EEE" is 周一, "EEEE" 星期一, "EEEEE" 一. Throws for
 * what is no date. The full `format` would bring two languages to every page with a date.
 */
export const formatDate = (moment: Moment, pattern: string) =>
  lightFormat(
    moment,
    pattern.replace(/E+/, (sign) => `${WEEKDAYS[sign]}${"日一二三四五六"[new Date(moment).getDay()]}`),
  );

/** "09:41" */
export const formatClock = (moment: Moment) => formatDate(moment, "HH:mm");
/** "3月5日" */
export const formatMonthDay = (moment: Moment) => formatDate(moment, "M月d日");
/** "3月5日 09:41" */
export const formatMonthDayTime = (moment: Moment) => formatDate(moment, "M月d日 HH:mm");
/** "2024年3月5日" */
export const formatFullDay = (moment: Moment) => formatDate(moment, "yyyy年M月d日");
/** "2024-03-05 09:41" */
export const formatTimestamp = (moment: Moment) => formatDate(moment, "yyyy-MM-dd HH:mm");
/** "周二" */
export const formatWeekday = (moment: Moment) => formatDate(moment, "EEE");

/** "3月5日", and in another year "2024年3月5日". */
export const formatDayInYear = (moment: Moment, now = new Date()) =>
  isSameYear(moment, now) ? formatMonthDay(moment) : formatFullDay(moment);

/** A day by its name, counted from today, else "3月5日". */
export const formatComingDay = (moment: Moment, now = new Date(), names = ["今天", "明天", "后天"]) =>
  names[differenceInCalendarDays(moment, now)] ?? formatMonthDay(moment);

/** For the eye that runs down a list: "今天 09:41", "昨天 09:41", "3月5日 18:20", "2024年3月5日". */
export function formatPastTime(moment: Moment, now = new Date()) {
  const name = ["今天", "昨天"][differenceInCalendarDays(now, moment)];
  if (name) return `${name} ${formatClock(moment)}`;
  return isSameYear(moment, now) ? formatMonthDayTime(moment) : formatFullDay(moment);
}

/** The midnight with which a day's week begins. */
export const mondayOf = (day: Date) => startOfWeek(day, { weekStartsOn: 1 });
