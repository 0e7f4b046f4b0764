import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { idParam, readBody, type SignedIn } from "../core/http";
import { groupName, newNotebook, notebookOrder } from "./bodies";
import { createNotebooks } from "./notebooks";

export function cloudNotebooks(backend: Backend) {
  const notebooks = createNotebooks(backend);

  return new Hono<SignedIn>()
    .post("/cloud-notes/notebooks", async (context) => {
      const { name, group_id } = await readBody(context, newNotebook);
      return context.json(notebooks.create(context.var.userId, name, group_id ?? null));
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
      const { name } = await readBody(context, groupName);
      return context.json(notebooks.createGroup(context.var.userId, name));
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
