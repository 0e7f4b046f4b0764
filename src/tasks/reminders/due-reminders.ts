import { parseJsonObject } from "common/json";
import { MOST_REMINDER_MINUTES } from "common/reminder-codes";
import { splitCodes } from "common/task-codes";
import type { Todo } from "common/tasks";
import { subDays, subMinutes } from "date-fns";
import { parseDay } from "../rules/dates";

/** A task without a time of its own is due when the working day begins. */
const TIME_WITHOUT_TIME = "09:00";
export const TOLERANCE_MS = 60_000;

const DAYS: Record<string, number> = { "1d": 1, "3d": 3 };
const MINUTES: Record<string, number> = { "5m": 5, "10m": 10, "15m": 15, "30m": 30, "1h": 60 };

/** Up to when tasks are put off, by their id. */
export type Snoozes = Readonly<Record<string, string>>;

/** A task that was put off while it waited for the network may have another id by now. */
export const readSnoozes = (text: string, currentId = (todoId: number) => todoId): Snoozes =>
  Object.fromEntries(
    Object.entries(parseJsonObject(text) as Snoozes)
      .sort(([, a], [, b]) => Date.parse(a) - Date.parse(b))
      .map(([todoId, until]) => [currentId(Number(todoId)), until]),
  );

/** The entry for one more task. Past ones say nothing any more and go. */
export function snoozed(snoozes: Snoozes, todoId: number, until: Date, now = new Date()): Snoozes {
  const ahead = Object.entries(snoozes).filter(([, instant]) => Date.parse(instant) > now.getTime());
  return { ...Object.fromEntries(ahead), [todoId]: until.toISOString() };
}

function leadMinutes(code: string) {
  const [, custom] = /^custom:(.*)$/.exec(code) ?? [];
  if (custom === undefined) return MINUTES[code] ?? 0;
  return Math.min(Math.max(Number(custom) || 1, 1), MOST_REMINDER_MINUTES);
}

/** When a reminder of a task is due, in milliseconds. Null when never. */
function momentOf(todo: Todo, code: string, snoozes: Snoozes): number | null {
  const day = parseDay(todo.due_date);
  if (!day || (code === "0" && !todo.due_time)) return null;
  const [hours = 0, minutes = 0] = (todo.due_time || TIME_WITHOUT_TIME).split(":").map(Number);
  const due = new Date(day).setHours(hours, minutes);
  // Days go by the calendar: the time of day stays, also when the clocks change.
  const planned = subMinutes(subDays(due, DAYS[code] ?? 0), leadMinutes(code)).getTime();
  return Math.max(planned, Date.parse(snoozes[todo.id] ?? "") || 0);
}

/**
 * The reminders that are due now, and those that fell due since the last look, however long ago: a hidden tab or a
 * sleeping computer looks late. Each has a key that is new when the task is put off or moved.
 */
export function dueReminders(todos: Todo[], snoozes: Snoozes, lastLook: number, now: number) {
  const earliest = Math.min(lastLook, now - TOLERANCE_MS);
  const reminding = todos.filter((todo) => todo.reminder && !todo.completed);
  return reminding.flatMap((todo) => {
    return splitCodes(todo.reminder).flatMap((code) => {
      const moment = momentOf(todo, code, snoozes);
      const isDue = moment !== null && moment >= earliest && moment < now + TOLERANCE_MS;
      return isDue ? [{ todo, moment, key: `${todo.id}:${code}:${moment}` }] : [];
    });
  });
}
