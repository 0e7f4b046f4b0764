import type { CloudNoteLinks, CloudNoteOption, CloudNoteTargetType } from "common/cloud-notes";
import { type Context, Hono } from "hono";
import { z } from "zod";
import { createEvents } from "../calendar";
import type { Backend } from "../core/backend";
import { idParam, notFound, readBody, type SignedIn } from "../core/http";
import { createTodos } from "../tasks";
import { createNoteLinks } from "./links";
import { createCloudNotes, DEFAULT_NOTEBOOK, showCloudNote } from "./notes";

const type = z.enum(["todo", "event"]);
const target = z.object({ type, target_id: z.int() });
const linkedNote = target.extend({
  title: z.string().default(""),
  content: z.string().default(""),
  content_html: z.string().nullish(),
  notebook: z.string().default(DEFAULT_NOTEBOOK),
});

/** What tasks and the global search need of the cloud notes; their own page brings the rest. */
export function cloudNotes(backend: Backend) {
  const { data } = backend;
  const { notes, notebooks, list, create } = createCloudNotes(backend);
  const links = createNoteLinks(backend);
  const todos = createTodos(backend);
  const { events, find: findEvent } = createEvents(backend);

  function findNote(user: number, id: number) {
    const note = notes.get(user, id);
    if (!note || note.deleted_at) throw notFound("云笔记不存在或已被删除");
    return note;
  }

  function expectTarget(user: number, type: CloudNoteTargetType, id: number) {
    if (type === "todo") todos.find(user, id);
    else findEvent(user, id);
  }

  function linksOf(user: number, note: number): CloudNoteLinks {
    const linked: CloudNoteLinks = { todos: [], events: [] };
    for (const { type, target_id } of links.ofNote(user, note)) {
      const todo = type === "todo" ? todos.locate(user, target_id)?.todo : undefined;
      const event = type === "event" ? events.get(user, target_id) : undefined;
      if (todo && !todo.deleted_at) {
        const { id, title, completed, due_date } = todo;
        linked.todos.push({ id, title, completed, due_date });
      }
      if (event) {
        const { id, title, start_time, all_day, color } = event;
        linked.events.push({ id, title, start_time, all_day, color });
      }
    }
    return linked;
  }

  const targetOf = (context: Context): z.output<typeof target> => {
    const { type, target_id }: Record<string, string> = { ...context.req.query(), ...context.req.param() };
    const parsed = target.safeParse({ type, target_id: Number(target_id) });
    if (!parsed.success) throw notFound();
    return parsed.data;
  };

  return new Hono<SignedIn>()
    .get("/cloud-notes", (context) => {
      const user = context.var.userId;
      const found = list(user);
      return context.json({
        notes: found.map(showCloudNote),
        notebooks: notebooks.list(user).map(({ id, name, group_id }) => ({
          id,
          name,
          group_id,
          count: found.filter(({ notebook }) => notebook === name).length,
        })),
        notebook_groups: [],
        tags: [],
        marked_count: 0,
      });
    })
    .get("/cloud-notes/note-options", (context) => {
      const search = (context.req.query("search") ?? "").trim().toLowerCase();
      const contains = (text: string) => text.toLowerCase().includes(search);
      const notes = list(context.var.userId);
      // A title says more than a word somewhere in the text. Nobody reads further than the first of them.
      const found = search
        ? [
            ...notes.filter(({ title }) => contains(title)),
            ...notes.filter(({ title, content }) => !contains(title) && contains(content)),
          ].slice(0, 50)
        : notes;
      return context.json(
        found.map(({ id, title, content, notebook }): CloudNoteOption => ({ id, title, content, notebook })),
      );
    })
    .get("/cloud-notes/linked-notes", (context) => {
      const user = context.var.userId;
      const { type, target_id } = targetOf(context);
      const linked = links.notesOf(user, type, target_id).map((id) => notes.get(user, id));
      return context.json(linked.flatMap((note) => (note && !note.deleted_at ? [showCloudNote(note)] : [])));
    })
    .post("/cloud-notes/linked-notes", async (context) => {
      const user = context.var.userId;
      const { type, target_id, content_html, ...fields } = await readBody(context, linkedNote);
      const note = data.transaction(() => {
        expectTarget(user, type, target_id);
        const created = create(user, { ...fields, content_html: content_html ?? "" });
        links.add(user, created.id, type, target_id);
        return created;
      });
      return context.json(showCloudNote(note));
    })
    .get("/cloud-notes/:id/links", (context) => {
      const user = context.var.userId;
      return context.json(linksOf(user, findNote(user, idParam(context)).id));
    })
    .post("/cloud-notes/:id/links", async (context) => {
      const user = context.var.userId;
      const { type, target_id } = await readBody(context, target);
      const { id } = findNote(user, idParam(context));
      expectTarget(user, type, target_id);
      links.add(user, id, type, target_id);
      return context.json(linksOf(user, id));
    })
    .delete("/cloud-notes/:id/links/:type/:target_id", (context) => {
      const user = context.var.userId;
      const { type, target_id } = targetOf(context);
      const { id } = findNote(user, idParam(context));
      links.remove(user, id, type, target_id);
      return context.json(linksOf(user, id));
    });
}
