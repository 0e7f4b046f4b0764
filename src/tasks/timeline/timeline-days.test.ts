/*
 * Checks the day arithmetic of the timeline. The first table puts spans into one fixed window; the
 * second follows a whole drag, from a task's dates to its span, through the dragged span and back
 * to dates.
 */
import { expect, it } from "vitest";
import {
  barPlace,
  type DragMode,
  datesOf,
  draggedSpan,
  isInWindow,
  type Span,
  spanOf,
} from "./timeline-days";

/**
 * A single day stands for both ends: "03-09" gives 2025-03-09 twice.
 */
const span = (text: string): Span => {
  const [from = "", to = from] = text.split(" ").map((day) => `2025-${day}`);
  return { from, to };
};

// The window runs from 10 to 23 March, columns 0 to 13. The last two spans miss it by one day and
// still get a bar, held at the edge.
it.each<[string, object, boolean?]>([
  ["03-10 03-12", { column: 0, days: 3, beginsBefore: false, endsAfter: false }],
  ["03-01 03-10", { column: 0, days: 1, beginsBefore: true, endsAfter: false }],
  ["03-23 04-02", { column: 13, days: 1, beginsBefore: false, endsAfter: true }],
  ["02-01 05-01", { column: 0, days: 14, beginsBefore: true, endsAfter: true }],
  ["03-09", { column: 0, days: 1, beginsBefore: true, endsAfter: false }, false],
  ["03-24", { column: 13, days: 1, beginsBefore: false, endsAfter: true }, false],
])("a bar over %s stands in the fortnight from 10 March at %o", (text, place, isInside = true) => {
  expect(isInWindow(span(text), "2025-03-10")).toBe(isInside);
  expect(barPlace(span(text), "2025-03-10")).toEqual(place);
});

// After the name come start, due date, mode and days, then the expected dates. The swapped pair 12
// and 10 March is read as a span from 10 to 12, so one day on it becomes 11 to 13.
it.each<[string, string | null, string | null, DragMode, number, string | null, string | null]>([
  ["moves both dates over the end of a month", "02-27", "03-02", "move", 3, "03-02", "03-05"],
  ["gives a task with a due date alone no start", null, "03-10", "move", -1, null, "03-09"],
  ["gives a task with a start alone no due date", "03-10", null, "move", 1, "03-11", null],
  ["gives a stretched task both dates", null, "03-10", "end", 2, "03-10", "03-12"],
  ["stops the start at the end", "03-10", "03-12", "start", 9, "03-12", "03-12"],
  ["stops the end at the start", "03-10", "03-12", "end", -9, "03-10", "03-10"],
  ["puts swapped dates in order", "03-12", "03-10", "move", 1, "03-11", "03-13"],
])("%s", (_case, start, due, mode, days, newStart, newDue) => {
  const date = (text: string | null) => text && `2025-${text}`;
  const todo = { start_date: date(start), due_date: date(due) };
  const before = spanOf(todo);
  if (!before) throw new Error("The task has no date");
  expect(datesOf(todo, draggedSpan(before, mode, days), mode)).toEqual({
    start_date: date(newStart),
    due_date: date(newDue),
  });
});
