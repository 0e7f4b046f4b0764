import { cutText } from "common/text";
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody, type SignedIn } from "../core/http";
import { bearerToken, createSessions } from "../core/sessions";
import { createClientErrors } from "./client-errors";

const text = (longest: number) => z.string().transform((value) => cutText(value, longest));
const reportSchema = z.object({
  error_id: text(100),
  version: text(40),
  route: text(2000),
  name: text(200),
  message: text(5000),
  stack: text(20_000),
  component_stack: text(20_000),
  platform: text(40),
  reported_at: text(40),
});

/** All that a browser still sends for a page that is closed. Longer ones would take the room of people's long texts. */
const LONGEST = 64 * 1024;

/** Open to everyone: errors happen before the sign-in too. */
export function diagnostics(backend: Backend) {
  const errors = createClientErrors(backend);
  const sessions = createSessions(backend);

  return new Hono<SignedIn>().post("/client-errors", async (context) => {
    const report = await readBody(context, reportSchema, LONGEST);
    errors.keep(sessions.find(bearerToken(context))?.userId ?? null, report);
    return context.json({ ok: true });
  });
}
