import { LunarYear } from "tyme4ts";
import { expect, test } from "vitest";
import {
  formatLunarDate,
  getLunarYearMonths,
  lunarLabelOfDate,
  lunarToSolar,
  nextAnniversaryOccurrence,
  solarToLunar,
} from ".";

test("every lunar date from 1899 to 2201 is the one that an independent calendar gives", () => {
  const lastConvertible = "2201-12-31";
  for (let year = 1899; year <= 2201; year++) {
    const months = LunarYear.fromYear(year).getMonths();
    const wrong: string[] = [];
    expect(getLunarYearMonths(year)).toHaveLength(months.length);
    for (const each of months) {
      const month = each.getMonth();
      const is_leap = each.isLeap() ? 1 : 0;
      const firstDay = each.getFirstJulianDay();
      for (let day = 1; day <= each.getDayCount(); day++) {
        const solar = firstDay.next(day - 1).getSolarDay();
        const expected = [solar.getYear(), solar.getMonth(), solar.getDay()]
          .map((part) => `${part}`.padStart(2, "0"))
          .join("-");
        const found = lunarToSolar(year, month, day, is_leap);
        if (found !== expected) wrong.push(`${year}/${month}/${day}/${is_leap} is ${expected}, not ${found}`);
        if (expected > lastConvertible) continue;
        const back = solarToLunar(expected);
        if (back.year !== year || back.month !== month || back.day !== day || back.is_leap !== is_leap)
          wrong.push(`${expected} is not ${JSON.stringify(back)}`);
      }
      expect(() => lunarToSolar(year, month, each.getDayCount() + 1, is_leap)).toThrow("所选农历日期不存在");
    }
    expect(wrong).toEqual([]);
  }
});

test.each([
  [() => solarToLunar("1899-01-15"), "农历年份超出支持范围"],
  [() => solarToLunar("2202-01-10"), "日期超出农历支持范围"],
  [() => solarToLunar("2023-02-30"), "日期超出农历支持范围"],
  [() => lunarToSolar(2024, 2, 1, 1), "所选农历日期不存在，请检查闰月与日期"],
  [() => lunarToSolar(2202, 1, 1), "农历年份超出支持范围"],
  [() => getLunarYearMonths(2024.5), "农历年份超出支持范围"],
])("outside of the calendar: %s", (convert, message) => {
  expect(convert).toThrow(message);
});

const solar = (date: string, repeat_yearly: 0 | 1 = 1) => ({
  date,
  repeat_yearly,
  calendar_type: "solar" as const,
  lunar_year: null,
  lunar_month: null,
  lunar_day: null,
  lunar_is_leap: 0 as const,
});
const lunar = (year: number, month: number, day: number, is_leap: 0 | 1 = 0) => ({
  date: lunarToSolar(year, month, day, is_leap),
  repeat_yearly: 1 as const,
  calendar_type: "lunar" as const,
  lunar_year: year,
  lunar_month: month,
  lunar_day: day,
  lunar_is_leap: is_leap,
});

test("lunar dates are written with and without their year", () => {
  const record = lunar(2023, 2, 1, 1);
  expect(formatLunarDate(record, true)).toBe("农历 2023年闰二月初一");
  expect(formatLunarDate(record)).toBe("农历闰二月初一");
  expect(lunarLabelOfDate(record, "2025-04-02")).toBe("农历三月初五");
  expect(formatLunarDate(solar("2023-03-22"))).toBe("");
  expect(lunarLabelOfDate(solar("2023-03-22"), "2025-04-02")).toBe("");
});

test.each([
  ["29 February in a common year", solar("2020-02-29"), "2023-01-10", "2023-02-28", 49, 3],
  ["29 February in a leap year", solar("2020-02-29"), "2024-02-29", "2024-02-29", 0, 4],
  ["29 February after it", solar("2020-02-29"), "2024-03-01", "2025-02-28", 364, 5],
  ["a leap month that the year lacks", lunar(2023, 2, 1, 1), "2024-03-01", "2024-03-10", 9, 1],
  ["a 30th that the month lacks", lunar(2020, 4, 30), "2020-05-23", "2021-06-09", 382, 1],
  ["new year, seen from the old year", lunar(1990, 1, 1), "2025-01-15", "2025-01-29", 14, 35],
  ["a single day that has passed", solar("2025-01-10", 0), "2025-03-01", "2025-01-10", -50, 0],
  ["a first day to come", solar("2025-01-10"), "2024-12-31", "2025-01-10", 10, 0],
])("next occurrence: %s", (_, record, today, nextDate, days, years) => {
  expect(nextAnniversaryOccurrence(record, today)).toMatchObject({ nextDate, days, years });
});
