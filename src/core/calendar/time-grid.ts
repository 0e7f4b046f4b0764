import { isDay } from "common/days";
import { RECORD_COLORS } from "common/record-colors";
import type { CalendarEvent, RepeatRule } from "common/tasks";

/** Pixels. */
export const HOUR_HEIGHT = 72;

/** Carries the id of a dragged event. */
export const CALENDAR_DRAG_TYPE = "application/x-brenlow-calendar";

export const WEEKDAY_LABELS = ["一", "二", "三", "四", "五", "六", "日"] as const;

export const EVENT_COLORS = RECORD_COLORS;

export const CALENDAR_REPEAT_OPTIONS: readonly { value: RepeatRule; label: string }[] = [
  { value: "", label: "不重复" },
  { value: "daily", label: "每天" },
  { value: "weekdays", label: "每个工作日" },
  { value: "weekly", label: "每周" },
  { value: "biweekly", label: "每两周" },
  { value: "monthly", label: "每月" },
  { value: "yearly", label: "每年" },
];

/** What the calendar shows on a day, as far as its identity goes. */
export type CalendarItemSource =
  | { type: "event"; id: number; raw: Pick<CalendarEvent, "start_time" | "external_source"> }
  | { type: "todo" | "holiday"; id: number; date?: string };

/** Tells the occurrences of one series apart. */
export const calendarItemKey = (item: CalendarItemSource) =>
  `${item.type}-${item.id}-${(item.type === "event" ? item.raw.start_time : item.date) ?? ""}`;

/** Events of a subscribed calendar can only be looked at. */
export const isExternalEvent = (item: CalendarItemSource) =>
  item.type === "event" && Boolean(item.raw.external_source);

/** "HH:mm"; the end of a day is 24:00. */
export const minutesToTime = (minutes: number) =>
  [Math.floor(minutes / 60), minutes % 60].map((part) => `${part}`.padStart(2, "0")).join(":");

/** Local midnight of a typed "yyyy-MM-dd", or null when there is no such day. */
export const parseDateInput = (text: string) => (isDay(text) ? new Date(`${text}T00:00:00`) : null);
