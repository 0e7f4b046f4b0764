import { daysBetween, isDay, plusDays } from "../days";
import { LUNAR_TABLE_FIRST_YEAR, LUNAR_YEAR_TABLE } from "./years";

/** The lunar years that can be chosen. The table reaches further, for the occurrences after them. */
export const LUNAR_MIN_YEAR = 1900;
export const LUNAR_MAX_YEAR = 2199;

export const LUNAR_MONTH_NAMES = "正月 二月 三月 四月 五月 六月 七月 八月 九月 十月 冬月 腊月".split(" ");
export const LUNAR_DAY_NAMES = [
  ..."初一 初二 初三 初四 初五 初六 初七 初八 初九 初十 十一 十二 十三 十四 十五".split(" "),
  ..."十六 十七 十八 十九 二十 廿一 廿二 廿三 廿四 廿五 廿六 廿七 廿八 廿九 三十".split(" "),
];

export interface LunarDate {
  /** The Gregorian year in which this lunar year begins. */
  year: number;
  month: number;
  day: number;
  is_leap: 0 | 1;
}

interface LunarMonth {
  month: number;
  is_leap: 0 | 1;
  days: 29 | 30;
  /** Its first day, "yyyy-MM-dd". */
  start: string;
}

const KEPT_YEARS = 16;
const keptMonths = new Map<number, readonly LunarMonth[]>();

/** The months of a lunar year in their order. */
export function getLunarYearMonths(year: number): readonly LunarMonth[] {
  const kept = keptMonths.get(year);
  if (kept) return kept;
  const row = LUNAR_YEAR_TABLE[year - LUNAR_TABLE_FIRST_YEAR];
  if (!row) throw new Error("农历年份超出支持范围");
  const [newYear, monthMask, leapMonth] = row;

  const months: LunarMonth[] = [];
  let start = newYear;
  const add = (month: number, is_leap: 0 | 1) => {
    const days = (monthMask >> months.length) & 1 ? 30 : 29;
    months.push({ month, is_leap, days, start });
    start = plusDays(start, days);
  };
  for (let month = 1; month <= 12; month++) {
    add(month, 0);
    if (month === leapMonth) add(month, 1);
  }

  const oldest = keptMonths.keys().next().value;
  if (keptMonths.size >= KEPT_YEARS && oldest !== undefined) keptMonths.delete(oldest);
  keptMonths.set(year, months);
  return months;
}

/** The lunar date of a day "yyyy-MM-dd". */
export function solarToLunar(dateText: string): LunarDate {
  const solarYear = Number(dateText.slice(0, 4));
  const [newYear] = LUNAR_YEAR_TABLE[solarYear - LUNAR_TABLE_FIRST_YEAR] ?? [];
  if (!newYear || !isDay(dateText)) throw new Error("日期超出农历支持范围");
  const year = dateText < newYear ? solarYear - 1 : solarYear;
  const { month, is_leap, start } = getLunarYearMonths(year).findLast(
    (each) => each.start <= dateText,
  ) as LunarMonth;
  return { year, month, day: daysBetween(start, dateText) + 1, is_leap };
}

/** The day "yyyy-MM-dd" of a lunar date. */
export function lunarToSolar(year: number, month: number, day: number, isLeap: number | boolean = 0): string {
  const found = getLunarYearMonths(year).find(
    (each) => each.month === month && each.is_leap === Number(isLeap),
  );
  if (!found || !Number.isInteger(day) || day < 1 || day > found.days)
    throw new Error("所选农历日期不存在，请检查闰月与日期");
  return plusDays(found.start, day - 1);
}
