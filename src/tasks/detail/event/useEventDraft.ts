import type { CalendarEvent } from "common/tasks";
import { useLayoutEffect, useMemo } from "react";
import { usePolling } from "@/core/async";
import { createDraft } from "../draft/draft";
import { useShownDraft } from "../draft/useShownDraft";
import { eventFormAfterSaving, eventFormOf, withEventForm } from "./event-form";

/** Gives the event as the server has it now. */
export type ReadEvent = (event: CalendarEvent) => Promise<CalendarEvent>;
/** Gets the event as it was edited, and as it was before. */
export type SaveEvent = (event: CalendarEvent, before: CalendarEvent) => Promise<unknown>;

const FOLLOW_EVERY_MS = 60_000;

function createOpenEvent(event: CalendarEvent) {
  let readEvent: ReadEvent = () => Promise.reject(new Error("The event is not shown yet"));
  let saveEvent: SaveEvent;
  const draft = createDraft(event, {
    formOf: eventFormOf,
    afterSaving: eventFormAfterSaving,
    async send({ record }) {
      const newest = await readEvent(record);
      // A text that another device has written meanwhile comes to stand before the one that was typed here.
      draft.receive(newest);
      await saveEvent(withEventForm(newest, draft.getState().form), newest);
    },
    storageKey: ({ id }) => `kelvadore:event-draft:${id}`,
  });
  return {
    ...draft,
    follow(record: CalendarEvent, read: ReadEvent, save: SaveEvent) {
      readEvent = read;
      saveEvent = save;
      draft.receive(record);
    },
  };
}

/** The event as it is being edited. What was not saved on leaving a field is saved on leaving the event. */
export function useEventDraft(event: CalendarEvent, read: ReadEvent, save: SaveEvent) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: later records of the same event are merged in
  const draft = useMemo(() => createOpenEvent(event), [event.id]);
  useLayoutEffect(() => draft.follow(event, read, save));
  usePolling({ key: event.id, firstAfterMs: 0, everyMs: FOLLOW_EVERY_MS, ask: () => read(event) });
  useShownDraft(draft, "日程的最后一次修改未能保存，请重新打开确认");
  return draft;
}
