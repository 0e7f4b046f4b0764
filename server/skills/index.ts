/*
 * Serves the official skills in two groups: a catalogue for signed-in users and the publishing
 * routes for administrators. Both work on the same stored skills. Createskills and showToAgent are
 * passed on for use by other modules.
 */
import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { readBody, type SignedIn } from "../core/http";
import type { Room } from "../core/rooms";
import { createSkills, showToAgent, skillForm } from "./skills";

export { createSkills, showToAgent };

function catalogue(backend: Backend) {
  const skills = createSkills(backend);
  return new Hono<SignedIn>().get("/harness/official-skills", (context) =>
    context.json(skills.catalogue().map(showToAgent)),
  );
}

function publishing(backend: Backend) {
  const skills = createSkills(backend);
  return new Hono<SignedIn>()
    .get("/harness/official-skills/admin/versions", (context) => context.json(skills.versions()))
    .post("/harness/official-skills", async (context) =>
      context.json(skills.publish(await readBody(context, skillForm))),
    )
    .delete("/harness/official-skills/:id", (context) => {
      // Without a version in the query, every published version of the package is retired.
      skills.retire(context.req.param("id"), context.req.query("version"));
      return context.json({ ok: true });
    });
}

/**
 * Placement in these lists decides who reaches a route; the handlers make no check of their own.
 */
export const skillsRoom: Room = { signedIn: [catalogue], administrators: [publishing] };
