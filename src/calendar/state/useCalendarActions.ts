import { toLocalDateText } from "common/days";
import type { CalendarEvent } from "common/tasks";
import { useEffect, useEffectEvent, useState } from "react";
import { useNavigate, useSearchParams } from "react-router";
import { api, fresh } from "@/core/api";
import { useAction } from "@/core/async";
import { seriesOf } from "@/core/calendar/seriesOf";
import { messageOf } from "@/core/messageOf";
import { useFormOfDeleted } from "@/core/saving/useFormOfDeleted";
import { useComposeQueryAction, useToast } from "@/core/ui";
import { type EventForm, formOf, localMoment, newEventForm } from "../rules/event-form";
import { type CalendarItem, linkedStart, spanOf } from "../rules/items";
import type { CalendarData } from "./useCalendarData";
import type { CalendarViewState } from "./useCalendarView";

/** What every form of the board can do with days and items, and the editor that this opens. */
export function useCalendarActions(
  { selected, selectDay, jumpToDate }: CalendarViewState,
  { showSaved, showTick }: CalendarData,
) {
  const navigate = useNavigate();
  const toast = useToast();
  const moving = useAction("调整时间失败");
  const [editor, setEditor] = useState<{ form: EventForm; edited?: CalendarEvent; isPlaced?: boolean }>();

  const openNewEventEditor = (day: Date, time?: string, allDay?: boolean) =>
    setEditor({ form: newEventForm(day, time, allDay), isPlaced: Boolean(time || allDay) });
  function openEventEditor(event: CalendarEvent) {
    const edited = seriesOf(event);
    setEditor({ form: formOf(edited), edited });
  }

  useFormOfDeleted("event", api.calendarEvents.get, editor !== undefined, openEventEditor);
  useComposeQueryAction("event", () => openNewEventEditor(selected));
  const linkedId = Number(useSearchParams()[0].get("event"));
  const showLinked = useEffectEvent((event: CalendarEvent) => {
    // Somebody who could not wait has begun another one.
    if (editor) return;
    jumpToDate(linkedStart(event, new Date()));
    openEventEditor(event);
  });
  useEffect(() => {
    if (!Number.isInteger(linkedId) || linkedId <= 0) return;
    let isWanted = true;
    setEditor(undefined);
    fresh(() => api.calendarEvents.get(linkedId)).then(
      (event) => isWanted && showLinked(event),
      (error) => isWanted && toast.error(messageOf(error, "关联日程不存在")),
    );
    return () => {
      isWanted = false;
    };
  }, [linkedId, toast]);

  return {
    editor,
    closeEditor: () => setEditor(undefined),
    selectDay,
    openNewEventEditor,
    openCalendarItem(item: CalendarItem) {
      if (item.type === "event") openEventEditor(item.raw);
      else if (item.type === "todo") navigate(`/todos?todo=${item.id}`);
    },
    async toggleItemCompleted(item: CalendarItem) {
      const { type, id } = item;
      const completed = !item.completed;
      const [list, family] =
        type === "event" ? (["events", api.calendarEvents] as const) : (["todos", api.todos] as const);
      try {
        const isLast = await showTick({ list, id, completed }, () => family.update(id, { completed }));
        if (completed && isLast) toast.success("已完成");
      } catch {
        toast.error("更新完成状态失败");
      }
    },
    moveEventToSlot: (event: CalendarEvent, day: Date, time: string) =>
      moving.run(async () => {
        const before = spanOf(event);
        const start = localMoment(toLocalDateText(day), time);
        const end = new Date(+start + before.end - before.start);
        const moved = await api.calendarEvents.update(event.id, {
          start_time: start.toISOString(),
          end_time: end.toISOString(),
        });
        toast.success("日程时间已调整");
        await showSaved(moved);
      }),
  };
}

export type CalendarActions = ReturnType<typeof useCalendarActions>;
