/*
 * Pins down the date arithmetic of repeating series in three tables: the starts within a range,
 * the single next day, and the new series start after one occurrence was moved. The rows lean
 * towards the places where calendars are uneven, such as month ends, leap days and weekends, and
 * towards input that has to give an empty result or null.
 */
import { expect, test } from "vitest";
import { nextRepeatDay, repeatStarts, seriesStartAfterMove } from "./repeat";
import type { RepeatRule } from "./tasks";

/**
 * A date-time without an offset is read as local time. "nonsense" gives an invalid date rather
 * than an exception.
 */
const local = (text: string) => new Date(text);
/**
 * The year is left out: the leap day row expects 28 February of 2027 and 29 February of 2028.
 */
const shown = (dates: Date[]) =>
  dates.map((date) => `${date.getMonth() + 1}/${date.getDate()} ${date.getHours()}`);

// Month steps count from the series' first day: 31 January plus one month is 28 February, plus two
// is 31 March again.
test.each([
  [
    "daily, two years on",
    "2023-03-01T09:00",
    "daily",
    "2025-03-01T00:00",
    "2025-03-02T23:59",
    ["3/1 9", "3/2 9"],
  ],
  [
    "weekdays keep a first Saturday",
    "2025-03-01T09:00",
    "weekdays",
    "2025-02-28T00:00",
    "2025-03-04T23:59",
    ["3/1 9", "3/3 9", "3/4 9"],
  ],
  [
    "every two weeks",
    "2025-01-01T08:00",
    "biweekly",
    "2025-01-02T00:00",
    "2025-01-31T00:00",
    ["1/15 8", "1/29 8"],
  ],
  [
    "month ends come back",
    "2025-01-31T10:00",
    "monthly",
    "2025-02-01T00:00",
    "2025-04-30T23:59",
    ["2/28 10", "3/31 10", "4/30 10"],
  ],
  ["leap day", "2024-02-29T10:00", "yearly", "2027-01-01T00:00", "2028-12-31T00:00", ["2/28 10", "2/29 10"]],
  ["not before the series", "2025-05-05T10:00", "daily", "2025-05-01T00:00", "2025-05-05T23:59", ["5/5 10"]],
  ["unknown rule", "2025-05-05T10:00", "hourly", "2025-05-01T00:00", "2025-05-09T00:00", []],
  ["unreadable start", "nonsense", "daily", "2025-05-01T00:00", "2025-05-09T00:00", []],
])("starts in a range: %s", (_what, start, rule, from, until, expected) => {
  expect(shown(repeatStarts(local(start), rule, local(from), local(until)))).toEqual(expected);
});

// Undefined lets the day's own number stand. With 31, the step from 28 February is set back to 31
// March.
test.each([
  ["2025-03-07", "weekdays", undefined, "2025-03-10"],
  ["2025-01-31", "monthly", undefined, "2025-02-28"],
  ["2025-02-28", "monthly", 31, "2025-03-31"],
  ["2027-02-28", "yearly", 29, "2028-02-29"],
  ["2025-12-25", "biweekly", undefined, "2026-01-08"],
  ["2025-12-25", "", undefined, null],
])("the day after %s by %s (begun on day %s) is %s", (day, rule, dayOfMonth, expected) => {
  expect(nextRepeatDay(day, rule, dayOfMonth)).toBe(expected);
});

// The nearest occurrence counts as the moved one. For 28 February that is 1 March, four months
// after 1 November, so the series start becomes 28 October. A move to 31 May steps back five
// months instead of six, since November has no 31st.
test.each([
  ["this week's to the afternoon", "2025-03-05T10:00", "weekly", "2025-05-07T14:00", "2025-03-05T14:00"],
  ["this week's to the day before", "2025-03-05T10:00", "weekly", "2025-05-06T10:00", "2025-03-04T10:00"],
  ["today's to the evening", "2025-03-05T10:00", "daily", "2025-05-07T23:00", "2025-03-05T23:00"],
  ["the 1st to the end of February", "2024-11-01T10:00", "monthly", "2025-02-28T10:00", "2024-10-28T10:00"],
  ["the 30th to the 31st", "2024-11-30T10:00", "monthly", "2025-05-31T10:00", "2024-12-31T10:00"],
  [
    "the 31st, on a 30th, to the afternoon",
    "2025-01-31T10:00",
    "monthly",
    "2025-04-30T14:00",
    "2025-01-31T14:00",
  ],
  ["a birthday", "1990-05-07T00:00", "yearly", "2025-05-09T00:00", "1990-05-09T00:00"],
  [
    "the first, still to come, to an earlier day",
    "2025-05-14T10:00",
    "weekly",
    "2025-05-08T10:00",
    "2025-05-08T10:00",
  ],
  [
    "the first, still to come, to a later day",
    "2025-05-14T10:00",
    "monthly",
    "2025-05-31T10:00",
    "2025-05-31T10:00",
  ],
])("a series moves along with one of its days: %s", (_what, start_time, repeat_rule, moved, expected) => {
  const series = { start_time, repeat_rule: repeat_rule as RepeatRule };
  // The fixed third argument decides which series are still to come, so the result does not hang
  // on the day of the run.
  expect(seriesStartAfterMove(series, local(moved), local("2025-05-07T09:00"))).toEqual(local(expected));
});
