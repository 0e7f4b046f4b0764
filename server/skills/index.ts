import { Hono } from "hono";
import { requireAdministrator } from "../accounts";
import type { Backend } from "../core/backend";
import { readBody, type SignedIn } from "../core/http";
import type { Room } from "../core/rooms";
import { createSkills, showToAgent, skillForm } from "./skills";

export { createSkills, showToAgent };

function officialSkills(backend: Backend) {
  const skills = createSkills(backend);
  const administrator = requireAdministrator(backend);
  return new Hono<SignedIn>()
    .get("/harness/official-skills", (context) => context.json(skills.catalogue().map(showToAgent)))
    .get("/harness/official-skills/admin/versions", administrator, (context) =>
      context.json(skills.versions()),
    )
    .post("/harness/official-skills", administrator, async (context) =>
      context.json(skills.publish(await readBody(context, skillForm))),
    )
    .delete("/harness/official-skills/:id", administrator, (context) => {
      skills.retire(context.req.param("id"), context.req.query("version"));
      return context.json({ ok: true });
    });
}

export const skillsRoom: Room = { signedIn: [officialSkills] };
