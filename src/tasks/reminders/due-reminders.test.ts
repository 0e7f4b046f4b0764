import type { Todo } from "common/tasks";
import { expect, it } from "vitest";
import { sampleTodo } from "../testing";
import { dueReminders, readSnoozes, type Snoozes, snoozed } from "./due-reminders";

const at = (text: string) => new Date(`2025-${text}`);

/** How many of a task's reminders are due at a moment for one who looks all the time. */
const dueAt = (todo: Todo, snoozes: Snoozes, now: number) => dueReminders([todo], snoozes, now, now).length;

it.each([
  ["15m", "09:00", null, "03-05T08:45"],
  ["0", "09:00", null, "03-05T09:00"],
  ["1d", "09:00", null, "03-04T09:00"],
  ["3d", null, null, "03-02T09:00"],
  ["1h", null, null, "03-05T08:00"],
  ["custom:90", "09:00", null, "03-05T07:30"],
  ["custom:bald", "09:00", null, "03-05T08:59"],
  ["custom:20000", "09:00", null, "02-26T09:00"],
  ["15m", "09:00", "03-05T08:56", "03-05T08:56"],
  ["0", "09:00", "03-05T08:56", "03-05T09:00"],
])(
  "%s of a task due on 5 March at %s, put off to %s, reminds on %s",
  (reminder, due_time, snooze, moment) => {
    const todo = sampleTodo({ due_date: "2025-03-05", due_time, reminder });
    const snoozes: Snoozes = snooze ? { [todo.id]: at(snooze).toISOString() } : {};
    const due = at(moment).getTime();
    const around = [-60_000, -59_999, 60_000, 60_001].map((distance) => dueAt(todo, snoozes, due + distance));
    expect(around).toEqual([0, 1, 1, 0]);
  },
);

it.each<[string, Partial<Todo>]>([
  ["is done", { completed: true, due_time: "09:00", reminder: "0" }],
  ["has no time to be on time for", { due_time: null, reminder: "0" }],
  ["has no date", { due_date: null, due_time: "09:00", reminder: "0" }],
])("a task that %s is silent", (_case, fields) => {
  const todo = sampleTodo({ due_date: "2025-03-05", ...fields });
  expect(dueReminders([todo], {}, at("03-04T09:00").getTime(), at("03-06T09:00").getTime())).toEqual([]);
});

it("catches up on what fell due while nobody could look", () => {
  const todo = sampleTodo({ due_date: "2025-03-05", due_time: "09:00", reminder: "15m,0,1d" });
  const due = dueReminders([todo], {}, at("03-05T07:00").getTime(), at("03-05T12:00").getTime());
  expect(due).toHaveLength(2);
});

it("forgets that tasks were put off once that is over", () => {
  const before = { 7: at("03-04T10:00").toISOString(), 8: at("03-05T09:05").toISOString() };
  const after = snoozed(readSnoozes(JSON.stringify(before)), 9, at("03-05T09:10"), at("03-05T09:00"));
  expect(Object.keys(after)).toEqual(["8", "9"]);
  expect(readSnoozes("keine")).toEqual({});
});
