import { DAY_MS, daysBetween, lastWholeDay, minutesOf, plusDays, toLocalDateText } from "common/days";
import { endAfterMove } from "common/repeat";
import type { CalendarEvent, RepeatRule } from "common/tasks";
import { addMinutes } from "date-fns";
import { EVENT_COLORS, minutesToTime } from "@/core/calendar";
import { formatClock } from "@/core/format/dates";
import { changedFields } from "@/core/keep-known";
import type { FieldNames } from "@/core/saving/edits";
import { HOUR_MS, spanOf } from "./items";
import { DAY_MINUTES } from "./placement";

export interface EventForm extends Pick<CalendarEvent, "title" | "color" | "importance" | "urgency"> {
  date: string;
  endDate: string;
  startTime: string;
  /** Empty for an event without an end. */
  endTime: string;
  allDay: boolean;
  description: string;
  repeat: RepeatRule;
  /** Whether the end was set here. One that was not follows the start. */
  isEndSet?: boolean;
}

export const localMoment = (day: string, time: string) => new Date(`${day}T${time || "00:00"}:00`);

const laterSameDay = (time: string, minutes: number) =>
  minutesToTime(Math.min(minutesOf(time) + minutes, DAY_MINUTES - 1));

export function newEventForm(day: Date, startTime = "09:00", allDay = false): EventForm {
  const date = toLocalDateText(day);
  const color = EVENT_COLORS[Math.floor(Math.random() * EVENT_COLORS.length)] ?? EVENT_COLORS[0];
  return {
    title: "",
    date,
    endDate: date,
    startTime,
    endTime: laterSameDay(startTime, 60),
    allDay,
    color,
    description: "",
    importance: "low",
    urgency: "low",
    repeat: "",
  };
}

export function formOf(event: CalendarEvent): EventForm {
  const { title, color, importance, urgency } = event;
  const [start, end] = [new Date(event.start_time), new Date(event.end_time ?? event.start_time)];
  return {
    title,
    color,
    importance,
    urgency,
    date: toLocalDateText(start),
    endDate: event.all_day ? lastWholeDay(start, end) : toLocalDateText(end),
    startTime: formatClock(start),
    endTime: event.end_time ? formatClock(end) : "",
    allDay: event.all_day,
    description: event.description ?? "",
    repeat: event.repeat_rule ?? "",
  };
}

/** Whole days and a night move as they are. Otherwise a later end stays where it is. */
export function withDate(form: EventForm, date: string): EventForm {
  const span = editorSpan(form);
  const movesWhole = !form.isEndSet && (!span || span.end - span.start < DAY_MS);
  const endDate = movesWhole
    ? plusDays(date, daysBetween(form.date, form.endDate))
    : form.endDate === form.date || form.endDate < date
      ? date
      : form.endDate;
  return { ...form, date, endDate };
}

/** The end comes along, be it into the next day. */
export function withStartTime(form: EventForm, startTime: string): EventForm {
  if (form.isEndSet || !form.endTime) return { ...form, startTime };
  const delay = minutesOf(startTime) - minutesOf(form.startTime);
  const end = addMinutes(localMoment(form.endDate, form.endTime), delay);
  return { ...form, startTime, endDate: toLocalDateText(end), endTime: formatClock(end) };
}

export const withFocusPreset = (form: EventForm): EventForm => ({
  ...form,
  title: form.title.trim() ? form.title : "专注时段",
  allDay: false,
  endDate: form.date,
  endTime: laterSameDay(form.startTime, 50),
  color: "#6366f1",
  description: form.description || "专注完成一项重要工作，期间减少通知与切换。",
});

export function editorSpan({ allDay, date, endDate, startTime, endTime }: EventForm) {
  if (allDay || !date) return undefined;
  const start = +localMoment(date, startTime);
  return { start, end: endTime ? +localMoment(endDate || date, endTime) : start + HOUR_MS };
}

export const conflictsWith = (
  span: { start: number; end: number },
  events: CalendarEvent[],
  ownId?: number,
) =>
  events.filter((event) => {
    const { start, end } = spanOf(event);
    return event.id !== ownId && !event.all_day && start < span.end && span.start < end;
  });

export function endsTooEarly(form: EventForm) {
  const span = editorSpan(form);
  return span ? !(span.end > span.start) : form.endDate < form.date;
}

function endOf(form: EventForm, start: Date, edited?: CalendarEvent) {
  const { allDay, date, endDate, endTime } = form;
  if (!allDay) return endTime ? localMoment(endDate || date, endTime) : undefined;
  const kept = edited?.all_day ? endAfterMove(edited, start) : undefined;
  if (kept && lastWholeDay(start, kept) === endDate) return kept;
  return endDate > date ? new Date(`${endDate}T23:59:59`) : undefined;
}

export function eventBody(form: EventForm, edited?: CalendarEvent): Partial<CalendarEvent> {
  const start = localMoment(form.date, form.allDay ? "" : form.startTime);
  return {
    title: form.title.trim(),
    description: form.description || null,
    start_time: start.toISOString(),
    end_time: endOf(form, start, edited)?.toISOString() ?? null,
    all_day: form.allDay,
    color: form.color,
    importance: form.importance,
    urgency: form.urgency,
    repeat_rule: form.repeat || null,
  };
}

export const EVENT_FIELD_NAMES: FieldNames<EventForm> = {
  title: "标题",
  date: "时间",
  startTime: "时间",
  endDate: "时间",
  endTime: "时间",
  allDay: "时间",
  isEndSet: "时间",
  repeat: "重复",
  description: "描述",
  color: null,
  importance: null,
  urgency: null,
};

export const eventChanges = (form: EventForm, edited: CalendarEvent) =>
  changedFields(eventBody(formOf(edited), edited), eventBody(form, edited), [
    "start_time",
    "end_time",
    "all_day",
  ]);
