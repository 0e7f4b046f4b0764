import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { addSampleTasks } from "./samples";

const samples = z.object({
  user: z.int(),
  lists: z.int().min(0).max(1000).optional(),
  tasks: z.int().min(0).max(100_000).optional(),
});

/** Fills accounts with what no screen can make in a test's time. */
export function taskLevers(backend: Backend) {
  return new Hono().post("/tasks", async (context) => {
    const { user, ...size } = await readBody(context, samples);
    return context.json(addSampleTasks(backend, user, size));
  });
}
