/*
 * Serves the signed-in user's connector grants: listing them, their readiness, whether one
 * verifies, and saving one. The user comes from the session context, never from the path or body.
 */
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../../core/backend";
import { readBody, type SignedIn } from "../../core/http";
import { createConnectors } from "./connectors";

/**
 * Switching off needs no scopes. Switching on without them passes here and is refused with a 400
 * by `grant`.
 */
const grantChange = z.object({ enabled: z.boolean(), scopes: z.array(z.string()).default([]) });

export function connectorGrants(backend: Backend) {
  const { list, readiness, isValid, grant } = createConnectors(backend);

  return new Hono<SignedIn>()
    .get("/harness/extensions", (context) => context.json(list(context.var.userId)))
    .get("/harness/extensions/readiness", (context) => context.json(readiness(context.var.userId)))
    .get("/harness/extensions/:id/audit", (context) =>
      context.json({ valid: isValid(context.var.userId, context.req.param("id")) }),
    )
    .put("/harness/extensions/:id", async (context) => {
      const change = await readBody(context, grantChange);
      return context.json(grant(context.var.userId, context.req.param("id"), change));
    });
}
