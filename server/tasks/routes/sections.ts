import type { TodoSection } from "common/tasks";
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../../core/backend";
import { idParam, notFound, readBody, type SignedIn } from "../../core/http";
import { createLists } from "../lists";
import { createSections } from "../sections";
import { createTodos } from "../todos";

const name = z.string().regex(/\S/, "分区名称不能为空").max(200, "分区名称最多 200 个字");
const patchSchema = z.object({ name, sort_order: z.number() }).partial();

export function todoSections(backend: Backend) {
  const { data } = backend;
  const { sections, of } = createSections(backend);
  const { lists, sharedWith, toWrite } = createLists(backend);
  const { todos, write } = createTodos(backend);
  const show = ({ id, list_id, name, sort_order }: TodoSection): TodoSection => ({
    id,
    list_id,
    name,
    sort_order,
  });

  function findToWrite(user: number, id: number) {
    const section = sections.locate(id);
    if (!section) throw notFound("分区不存在或已被删除");
    toWrite(user, section.record.list_id);
    return section;
  }

  return new Hono<SignedIn>()
    .get("/todo-sections", (context) => {
      const user = context.var.userId;
      const own = lists.list(user).map((list) => ({ owner: user, list }));
      const all = [...own, ...sharedWith(user)].flatMap(({ owner, list }) => of(owner, list.id));
      return context.json(all.map(show));
    })
    .post("/todo-lists/:id/sections", async (context) => {
      const wanted = await readBody(context, z.object({ name }));
      const section = data.transaction(() => {
        const { owner, list } = toWrite(context.var.userId, idParam(context));
        const last = of(owner, list.id).at(-1)?.sort_order ?? -1;
        return sections.insert(owner, { ...wanted, list_id: list.id, sort_order: last + 1 });
      });
      return context.json(show(section));
    })
    .put("/todo-sections/:id", async (context) => {
      const patch = await readBody(context, patchSchema);
      const section = data.transaction(() => {
        const { owner, record } = findToWrite(context.var.userId, idParam(context));
        // Two sections change places by two requests at once. Trading the place keeps every place taken once,
        // also when one of the two requests is lost.
        const holder = of(owner, record.list_id).find(
          ({ id, sort_order }) => id !== record.id && sort_order === patch.sort_order,
        );
        if (holder) sections.update(owner, holder.id, { sort_order: record.sort_order });
        return sections.update(owner, record.id, patch);
      });
      return context.json(show(section));
    })
    .delete("/todo-sections/:id", (context) => {
      data.transaction(() => {
        const { owner, record } = findToWrite(context.var.userId, idParam(context));
        for (const todo of todos.list(owner)) {
          if (todo.section_id === record.id) write(owner, todo, { section_id: null });
        }
        sections.remove(owner, record.id);
      });
      return context.json({});
    });
}
