import type { CalendarEvent } from "common/tasks";
import { createStore } from "zustand/vanilla";
import { startPolling } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { createSaver, guardUnload, onPageHidden } from "@/core/saving";
import { createKeptForm, recordsLeft } from "@/core/saving/createKeptForm";
import { storedUser } from "@/core/session";
import type { CalendarEventActions } from "../../state/calendar-events";
import { isGone, isPassing, isRefusal } from "../../state/send-update";
import { EVENT_FIELD_NAMES, type EventForm, eventChanges, eventFormOf } from "./event-form";

const PLACE = "task-event:";
const TRY_AGAIN_EVERY_MS = 10_000;

export type EventStorage = Pick<
  CalendarEventActions,
  "readCalendarEvent" | "saveCalendarEventFromPanel" | "remakeCalendarEvent"
>;

/** `deleted` means elsewhere. */
type Trouble = "unsaved" | "deleted" | null;

const formerIds = new Map<number, number>();
/** Names an event and its draft, also once it was made anew and has another id. */
export const lastingId = (eventId: number) => formerIds.get(eventId) ?? eventId;
export const rememberFormerId = (eventId: number, formerId: number) =>
  void formerIds.set(eventId, lastingId(formerId));

/** An event has one draft in this tab, from its opening until the panel is closed and everything is stored. */
const drafts = new Map<string, EventDraft>();
const nameOf = (userId: number | undefined, eventId: number) => `${userId}:${lastingId(eventId)}`;

/** Whether the same may succeed later. */
const isTemporary = (error: unknown) => !isRefusal(error) || isPassing(error.status) || error.status === 401;

/** An event, or a whole series, as it is being edited. It is stored whenever a field is left. */
function createEventDraft(userId: number | undefined, event: CalendarEvent) {
  const name = nameOf(userId, event.id);
  const saver = createSaver<void>(() => {});
  const trouble = createStore<{ trouble: Trouble }>(() => ({ trouble: null }));
  let storage: EventStorage;
  let isShown = false;
  let triesAgain = true;
  let stop: (() => void) | undefined;

  const kept = createKeptForm<CalendarEvent, EventForm>(userId, {
    place: `${PLACE}${lastingId(event.id)}`,
    record: event,
    keepsRecord: true,
    formOf: eventFormOf,
    async read(): Promise<CalendarEvent> {
      const { id } = getState().record;
      try {
        return await storage.readCalendarEvent(id);
      } catch (error) {
        if (isGone(error) && id === getState().record.id) trouble.setState({ trouble: "deleted" });
        throw error;
      }
    },
    fieldNames: EVENT_FIELD_NAMES,
  });
  const { getState, change } = kept;
  const isSignedIn = () => storedUser()?.id === userId;

  async function send() {
    await kept.whenFound();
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
      triesAgain = !isAsking && isTemporary(error);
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
        firstAfterMs: 0,
        everyMs: TRY_AGAIN_EVERY_MS,
        ask() {
          if (triesAgain && isSignedIn()) return isShown ? save() : finish();
        },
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

  async function sendAnew() {
    if (trouble.getState().trouble !== "deleted") return;
    try {
      await kept.remakeAndStay((form, record, key) =>
        storage.remakeCalendarEvent({ ...record, ...eventChanges(form, record) }, key),
      );
    } catch (error) {
      triesAgain = isTemporary(error);
      throw error;
    }
    trouble.setState({ trouble: null });
    if (getState().isEdited) flush();
    else if (!isShown) stop?.();
  }

  function remake(): Promise<void> {
    saver.inTurn(sendAnew);
    return saver.outcome();
  }

  /** Saves all, for which an empty title goes back to the last one. */
  function saveToLeave() {
    const { form, record } = getState();
    if (!form.title.trim()) change({ title: record.title });
    return save();
  }

  /**
   * Stores what is left once nobody looks at it. An event that was deleted elsewhere while somebody wrote into it is
   * made anew.
   */
  async function finish() {
    try {
      await saveToLeave();
    } catch (error) {
      if (isShown || !stop) return;
      if (!isGone(error)) throw error;
      const { form, record } = getState();
      const known = eventFormOf(record);
      const isWritten = form.title !== known.title || form.description !== known.description;
      if (isWritten) await remake();
      else forget();
    }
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

    /** The panel is closed. What cannot be stored now is tried again, and is in the panel when it is opened again. */
    async leave() {
      isShown = false;
      if (!stop) return;
      if (isSignedIn()) await finish();
      else stop();
    },

    /** Stores what an ended page has left. */
    async takeUp(by: EventStorage) {
      storage = by;
      if (isShown) return;
      stop ??= start();
      await finish();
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

/** Stores what ended pages have left of events. What waits for a choice is told of by `onQuestion`. */
export async function sendLeftEvents(
  userId: number,
  storage: EventStorage,
  onQuestion: (text: string) => void,
) {
  for (const [id, event] of await recordsLeft<CalendarEvent>(userId, PLACE)) {
    rememberFormerId(event.id, Number(id));
    const draft = eventDraftOf(userId, event);
    draft.takeUp(storage).catch((error) => {
      if (draft.kept.getState().changedTwice.length > 0)
        onQuestion(`日程「${event.title}」：${messageOf(error, "还没有保存")}`);
    });
  }
}
