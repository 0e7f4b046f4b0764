/*
 * Checks the pure functions that turn a schedule and a day into the fields to change. The table
 * lays each partial result over one full schedule, the range test feeds each result into the next
 * pick, and the last test looks at both ends of the 42-day sheet.
 */
import { toLocalDateText } from "common/days";
import { expect, test } from "vitest";

import { monthDays, moveDue, moveStart, pickRangeDay, planFor, type Schedule } from "./schedule";

const plan = (fields: Partial<Schedule> = {}): Schedule => ({
  start_date: "",
  start_time: "",
  due_date: "",
  due_time: "",
  reminder: "",
  ...fields,
});
/**
 * Start and end differ by a day and every field is filled, so a field that is moved, cleared or
 * left alone can be told apart. Days compare as text, which works because yyyy-MM-dd sorts by
 * date.
 */
const busy = plan({
  start_date: "2025-03-08",
  start_time: "08:00",
  due_date: "2025-03-09",
  due_time: "10:00",
  reminder: "15m",
});

// Clearing the end clears the start as well, because any day's text sorts after "" and is cut down
// to it.
test.each<[string, Partial<Schedule>, Partial<Schedule>]>([
  [
    "tonight, with a start that lay later",
    planFor(busy, "2025-03-05", "20:00"),
    { start_date: "2025-03-05", start_time: "", due_date: "2025-03-05", due_time: "20:00" },
  ],
  ["no plan takes the reminders along", planFor(busy, ""), plan()],
  [
    "an earlier end takes the start along and keeps the times",
    moveDue(busy, "2025-03-05"),
    { start_date: "2025-03-05", due_date: "2025-03-05", due_time: "10:00" },
  ],
  ["without an end there is no start", moveDue(busy, ""), { start_date: "", due_date: "" }],
  [
    "a time of midnight goes with the next move",
    moveDue({ ...busy, due_time: "00:00" }, "2025-03-10"),
    { due_date: "2025-03-10", due_time: "" },
  ],
  [
    "a later start takes the end along",
    moveStart(busy, "2025-03-12"),
    { start_date: "2025-03-12", due_date: "2025-03-12" },
  ],
  ["a start alone gives no end", moveStart(plan(), "2025-03-12"), { start_date: "2025-03-12", due_date: "" }],
])("%s", (_, change, expected) => {
  // Both sides lie over `busy`, so a row names only what differs from it. The first row says
  // nothing of the reminder and thereby expects "15m" to stay.
  expect({ ...busy, ...change }).toEqual({ ...busy, ...expected });
});

test("picking a range", () => {
  // Carried from pick to pick, since what a click does depends on the range so far.
  let schedule = plan();
  const ranges = ["2025-03-10", "2025-03-08", "2025-03-15", "2025-03-20"].map((day) => {
    schedule = { ...schedule, ...pickRangeDay(schedule, day) };
    return [schedule.start_date.slice(-2), schedule.due_date.slice(-2)];
  });
  // The 10th sets both ends. The 8th lies before the start, so the end falls back to the 10th. The
  // 15th completes the range, and the 20th begins a new one.
  expect(ranges).toEqual([
    ["10", "10"],
    ["10", "10"],
    ["10", "15"],
    ["20", "20"],
  ]);
});

test("the month's sheet begins on the Monday on or before the first", () => {
  const ends = (month: Date) =>
    [monthDays(month)[0], monthDays(month)[41]].map((day) => toLocalDateText(day as Date));
  // Months count from 0. 1 September 2025 is a Monday and opens its own sheet; 1 June 2025 is a
  // Sunday, so its sheet begins six days earlier.
  expect(ends(new Date(2025, 8))).toEqual(["2025-09-01", "2025-10-12"]);
  expect(ends(new Date(2025, 5))).toEqual(["2025-05-26", "2025-07-06"]);
});
