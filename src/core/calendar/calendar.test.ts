/*
 * Checks the calendar's date rules against fixed days: the span of each view, holidays, lunar
 * labels, typed input and item keys. The expected values are written out, so a change in a rule
 * shows up as a different day or text.
 */
import { toLocalDateText } from "common/days";
import { expect, test } from "vitest";
import { getBrazilHolidays, goodFriday, holidaysInRange } from "./holidays";
import { lunarDayLabel } from "./lunarDayLabel";
import { calendarItemKey, minutesToTime, parseDateInput } from "./time-grid";
import { getViewRange, normaliseCalendarView } from "./views";

/**
 * Without a zone this text is read as local time; the bare date would be read as UTC midnight.
 */
const day = (text: string) => new Date(`${text}T00:00:00`);

test.each([
  ["month", "2024-02-01", "2024-02-29"],
  ["list", "2024-02-01", "2024-02-29"],
  ["week", "2024-02-19", "2024-02-25"],
  ["five-day", "2024-02-25", "2024-02-29"],
  ["three-day", "2024-02-25", "2024-02-27"],
  ["day", "2024-02-25", "2024-02-25"],
])("the %s of a Sunday runs from %s to %s", (view, first, last) => {
  const { start, end } = getViewRange(new Date(2024, 1, 25, 15), view);
  expect([start, toLocalDateText(end)]).toEqual([day(first), last]);
  // The end is the last millisecond of its day, so one more gives the next midnight. `Date`
  // carries 30 February 2024 over to 1 March.
  expect(end.getTime() + 1).toBe(new Date(end.getFullYear(), end.getMonth(), end.getDate() + 1).getTime());
});

test("holidays follow Easter and the year in which they became national", () => {
  expect([2024, 2025, 2026].map(goodFriday)).toEqual(["2024-03-29", "2025-04-18", "2026-04-03"]);
  // Eight fixed days and Good Friday; 20 November joins in 2024 and makes ten.
  expect(getBrazilHolidays(2023)).toHaveLength(9);
  expect(getBrazilHolidays(2024).map(({ id }) => id)).toEqual(
    "1-1 good-friday 4-21 5-1 9-7 10-12 11-2 11-15 11-20 12-25".split(" ").map((part) => `br-2024-${part}`),
  );
  // One day of 2024, ten of 2025 and one of 2026 make twelve, with both ends included.
  const around = holidaysInRange(day("2024-12-25"), day("2026-01-01")).map(({ date }) => date);
  expect([around[0], around.at(-1), around.length]).toEqual(["2024-12-25", "2026-01-01", 12]);
});

test.each([
  ["2025-01-29", "正月"],
  ["2025-07-25", "闰六月"],
  ["2025-04-02", "初五"],
  // Browsers begin these years a day late or early.
  ["2027-02-05", "廿九"],
  ["2027-02-06", "正月"],
  ["2027-02-07", "初二"],
  ["2030-02-03", "正月"],
])("the lunar label of %s is %s", (date, label) => {
  expect(lunarDayLabel(day(date))).toBe(label);
});

test("typed dates and views are taken only when they are real", () => {
  expect(parseDateInput("2024-02-29")).toEqual(day("2024-02-29"));
  // Two days that do not exist, one without padding, one with a trailing letter, and nothing at
  // all.
  for (const text of ["2023-02-29", "2023-13-01", "2024-2-9", "2024-02-09x", ""])
    expect(parseDateInput(text)).toBeNull();
  expect(["month", "", "agenda", "five-day"].map(normaliseCalendarView)).toEqual([
    "month",
    "month",
    "month",
    "five-day",
  ]);
  // 1440 stays 24:00, as the end of a day, and does not wrap to 00:00.
  expect([0, 90, 1440].map(minutesToTime)).toEqual(["00:00", "01:30", "24:00"]);
});

test("the occurrences of a series have keys of their own", () => {
  const at = (start_time: string) =>
    calendarItemKey({ type: "event", id: 3, raw: { start_time, external_source: null } });
  // Both occurrences have id 3, so only the start time can tell them apart.
  expect(at("2025-01-01T01:00:00.000Z")).not.toBe(at("2025-01-02T01:00:00.000Z"));
  expect(calendarItemKey({ type: "todo", id: 3, date: "2025-01-01" })).toBe("todo-3-2025-01-01");
});
