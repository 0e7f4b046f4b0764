import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { idParam, readBody, type SignedIn } from "../core/http";
import { idempotencyKey, writeOnce } from "../core/idempotency";
import { groupName, newNotebook, notebookOrder } from "./bodies";
import { createNotebooks } from "./notebooks";

export function cloudNotebooks(backend: Backend) {
  const notebooks = createNotebooks(backend);

  return new Hono<SignedIn>()
    .post("/cloud-notes/notebooks", async (context) => {
      const user = context.var.userId;
      const { name, group_id } = await readBody(context, newNotebook);
      const notebook = writeOnce(backend, user, idempotencyKey(context), {
        scope: "cloud_notebook",
        write: () => notebooks.create(user, name, group_id ?? null).id,
        find: (id) => notebooks.shelf(user).notebooks.find((known) => known.id === id),
        change: ({ id }) => notebooks.rename(user, id, name),
      });
      return context.json(notebook);
    })
    .post("/cloud-notes/notebooks/reorder", async (context) =>
      context.json(notebooks.reorder(context.var.userId, await readBody(context, notebookOrder))),
    )
    .put("/cloud-notes/notebooks/:id", async (context) => {
      const { name } = await readBody(context, newNotebook);
      return context.json(notebooks.rename(context.var.userId, idParam(context), name));
    })
    .delete("/cloud-notes/notebooks/:id", (context) => {
      notebooks.remove(context.var.userId, idParam(context));
      return context.json({});
    })
    .post("/cloud-notes/notebook-groups", async (context) => {
      const user = context.var.userId;
      const { name } = await readBody(context, groupName);
      const group = writeOnce(backend, user, idempotencyKey(context), {
        scope: "cloud_notebook_group",
        write: () => notebooks.createGroup(user, name).id,
        find: (id) => notebooks.shelf(user).notebook_groups.find((known) => known.id === id),
        change: ({ id }) => notebooks.renameGroup(user, id, name),
      });
      return context.json(group);
    })
    .put("/cloud-notes/notebook-groups/:id", async (context) => {
      const { name } = await readBody(context, groupName);
      return context.json(notebooks.renameGroup(context.var.userId, idParam(context), name));
    })
    .delete("/cloud-notes/notebook-groups/:id", (context) => {
      notebooks.removeGroup(context.var.userId, idParam(context));
      return context.json({});
    });
}
