import type { QuickNote } from "common/notes";
import { Hono } from "hono";
import type { Backend } from "../../core/backend";
import { idParam, notFound, type SignedIn } from "../../core/http";
import { createQuickNotes } from "../../notes";
import { createBelongings } from "../belongings";
import { createTodos } from "../todos";

/** Links from tasks to an account's own quick notes. Making and taking off a link may both be repeated. */
export function todoQuickNotes(backend: Backend) {
  const { quickNotes: links } = createBelongings(backend);
  const { notes } = createQuickNotes(backend);
  const todos = createTodos(backend);

  const linksOf = (user: number, todo: number) => links.list(user).filter(({ todo_id }) => todo_id === todo);

  return new Hono<SignedIn>()
    .get("/todos/:id/quick-notes", (context) => {
      const user = context.var.userId;
      const { todo } = todos.find(user, idParam(context));
      const linked = linksOf(user, todo.id).map(({ note_id }) => notes.get(user, note_id));
      const shown = linked.flatMap((note) => (note && !note.deleted_at ? [note] : []));
      return context.json(shown.reverse() satisfies QuickNote[]);
    })
    .post("/todos/:id/quick-notes/:noteId", (context) => {
      const user = context.var.userId;
      const note_id = idParam(context, "noteId");
      const { todo } = todos.find(user, idParam(context));
      if (!notes.get(user, note_id)) throw notFound("随手记不存在或已被删除");
      if (!linksOf(user, todo.id).some((link) => link.note_id === note_id)) {
        links.insert(user, { todo_id: todo.id, note_id });
      }
      return context.json({});
    })
    .delete("/todos/:id/quick-notes/:noteId", (context) => {
      const user = context.var.userId;
      const note = idParam(context, "noteId");
      for (const { id, note_id } of linksOf(user, idParam(context)))
        if (note_id === note) links.remove(user, id);
      return context.json({});
    });
}
