import type { CalendarEvent } from "common/tasks";
import { useEffect, useLayoutEffect, useMemo } from "react";
import { usePolling } from "@/core/async";
import { takeTextSlot } from "@/core/saving/takeTextSlot";
import { useAuth } from "@/core/session";
import { localStore, TYPED } from "@/core/storage";
import { createDraft } from "../draft/draft";
import type { TextsPlace } from "../draft/kept-texts";
import { useShownDraft } from "../draft/useShownDraft";
import { eventFormAfterSaving, eventFormOf, withEventForm } from "./event-form";

/** Gives the event as the server has it now. */
export type ReadEvent = (event: CalendarEvent) => Promise<CalendarEvent>;
/** Gets the event as it was edited, and as it was before. */
export type SaveEvent = (event: CalendarEvent, before: CalendarEvent) => Promise<unknown>;

const FOLLOW_EVERY_MS = 60_000;

function createOpenEvent(event: CalendarEvent, userId?: number) {
  let textsPlace: TextsPlace | undefined;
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
    textsPlace: () => textsPlace,
  });

  async function findTexts(until: AbortSignal) {
    const key = await takeTextSlot(`${TYPED}${userId}:event:${event.id}`, until);
    if (until.aborted) return;
    textsPlace = { store: localStore, key };
    draft.recover();
    draft.flush();
  }

  return {
    ...draft,
    follow(record: CalendarEvent, read: ReadEvent, save: SaveEvent) {
      readEvent = read;
      saveEvent = save;
      draft.receive(record);
    },
    /** Without a network nothing but the browser's storage has the texts when the page ends. */
    start() {
      const life = new AbortController();
      void findTexts(life.signal);
      return () => life.abort();
    },
  };
}

/** The event as it is being edited. What was not saved on leaving a field is saved on leaving the event. */
export function useEventDraft(event: CalendarEvent, read: ReadEvent, save: SaveEvent) {
  const userId = useAuth().user?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: later records of the same event are merged in
  const draft = useMemo(() => createOpenEvent(event, userId), [event.id, userId]);
  useLayoutEffect(() => draft.follow(event, read, save));
  usePolling({ key: event.id, firstAfterMs: 0, everyMs: FOLLOW_EVERY_MS, ask: () => read(event) });
  useEffect(() => draft.start(), [draft]);
  useShownDraft(draft, "日程的最后一次修改未能保存，请重新打开确认");
  return draft;
}
