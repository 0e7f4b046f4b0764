import { plusDays } from "common/days";
import { daysFrom } from "common/habits";
import { Hono } from "hono";
import { z } from "zod";
import { countedAs } from "../admin";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import type { Room } from "../core/rooms";
import { HABIT_AGENT_ROWS } from "./agent-rows";
import { createHabits, HABIT } from "./habits";
import { habits } from "./routes";

/** A daily habit that was kept for so many days, up to yesterday. */
const levers = (backend: Backend) =>
  new Hono().post("/habit", async (context) => {
    const { user, name, days } = await readBody(
      context,
      z.object({ user: z.int(), name: z.string(), days: z.int() }),
    );
    const { habits, create, today } = createHabits(backend);
    const counts = Object.fromEntries(daysFrom(plusDays(today(), -days), days).map((day) => [day, 1]));
    const { id } = backend.data.transaction(() => habits.update(user, create(user, { name }).id, { counts }));
    return context.json({ id });
  });

export const habitsRoom: Room = {
  signedIn: [habits],
  levers,
  rows: [...HABIT_AGENT_ROWS, countedAs("total_habits", HABIT)],
};
