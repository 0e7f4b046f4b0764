import { Hono } from "hono";
import type { Backend } from "../../core/backend";
import { idParam, readBody, type SignedIn } from "../../core/http";
import { idempotencyKey, writeOnce } from "../../core/idempotency";
import { newSection, sectionPatch } from "../bodies";
import { createSections } from "../sections";

export function todoSections(backend: Backend) {
  const { data } = backend;
  const sections = createSections(backend);

  return new Hono<SignedIn>()
    .get("/todo-sections", (context) => context.json(sections.list(context.var.userId)))
    .post("/todo-lists/:id/sections", async (context) => {
      const user = context.var.userId;
      const { name } = await readBody(context, newSection);
      const list = idParam(context);
      const section = writeOnce(backend, user, idempotencyKey(context), {
        scope: "todo_section",
        write: () => sections.create(user, list, name).id,
        find: (id) => sections.list(user).find((known) => known.id === id && known.list_id === list),
        change: ({ id }) => sections.change(user, id, { name }),
      });
      return context.json(section);
    })
    .put("/todo-sections/:id", async (context) => {
      const patch = await readBody(context, sectionPatch);
      return context.json(
        data.transaction(() => sections.change(context.var.userId, idParam(context), patch)),
      );
    })
    .delete("/todo-sections/:id", (context) => {
      data.transaction(() => sections.remove(context.var.userId, idParam(context)));
      return context.json({});
    });
}
