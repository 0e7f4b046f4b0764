import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { expectRevision, idParam, readBody, type SignedIn } from "../core/http";
import { idempotencyKey, writeOnce } from "../core/idempotency";
import { checkIn, habitChange, newHabit } from "./bodies";
import { createHabits } from "./habits";

export function habits(backend: Backend) {
  const { habits, list, find, show, create, change, remove, toggle } = createHabits(backend);
  return new Hono<SignedIn>()
    .get("/habits", (context) =>
      context.json(list(context.var.userId, context.req.query("archived") === "true")),
    )
    .post("/habits", async (context) => {
      const user = context.var.userId;
      const fields = await readBody(context, newHabit);
      const habit = writeOnce(backend, user, idempotencyKey(context), {
        scope: "habit",
        write: () => create(user, fields).id,
        find: (id) => habits.get(user, id),
        change: ({ id }) => change(user, id, fields),
      });
      return context.json(show(habit));
    })
    .put("/habits/:id", async (context) => {
      const user = context.var.userId;
      const { expected_revision, ...patch } = await readBody(context, habitChange);
      const habit = find(user, idParam(context));
      expectRevision(habit, expected_revision, show(habit));
      return context.json(change(user, habit.id, patch));
    })
    .delete("/habits/:id", (context) => {
      remove(context.var.userId, idParam(context));
      return context.json({});
    })
    .post("/habits/:id/toggle", async (context) => {
      const user = context.var.userId;
      const id = idParam(context);
      const wanted = await readBody(context, checkIn);
      // Sent again, it would take itself back.
      const habit = writeOnce(backend, user, idempotencyKey(context), {
        scope: "check-in",
        write: () => toggle(user, id, wanted).id,
        find: () => habits.get(user, id),
      });
      return context.json({ habit: show(habit) });
    });
}
