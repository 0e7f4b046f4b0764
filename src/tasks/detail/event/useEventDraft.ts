import type { CalendarEvent } from "common/tasks";
import { useEffect, useLayoutEffect, useMemo, useRef } from "react";
import { useToast } from "@/core/ui";
import { isGone, openDraft } from "../draft/draft";
import { eventFormAfterSaving, eventFormOf, withEventForm } from "./event-form";

/** Gets the event as it was edited, and as it was before. */
export type SaveEvent = (event: CalendarEvent, before: CalendarEvent) => Promise<unknown>;

function openEvent(event: CalendarEvent) {
  let saveEvent: SaveEvent = () => Promise.reject(new Error("The event is not shown yet"));
  const draft = openDraft(event, {
    formOf: eventFormOf,
    afterSaving: eventFormAfterSaving,
    send: (form, record) => saveEvent(withEventForm(record, form), record),
  });
  return {
    ...draft,
    follow(record: CalendarEvent, save: SaveEvent) {
      saveEvent = save;
      draft.receive(record);
    },
  };
}

/** The event as it is being edited. What was not saved on leaving a field is saved on leaving the event. */
export function useEventDraft(event: CalendarEvent, save: SaveEvent) {
  const toast = useToast();
  const first = useRef(event);
  first.current = event;
  // biome-ignore lint/correctness/useExhaustiveDependencies: later records of the same event are merged in
  const draft = useMemo(() => openEvent(first.current), [event.id]);

  useLayoutEffect(() => draft.follow(event, save));
  useEffect(
    () => () => {
      draft.leave().catch((error) => {
        if (!isGone(error)) toast.error("日程的最后一次修改未能保存，请重新打开确认");
      });
    },
    [draft, toast],
  );
  return draft;
}
