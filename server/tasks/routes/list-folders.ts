import type { TodoListFolder } from "common/tasks";
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../../core/backend";
import { idParam, notFound, readBody, type SignedIn } from "../../core/http";
import { createFolders } from "../folders";
import { createLists } from "../lists";

const name = z.string().regex(/\S/, "文件夹名称不能为空").max(200, "文件夹名称最多 200 个字");
const patchSchema = z.object({ name, sort_order: z.number() }).partial();

export function todoListFolders(backend: Backend) {
  const { data } = backend;
  const { folders } = createFolders(backend);
  const { lists, memberships } = createLists(backend);
  const show = ({ id, name, sort_order }: TodoListFolder): TodoListFolder => ({ id, name, sort_order });

  return new Hono<SignedIn>()
    .get("/todo-list-folders", (context) =>
      context.json(
        folders
          .list(context.var.userId)
          .map(show)
          .sort((a, b) => a.sort_order - b.sort_order || a.id - b.id),
      ),
    )
    .post("/todo-list-folders", async (context) => {
      const user = context.var.userId;
      const wanted = await readBody(context, z.object({ name }));
      const last = Math.max(-1, ...folders.list(user).map(({ sort_order }) => sort_order));
      return context.json(show(folders.insert(user, { ...wanted, sort_order: last + 1 })));
    })
    .put("/todo-list-folders/:id", async (context) => {
      const user = context.var.userId;
      const id = idParam(context);
      const patch = await readBody(context, patchSchema);
      if (!folders.get(user, id)) throw notFound("文件夹不存在或已被删除");
      return context.json(show(folders.update(user, id, patch)));
    })
    .delete("/todo-list-folders/:id", (context) => {
      const user = context.var.userId;
      const id = idParam(context);
      data.transaction(() => {
        if (!folders.remove(user, id)) throw notFound("文件夹不存在或已被删除");
        for (const list of lists.list(user)) {
          if (list.folder_id === id) lists.update(user, list.id, { folder_id: null });
        }
        for (const place of memberships.list(user)) {
          if (place.folder_id === id) memberships.update(user, place.id, { folder_id: null });
        }
      });
      return context.json({});
    });
}
