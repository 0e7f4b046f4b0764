import { Hono } from "hono";
import type { Backend } from "../../core/backend";
import { idParam, readBody, type SignedIn } from "../../core/http";
import { idempotencyKey, writeOnce } from "../../core/idempotency";
import { folderPatch, newFolder } from "../bodies";
import { createFolders } from "../folders";

export function todoListFolders(backend: Backend) {
  const { data } = backend;
  const folders = createFolders(backend);

  return new Hono<SignedIn>()
    .get("/todo-list-folders", (context) => context.json(folders.list(context.var.userId)))
    .post("/todo-list-folders", async (context) => {
      const user = context.var.userId;
      const { name } = await readBody(context, newFolder);
      const folder = writeOnce(backend, user, idempotencyKey(context), {
        scope: "todo_list_folder",
        write: () => folders.create(user, name).id,
        find: (id) => folders.list(user).find((known) => known.id === id),
        change: ({ id }) => folders.change(user, id, { name }),
      });
      return context.json(folder);
    })
    .put("/todo-list-folders/:id", async (context) => {
      const patch = await readBody(context, folderPatch);
      return context.json(folders.change(context.var.userId, idParam(context), patch));
    })
    .delete("/todo-list-folders/:id", (context) => {
      data.transaction(() => folders.dissolve(context.var.userId, idParam(context)));
      return context.json({});
    });
}
