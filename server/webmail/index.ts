import { Hono } from "hono";
import { z } from "zod";
import { readBody } from "../core/http";
import type { Room } from "../core/rooms";
import { AI_VETOES, mailEngine } from "../mail";
import { arrivalWork } from "./ai/arrivalWork";
import { createPreferences } from "./createPreferences";
import { mailSessions } from "./http/mailSessions";
import { clientRoutes, launchRoutes, mailtoRoutes } from "./http/routes";

export type { WebmailRouter } from "./webmailRouter";

export const webmailRoom: Room = {
  open: [mailtoRoutes],
  signedIn: [launchRoutes],
  besideApi: clientRoutes,
  rows: [AI_VETOES.row((backend, owner) => createPreferences(backend, owner).settings().ai.disabled)],
  start: (backend) => arrivalWork(backend).start(),
  removeOwner: (backend, owner) => arrivalWork(backend).cancelOwner(owner),
  levers: (backend) =>
    new Hono().post("/mail/end-session", async (context) => {
      const { user } = await readBody(context, z.object({ user: z.int() }));
      backend.data.transaction(() => mailSessions(backend).end(user));
      // Its event stream notices at once.
      mailEngine(backend).changed(user);
      return context.json({ ok: true });
    }),
};
