import { newId } from "common/new-id";
import type { CalendarEvent } from "common/tasks";
import { createStore } from "zustand/vanilla";
import { startPolling } from "@/core/async";
import { createSaver, guardUnload, onPageHidden } from "@/core/saving";
import { createKeptForm } from "@/core/saving/createKeptForm";
import { storedUser } from "@/core/session";
import type { CalendarEventActions } from "../../state/calendar-events";
import { isGone, isPassing, isRefusal } from "../../state/send-update";
import { EVENT_FIELD_NAMES, type EventForm, eventChanges, eventFormOf } from "./event-form";

const TRY_AGAIN_EVERY_MS = 10_000;
/** By then the text that an earlier page has left is found. */
const FIRST_TRY_AFTER_MS = 500;

export type EventStorage = Pick<
  CalendarEventActions,
  "readCalendarEvent" | "saveCalendarEventFromPanel" | "remakeCalendarEvent"
>;

/** `deleted` means elsewhere. */
type Trouble = "unsaved" | "deleted" | null;

/** An event has one draft in this tab, from its opening until the panel is closed and everything is stored. */
const drafts = new Map<string, EventDraft>();
const nameOf = (userId: number | undefined, eventId: number) => `${userId}:${eventId}`;

/** An event, or a whole series, as it is being edited. It is stored whenever a field is left. */
function createEventDraft(userId: number | undefined, event: CalendarEvent) {
  const name = nameOf(userId, event.id);
  const key = newId();
  const saver = createSaver<void>(() => {});
  const trouble = createStore<{ trouble: Trouble }>(() => ({ trouble: null }));
  let storage: EventStorage;
  let isShown = false;
  let triesAgain = true;
  let stop: (() => void) | undefined;

  const kept = createKeptForm<CalendarEvent, EventForm>(userId, {
    place: `task-event:${event.id}`,
    record: event,
    formOf: eventFormOf,
    async read() {
      try {
        return await storage.readCalendarEvent(event.id);
      } catch (error) {
        if (isGone(error)) trouble.setState({ trouble: "deleted" });
        throw error;
      }
    },
    fieldNames: EVENT_FIELD_NAMES,
  });
  const { getState, change } = kept;
  const isSignedIn = () => storedUser()?.id === userId;

  async function send() {
    const { isEdited, form } = getState();
    // No event goes without a title.
    if (isEdited && !form.title.trim()) return;
    triesAgain = false;
    try {
      if (isEdited)
        await kept.saveAndStay((form, newest) =>
          storage.saveCalendarEventFromPanel(newest, eventChanges(form, newest)),
        );
      if (trouble.getState().trouble === "unsaved") trouble.setState({ trouble: null });
    } catch (error) {
      const isAsking = getState().changedTwice.length > 0;
      triesAgain = !isAsking && (!isRefusal(error) || isPassing(error.status) || error.status === 401);
      trouble.setState({ trouble: isGone(error) ? "deleted" : isAsking ? null : "unsaved" });
      throw error;
    }
    if (!isShown && !getState().isEdited) stop?.();
  }

  function save(): Promise<void> {
    saver.inTurn(send);
    return saver.outcome();
  }
  const flush = () => void save().catch(() => {});

  function start() {
    drafts.set(name, draft);
    const stops = [
      kept.start(),
      startPolling({
        firstAfterMs: FIRST_TRY_AFTER_MS,
        everyMs: TRY_AGAIN_EVERY_MS,
        ask: () => (triesAgain && isSignedIn() ? save() : undefined),
      }),
      onPageHidden(flush),
      guardUnload(() => {
        if (!isShown || !getState().isEdited) return false;
        flush();
        return true;
      }),
    ];
    return () => {
      for (const end of stops) end();
      stop = undefined;
      drafts.delete(name);
    };
  }

  /** Drops what was typed: it is stored otherwise, or the user has given it up. */
  function forget() {
    kept.forgetEdits();
    stop?.();
  }

  async function remake() {
    const { form, record } = getState();
    await storage.remakeCalendarEvent({ ...record, ...eventChanges(form, record) }, key);
    forget();
  }

  /** Saves all, for which an empty title goes back to the last one. */
  function saveToLeave() {
    const { form, record } = getState();
    if (!form.title.trim()) change({ title: record.title });
    return save();
  }

  const draft = {
    kept,
    trouble,
    change,
    save,
    flush,
    saveToLeave,
    remake,
    forget,
    keepOwn(part: string) {
      kept.keepOwn(part);
      flush();
    },
    takeTheirs(part: string) {
      kept.takeTheirs(part);
      flush();
    },

    show(by: EventStorage) {
      storage = by;
      isShown = true;
      stop ??= start();
    },

    /**
     * The panel is closed. What cannot be stored now is tried again, and is in the panel when it is opened again. Gives
     * whether the event was made anew, since it was deleted elsewhere while somebody wrote into it.
     */
    async leave(): Promise<boolean> {
      isShown = false;
      if (!stop) return false;
      if (!isSignedIn()) {
        stop();
        return false;
      }
      try {
        await saveToLeave();
      } catch (error) {
        if (isShown || !stop) return false;
        if (!isGone(error)) throw error;
        const { form, record } = getState();
        const known = eventFormOf(record);
        const isWritten = form.title !== known.title || form.description !== known.description;
        if (isWritten) await remake();
        else forget();
        return isWritten;
      }
      return false;
    },
  };
  return draft;
}

export type EventDraft = ReturnType<typeof createEventDraft>;

export const eventDraftOf = (userId: number | undefined, event: CalendarEvent): EventDraft =>
  drafts.get(nameOf(userId, event.id)) ?? createEventDraft(userId, event);

/** For an event that the user has deleted. */
export const forgetEventDraft = (userId: number, eventId: number) =>
  drafts.get(nameOf(userId, eventId))?.forget();
