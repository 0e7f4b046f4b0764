import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { createQuickNotes } from "../notes/notes";
import { createAgentRuns } from "../outside/agent-runs";
import { createFeishuCalendar } from "../outside/feishu-calendar";
import { todoPatch } from "./bodies";
import { addSampleTasks } from "./samples";

const user = z.int();
const samples = z.object({
  user,
  lists: z.int().min(0).max(1000).optional(),
  tasks: z.int().min(0).max(100_000).optional(),
});
const outsideEvents = z.object({
  user,
  /** Whether the user has switched the synchronisation on. */
  enabled: z.boolean().default(true),
  source: z.string().optional(),
  events: z
    .array(
      z.object({
        title: z.string(),
        start_time: z.iso.datetime({ offset: true }),
        end_time: z.iso.datetime({ offset: true }).nullable().optional(),
        description: z.string().nullable().optional(),
        all_day: z.boolean().optional(),
      }),
    )
    .default([]),
});
const quickNote = z.object({ user, content: z.string(), tags: z.array(z.string()).default([]) });
const agentRun = z.object({
  user,
  todo_id: z.int(),
  request_summary: z.string().default("推进这个任务"),
  summary: z.string().default("更新任务"),
  proposal: todoPatch,
});

/** Fills accounts with what no screen can make in a test's time, or at all. */
export function taskLevers(backend: Backend) {
  const calendar = createFeishuCalendar(backend);
  const quickNotes = createQuickNotes(backend);
  const runs = createAgentRuns(backend);
  return new Hono()
    .post("/tasks", async (context) => {
      const { user, ...size } = await readBody(context, samples);
      return context.json(addSampleTasks(backend, user, size));
    })
    .post("/outside-events", async (context) => {
      const { user, enabled, events, source } = await readBody(context, outsideEvents);
      calendar.enable(user, enabled);
      return context.json(calendar.receive(user, events, source));
    })
    .post("/quick-notes", async (context) => {
      const { user, ...note } = await readBody(context, quickNote);
      return context.json(quickNotes.create(user, note));
    })
    .post("/agent-runs", async (context) => {
      const { user, ...request } = await readBody(context, agentRun);
      return context.json({ id: backend.data.transaction(() => runs.start(user, request)) });
    });
}
