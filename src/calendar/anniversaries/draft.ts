import type { Anniversary } from "common/anniversaries";
import { getLunarYearMonths, LUNAR_MIN_YEAR, type LunarDate, lunarToSolar, solarToLunar } from "common/lunar";

/** The editor's working copy. */
export type AnniversaryDraft = Omit<Anniversary, "id" | "revision">;

export const SOLAR_FIELDS = {
  calendar_type: "solar",
  lunar_year: null,
  lunar_month: null,
  lunar_day: null,
  lunar_is_leap: 0,
} as const;

export const DATE_FIELDS = ["date", ...(Object.keys(SOLAR_FIELDS) as (keyof typeof SOLAR_FIELDS)[])] as const;

export const newDraft = (today: string): AnniversaryDraft => ({
  ...SOLAR_FIELDS,
  title: "",
  date: today,
  category: "life",
  repeat_yearly: 1,
  reminder_days: 3,
  pinned: 0,
  note: "",
});

/** The fields of the nearest lunar date that exists: a year may lack the leap month, a month its 30th. */
export function lunarFields({ year, month, day, is_leap }: LunarDate) {
  const namesakes = getLunarYearMonths(year).filter((each) => each.month === month);
  const taken = namesakes.find((each) => each.is_leap === is_leap) ?? namesakes[0];
  if (!taken) throw new Error(`No lunar month has the number ${month}`);
  const lunar_day = Math.min(day, taken.days);
  return {
    calendar_type: "lunar",
    lunar_year: year,
    lunar_month: month,
    lunar_day,
    lunar_is_leap: taken.is_leap,
    date: lunarToSolar(year, month, lunar_day, taken.is_leap),
  } as const;
}

const FIRST_DAY = "1900-01-31";
/** Of the last lunar year that can be chosen. */
const LAST_DAY = "2200-02-14";

/** The date field can hold a day outside the lunar table, which is drawn to its nearer end. */
export function lunarFieldsOfDate(date: string) {
  if (date < FIRST_DAY) return lunarFields({ year: LUNAR_MIN_YEAR, month: 1, day: 1, is_leap: 0 });
  return lunarFields(solarToLunar(date > LAST_DAY ? LAST_DAY : date));
}
