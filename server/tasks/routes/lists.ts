import { Hono } from "hono";
import type { Backend } from "../../core/backend";
import { idParam, readBody, type SignedIn } from "../../core/http";
import { idempotencyKey, writeOnce } from "../../core/idempotency";
import { listPatch, newList, newMember } from "../bodies";
import { createListChanges } from "../list-changes";
import { createListSummaries } from "../list-summaries";
import { createLists } from "../lists";
import { createSharing } from "../sharing";

export function todoLists(backend: Backend) {
  const { data } = backend;
  const summaries = createListSummaries(backend);
  const lists = createListChanges(backend);
  const { reach } = createLists(backend);
  const sharing = createSharing(backend);

  return new Hono<SignedIn>()
    .get("/todo-lists", (context) => context.json(summaries.all(context.var.userId)))
    .post("/todo-lists", async (context) => {
      const user = context.var.userId;
      const wanted = await readBody(context, newList);
      const { list } = writeOnce(backend, user, idempotencyKey(context), {
        scope: "todo_list",
        write: () => lists.create(user, wanted).id,
        find: (id) => reach(user, id),
        change: ({ list }) => lists.change(user, list.id, wanted),
      });
      return context.json(summaries.one(user, list.id));
    })
    .put("/todo-lists/:id", async (context) => {
      const user = context.var.userId;
      const id = idParam(context);
      const patch = await readBody(context, listPatch);
      data.transaction(() => lists.change(user, id, patch));
      return context.json(summaries.one(user, id));
    })
    .delete("/todo-lists/:id", (context) => {
      data.transaction(() => lists.remove(context.var.userId, idParam(context)));
      return context.json({});
    })
    .get("/todo-lists/:id/members", (context) =>
      context.json(sharing.members(context.var.userId, idParam(context))),
    )
    .post("/todo-lists/:id/members", async (context) => {
      const wanted = await readBody(context, newMember);
      return context.json(
        data.transaction(() => sharing.share(context.var.userId, idParam(context), wanted)),
      );
    })
    .delete("/todo-lists/:id/members/:memberId", (context) => {
      data.transaction(() =>
        sharing.unshare(context.var.userId, idParam(context), idParam(context, "memberId")),
      );
      return context.json({});
    });
}
