import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../../core/backend";
import { idParam, readBody, type SignedIn } from "../../core/http";
import { idempotencyKey, writeOnce } from "../../core/idempotency";
import { createTags } from "../tags";

const name = z
  .string()
  .max(200, "标签名称最多 200 个字")
  .refine((text) => !text.includes(","), "标签名称不能包含逗号")
  .transform((text) =>
    text
      .split("/")
      .map((segment) => segment.trim())
      .filter(Boolean)
      .join("/"),
  )
  .refine((text) => text, "标签名称不能为空");
const color = z.string().max(50).optional();

export function todoTags(backend: Backend) {
  const { data } = backend;
  const tags = createTags(backend);

  return new Hono<SignedIn>()
    .get("/todos/tags", (context) => context.json(data.transaction(() => tags.list(context.var.userId))))
    .post("/todo-tags", async (context) => {
      const user = context.var.userId;
      const wanted = await readBody(context, z.object({ name, color }));
      const tag = writeOnce(backend, user, idempotencyKey(context), {
        scope: "todo_tag",
        write: () => tags.create(user, wanted.name, wanted.color).id,
        find: (id) => tags.get(user, id),
        change: ({ id }) => tags.change(user, id, wanted),
      });
      return context.json(tag);
    })
    .put("/todo-tags/:id", async (context) => {
      const patch = await readBody(context, z.object({ name: name.optional(), color }));
      return context.json(data.transaction(() => tags.change(context.var.userId, idParam(context), patch)));
    })
    .delete("/todo-tags/:id", (context) => {
      data.transaction(() => tags.remove(context.var.userId, idParam(context)));
      return context.json({});
    });
}
