import type { Anniversary, LunarFields } from "../anniversaries";
import { composeDateText, daysBetween, plusDays } from "../days";
import { getLunarYearMonths, LUNAR_DAY_NAMES, LUNAR_MONTH_NAMES, solarToLunar } from "./calendar";

type Occurring = LunarFields & Pick<Anniversary, "date" | "repeat_yearly">;

export interface AnniversaryTiming {
  /** The next occurrence, or the only one, "yyyy-MM-dd". */
  nextDate: string;
  /** From today to then; negative for a single day that has passed. */
  days: number;
  /** From the anniversary's own date to today. */
  elapsed: number;
  /** Which anniversary falls on `nextDate`; 0 on its own date. */
  years: number;
}

/** "农历闰二月初一", or with the year "农历 2023年闰二月初一". Empty for a Gregorian record. */
export function formatLunarDate(record: LunarFields, withYear = false): string {
  if (record.calendar_type !== "lunar") return "";
  const year = withYear ? ` ${record.lunar_year}年` : "";
  const month = LUNAR_MONTH_NAMES[Number(record.lunar_month) - 1];
  return `农历${year}${record.lunar_is_leap ? "闰" : ""}${month}${LUNAR_DAY_NAMES[Number(record.lunar_day) - 1]}`;
}

/** The lunar day on which an occurrence of a lunar anniversary falls. Empty for a Gregorian one. */
export function lunarLabelOfDate({ calendar_type }: Pick<LunarFields, "calendar_type">, dateText: string) {
  if (calendar_type !== "lunar") return "";
  const { year, month, day, is_leap } = solarToLunar(dateText);
  return formatLunarDate({
    calendar_type,
    lunar_year: year,
    lunar_month: month,
    lunar_day: day,
    lunar_is_leap: is_leap,
  });
}

/** A leap month that the year lacks falls into the ordinary one, a 30th that the month lacks on the 29th. */
function occurrenceInLunarYear(record: Occurring, year: number) {
  const months = getLunarYearMonths(year).filter(({ month }) => month === record.lunar_month);
  const month = months.find(({ is_leap }) => is_leap === Number(record.lunar_is_leap)) ?? months[0];
  if (!month) throw new Error("所选农历日期不存在，请检查闰月与日期");
  return plusDays(month.start, Math.min(Number(record.lunar_day), month.days) - 1);
}

function occurrenceInSolarYear({ date }: Occurring, year: number) {
  const [, month = 1, day = 1] = date.split("-").map(Number);
  const monthLength = new Date(Date.UTC(year, month, 0)).getUTCDate();
  return composeDateText(year, month, Math.min(day, monthLength));
}

export function nextAnniversaryOccurrence(record: Occurring, today: string): AnniversaryTiming {
  const isLunar = record.calendar_type === "lunar";
  const firstYear = isLunar ? Number(record.lunar_year) : Number(record.date.slice(0, 4));
  let year = firstYear;
  let nextDate = record.date;
  if (record.repeat_yearly && record.date < today) {
    const occurrenceIn = isLunar ? occurrenceInLunarYear : occurrenceInSolarYear;
    year = isLunar ? solarToLunar(today).year : Number(today.slice(0, 4));
    nextDate = occurrenceIn(record, year);
    if (nextDate < today) nextDate = occurrenceIn(record, ++year);
  }
  return {
    nextDate,
    days: daysBetween(today, nextDate),
    elapsed: daysBetween(record.date, today),
    years: year - firstYear,
  };
}
