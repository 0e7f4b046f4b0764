import { toggledList } from "./collections";
import { splitCodes } from "./task-codes";

/** How long before its time a task reminds: "0", "5m", … "3d", or "custom:" and minutes. */
export type TodoReminderCode = string;

/** The choices of every reminder select. Further leads are written "custom:" and minutes. */
export const REMINDER_OPTIONS = [
  { value: "", label: "不提醒" },
  { value: "0", label: "准时" },
  { value: "5m", label: "提前5分钟" },
  { value: "10m", label: "提前10分钟" },
  { value: "15m", label: "提前15分钟" },
  { value: "30m", label: "提前30分钟" },
  { value: "1h", label: "提前1小时" },
  { value: "1d", label: "提前1天" },
  { value: "3d", label: "提前3天" },
] as const;

export const MOST_REMINDER_MINUTES = 7 * 24 * 60;

const CODES: Record<number, TodoReminderCode> = { 5: "5m", 15: "15m", 30: "30m", 60: "1h", 1440: "1d" };

export function reminderCodeForMinutes(minutes: number): TodoReminderCode | null {
  if (!(minutes >= 1)) return null;
  const whole = Math.min(Math.round(minutes), MOST_REMINDER_MINUTES);
  return CODES[whole] ?? `custom:${whole}`;
}

export const isReminderCode = (code: TodoReminderCode) =>
  /^custom:\d+$/.test(code) || REMINDER_OPTIONS.some(({ value }) => value === code);

export function reminderLabel(code: TodoReminderCode) {
  const minutes = Number(/^custom:(\d+)$/.exec(code)?.[1]);
  if (!minutes) return REMINDER_OPTIONS.find((option) => option.value === code)?.label ?? code;
  if (minutes % 1440 === 0) return `提前${minutes / 1440}天`;
  return minutes % 60 === 0 ? `提前${minutes / 60}小时` : `提前${minutes}分钟`;
}

/** A task's reminders without the code when they hold it, else with it at the end. */
export function toggleCode(text: string | null | undefined, code: TodoReminderCode) {
  return toggledList(splitCodes(text), code).join(",");
}
