import type { CalendarEvent } from "common/tasks";
import { useLayoutEffect, useMemo } from "react";
import { createDraft } from "../draft/draft";
import { useShownDraft } from "../draft/useShownDraft";
import { eventFormAfterSaving, eventFormOf, withEventForm } from "./event-form";

/** Gets the event as it was edited, and as it was before. */
export type SaveEvent = (event: CalendarEvent, before: CalendarEvent) => Promise<unknown>;

function createOpenEvent(event: CalendarEvent) {
  let saveEvent: SaveEvent = () => Promise.reject(new Error("The event is not shown yet"));
  const draft = createDraft(event, {
    formOf: eventFormOf,
    afterSaving: eventFormAfterSaving,
    send: ({ form, record }) => saveEvent(withEventForm(record, form), record),
    storageKey: ({ id }) => `kelvadore:event-draft:${id}`,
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: later records of the same event are merged in
  const draft = useMemo(() => createOpenEvent(event), [event.id]);
  useLayoutEffect(() => draft.follow(event, save));
  useShownDraft(draft, "日程的最后一次修改未能保存，请重新打开确认");
  return draft;
}
