import { replacing, without } from "common/collections";
import type { CalendarEvent } from "common/tasks";
import { api, fresh } from "@/core/api";
import { causeOf, type Page } from "./page";

/** What the panel of the selected event does. */
export interface CalendarEventActions {
  /** Gives the event as the server has it now, and shows it. Rejects with the failure. */
  readCalendarEvent(event: CalendarEvent): Promise<CalendarEvent>;
  /**
   * Saves an event as it was edited, and as it was `opened`: the edit of one occurrence is carried over to its series.
   * Rejects with the failure.
   */
  saveCalendarEventFromPanel(edited: CalendarEvent, opened: CalendarEvent): Promise<void>;
  toggleCalendarEvent(event: CalendarEvent): Promise<void>;
  deleteCalendarEvent(event: CalendarEvent): Promise<void>;
}

/** The series as it is after one of its occurrences was moved or stretched. */
export function seriesAfterEdit(occurrence: CalendarEvent, edited: CalendarEvent): CalendarEvent {
  const { series_start_time, ...series } = edited;
  if (!series_start_time || !occurrence.repeat_rule) return series;
  const start = Date.parse(edited.start_time || occurrence.start_time);
  const offset = start - Date.parse(occurrence.start_time);
  const seriesStart = Date.parse(series_start_time) + offset;
  return {
    ...series,
    start_time: new Date(seriesStart).toISOString(),
    end_time: edited.end_time && new Date(seriesStart + Date.parse(edited.end_time) - start).toISOString(),
  };
}

/** What the panel goes on showing of a changed series: the occurrence that is open in it. */
function asOccurrence(series: CalendarEvent, { series_start_time, start_time, end_time }: CalendarEvent) {
  if (!series_start_time || !series.repeat_rule) return series;
  return { ...series, start_time, end_time, series_start_time: series.start_time };
}

export function createCalendarEvents(page: Page): CalendarEventActions {
  const { getState, setState, toast } = page;
  let answersTaken = 0;

  /** Gives the event as the panel shows it. */
  function take(event: CalendarEvent, shown: CalendarEvent) {
    answersTaken += 1;
    const taken = asOccurrence(event, shown);
    setState(({ calendarEvents, selectedEvent }) => ({
      calendarEvents: replacing(calendarEvents, event),
      selectedEvent: selectedEvent?.id === event.id ? taken : selectedEvent,
    }));
    return taken;
  }

  async function readCalendarEvent(event: CalendarEvent): Promise<CalendarEvent> {
    const takenBefore = answersTaken;
    const newest = await fresh(() => api.calendarEvents.get(event.id));
    // The answer may be older than what has been taken since.
    if (answersTaken !== takenBefore) return readCalendarEvent(event);
    // It may have been moved since it was asked for.
    const { selectedEvent } = getState();
    return take(newest, selectedEvent?.id === event.id ? selectedEvent : event);
  }

  return {
    readCalendarEvent,

    async saveCalendarEventFromPanel(edited, opened) {
      if (opened.external_source) return;
      const before = seriesAfterEdit(opened, opened);
      const wanted = Object.entries(seriesAfterEdit(opened, edited));
      // The rest may have been changed elsewhere since it was loaded.
      const changes = wanted.filter(([field, value]) => value !== before[field as keyof CalendarEvent]);
      take(await api.calendarEvents.update(edited.id, Object.fromEntries(changes)), edited);
    },

    async toggleCalendarEvent(event) {
      const { id, completed } = event;
      try {
        take(await api.calendarEvents.update(id, { completed: !completed }), event);
        if (!completed) toast.success("日程已完成");
      } catch (error) {
        toast.error(`更新日程失败：${causeOf(error)}`);
      }
    },

    async deleteCalendarEvent({ id }) {
      try {
        await api.calendarEvents.delete(id);
        setState(({ calendarEvents, selectedEvent }) => ({
          calendarEvents: without(calendarEvents, id),
          selectedEvent: selectedEvent?.id === id ? null : selectedEvent,
        }));
        toast.success("日程已删除");
      } catch (error) {
        toast.error(`删除日程失败：${causeOf(error)}`);
      }
    },
  };
}
