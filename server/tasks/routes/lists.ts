import { Hono } from "hono";
import type { Backend } from "../../core/backend";
import { idParam, readBody, type SignedIn } from "../../core/http";
import { listPatch, newList, newMember } from "../bodies";
import { createListChanges } from "../list-changes";
import { createListSummaries } from "../list-summaries";
import { createSharing } from "../sharing";

export function todoLists(backend: Backend) {
  const { data } = backend;
  const summaries = createListSummaries(backend);
  const lists = createListChanges(backend);
  const sharing = createSharing(backend);

  return new Hono<SignedIn>()
    .get("/todo-lists", (context) => context.json(summaries.all(context.var.userId)))
    .post("/todo-lists", async (context) => {
      const user = context.var.userId;
      const wanted = await readBody(context, newList);
      const { id } = data.transaction(() => lists.create(user, wanted));
      return context.json(summaries.one(user, id));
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
