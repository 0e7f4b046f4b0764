import { toLocalDateText } from "common/days";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { sampleTodo } from "../testing";
import {
  agendaDayLabel,
  agendaWindow,
  comingSaturday,
  dateRangeLabel,
  isDueTodayOrOverdue,
  isOverdue,
  nextMonday,
} from "./dates";

test.each([
  ["today", { due_date: "2025-03-05" }, "今天"],
  ["tomorrow with a time", { due_date: "2025-03-06", due_time: "09:30" }, "明天 09:30"],
  ["a day the server wrote with a time", { due_date: "2025-03-07T00:00:00.000Z" }, "后天"],
  ["yesterday", { due_date: "2025-03-04" }, "3月4日"],
  ["a range", { start_date: "2025-03-05", due_date: "2025-03-12", due_time: "18:00" }, "3/5–3/12 18:00"],
  [
    "one day from start to end",
    { start_date: "2025-03-05", start_time: "10:00", due_date: "2025-03-05" },
    "今天 10:00",
  ],
  ["only a start", { start_date: "2025-04-01" }, "4月1日"],
  ["no date", { due_time: "09:00" }, ""],
])("date label of %s", (_what, fields, expected) => {
  expect(dateRangeLabel(sampleTodo(fields), new Date(2025, 2, 5, 23, 30))).toBe(expected);
});

test("a task is overdue from the day after it was due until it is done", () => {
  const due = (due_date: string | null, fields = {}) => sampleTodo({ due_date, ...fields });
  const today = "2025-03-05";
  expect(isOverdue(due("2025-03-04"), today)).toBe(true);
  expect(isOverdue(due("2025-03-05"), today)).toBe(false);
  expect(isOverdue(due(null), today)).toBe(false);
  expect(isOverdue(due("2025-03-04", { completed: true }), today)).toBe(false);
  expect(isDueTodayOrOverdue(due("2025-03-05"), today)).toBe(true);
  expect(isDueTodayOrOverdue(due("2025-03-05", { abandoned: true }), today)).toBe(false);
});

test.each([
  ["2025-03-05", "2025-03-08", "2025-03-10"],
  ["2025-03-08", "2025-03-08", "2025-03-10"],
  ["2025-03-09", "2025-03-15", "2025-03-10"],
  ["2025-03-10", "2025-03-15", "2025-03-17"],
])("from %s the coming Saturday is %s, next Monday %s", (today, saturday, monday) => {
  const now = new Date(`${today}T12:00`);
  expect([comingSaturday(now), nextMonday(now)]).toEqual([saturday, monday]);
});

describe.each(["Asia/Shanghai", "Europe/Berlin"])("in %s", (zone) => {
  beforeAll(() => vi.stubEnv("TZ", zone));
  afterAll(() => vi.unstubAllEnvs());

  test("a week of the agenda has seven whole days, also when the clocks change", () => {
    const { start, end } = agendaWindow("week", new Date("2025-03-28T23:59"));
    expect([toLocalDateText(start), start.getHours()]).toEqual(["2025-03-28", 0]);
    expect([toLocalDateText(end), end.getHours(), end.getMinutes()]).toEqual(["2025-04-03", 23, 59]);
  });

  test.each([
    ["2025-12-31T09:00", "今天，12月31日，星期三"],
    ["2026-01-01T00:00", "明天，2026年1月1日，星期四"],
    ["2026-01-02T00:00", "2026年1月2日，星期五"],
  ])("%s is headed %s", (day, expected) => {
    expect(agendaDayLabel(new Date(day), new Date("2025-12-31T22:00"))).toBe(expected);
  });
});
