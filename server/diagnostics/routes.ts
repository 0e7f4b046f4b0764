import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { EVERYONE, type Stored } from "../core/data";
import { readBody, type SignedIn } from "../core/http";
import { bearerToken, createSessions } from "../core/sessions";

const text = (longest: number) => z.string().transform((value) => value.slice(0, longest));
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
const REPORTS_KEPT = 300;

interface ClientError extends Stored, z.output<typeof reportSchema> {
  user_id: number | null;
}

/** Open to everyone: errors happen before the sign-in too. */
export function diagnostics(backend: Backend) {
  const errors = backend.data.collection<ClientError>("client_error");
  const sessions = createSessions(backend);

  return new Hono<SignedIn>().post("/client-errors", async (context) => {
    const report = await readBody(context, reportSchema, 256 * 1024);
    const user_id = sessions.find(bearerToken(context))?.userId ?? null;
    backend.data.transaction(() => {
      errors.insert(EVERYONE, { ...report, user_id });
      const surplus = errors.list(EVERYONE).slice(0, -REPORTS_KEPT);
      for (const { id } of surplus) errors.remove(EVERYONE, id);
    });
    return context.json({ ok: true });
  });
}
