import { MOST_REMINDER_MINUTES } from "common/reminder-codes";
import { splitCodes } from "common/task-codes";

const CUSTOM = "custom:";

/** The lead that the user typed, if there is one. */
export const customReminder = (reminders: string) =>
  splitCodes(reminders).find((code) => code.startsWith(CUSTOM));

export const reminderMinutes = (code: string) => code.slice(CUSTOM.length);

/** Gives a typed lead other minutes, in its place. */
export function withMinutes(reminders: string, code: string, typed: string) {
  const minutes = Math.min(Math.max(Math.round(Number(typed)) || 1, 1), MOST_REMINDER_MINUTES);
  return splitCodes(reminders)
    .map((other) => (other === code ? CUSTOM + minutes : other))
    .join(",");
}
