/*
 * Serves the signed-in user's calendar events: a list by range, and reading, creating, changing
 * and deleting single ones. Bodies pass their schema before anything is stored, and the work
 * itself is left to `createEvents`, with the user's id handed to each call.
 */
import { DAY_MS, marginOfRange } from "common/days";
import type { CalendarEvent } from "common/tasks";
import { parseISO } from "date-fns";
import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { expectRevision, idParam, readBody, type SignedIn } from "../core/http";
import { idempotencyKey, writeOnce } from "../core/idempotency";
import { eventChange, newEvent } from "./bodies";
import { createEvents } from "./events";

/**
 * Missing, empty and unreadable texts give undefined, which lets the defaults for an open range
 * apply.
 */
const moment = (text: string | undefined) => (text ? parseISO(text).getTime() || undefined : undefined);

export function calendarEvents(backend: Backend) {
  const { events, list, find, create, change, remove } = createEvents(backend);

  return new Hono<SignedIn>()
    .get("/calendar-events", (context) => {
      const { start, end } = context.req.query();
      const [from = -Infinity, until = Infinity] = [moment(start), moment(end)];
      // A range that ends at 23:59:59.999 is a millisecond short of whole days, and a clock change
      // shifts it by an hour. Rounding settles both: 1 to 28 February gives 28.
      const margin = marginOfRange(Math.round((until - from) / DAY_MS)) * DAY_MS;
      return context.json(list(context.var.userId, from - margin, until + margin) satisfies CalendarEvent[]);
    })
    .post("/calendar-events", async (context) => {
      const user = context.var.userId;
      const fields = await readBody(context, newEvent);
      const event = writeOnce(backend, user, idempotencyKey(context), {
        scope: "calendar_event",
        write: () => create(user, fields).id,
        // Asks the collection itself, because `find` above answers a missing event with a
        // not-found error.
        find: (id) => events.get(user, id),
        change: ({ id }) => change(user, id, fields),
      });
      return context.json(event satisfies CalendarEvent);
    })
    .get("/calendar-events/:id", (context) =>
      context.json(find(context.var.userId, idParam(context)) satisfies CalendarEvent),
    )
    .put("/calendar-events/:id", async (context) => {
      const user = context.var.userId;
      // `expected_revision` is split off so that it is not stored as a field of the event.
      const { expected_revision, ...patch } = await readBody(context, eventChange);
      // Nothing is awaited from here to the change, so no other request in this process gets
      // between the revision check and the write. `findToWrite` would refuse events of an outside
      // calendar, which users may change here.
      const event = find(user, idParam(context));
      expectRevision(event, expected_revision);
      return context.json(change(user, event.id, patch) satisfies CalendarEvent);
    })
    .delete("/calendar-events/:id", (context) => {
      remove(context.var.userId, idParam(context));
      return context.json({});
    });
}
