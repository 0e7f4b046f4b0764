import type { CloudNoteLinks, CloudNoteTargetType } from "common/cloud-notes";
import { searchTerms } from "common/search";
import { startOfDay } from "date-fns";
import { type Context, Hono } from "hono";
import { createEvents } from "../calendar";
import type { Backend } from "../core/backend";
import { idParam, notFound, readBody, type SignedIn } from "../core/http";
import { idempotencyKey, writeOnce } from "../core/idempotency";
import { createTodos } from "../tasks";
import { linkedNote, linkTarget } from "./bodies";
import { createNoteLinks } from "./links";
import { createCloudNotes } from "./notes";
import { showCloudNote } from "./records";

const MOST_OPTIONS = 30;

const showLinks = ({ todos, events }: CloudNoteLinks): CloudNoteLinks => ({
  todos: todos.map(({ id, title, completed, due_date }) => ({ id, title, completed, due_date })),
  events: events.map(({ id, title, start_time, all_day, color }) => ({
    id,
    title,
    start_time,
    all_day,
    color,
  })),
});

function targetOf(context: Context) {
  const { type, target_id }: Record<string, string> = { ...context.req.query(), ...context.req.param() };
  const parsed = linkTarget.safeParse({ type, target_id: Number(target_id) });
  if (!parsed.success) throw notFound();
  return parsed.data;
}

export function cloudNoteLinks(backend: Backend) {
  const { clock } = backend;
  const { notes, find, create, change } = createCloudNotes(backend);
  const links = createNoteLinks(backend);
  const todos = createTodos(backend);
  const calendar = createEvents(backend);

  function expectTarget(user: number, type: CloudNoteTargetType, id: number) {
    if (type === "todo") todos.find(user, id);
    else calendar.find(user, id);
  }

  function linksOf(user: number, note: number) {
    const idsOf = (wanted: CloudNoteTargetType) =>
      links.ofNote(user, note).flatMap(({ type, target_id }) => (type === wanted ? target_id : []));
    return showLinks({
      todos: idsOf("todo")
        .flatMap((id) => todos.locate(user, id)?.todo ?? [])
        .filter(({ deleted_at }) => !deleted_at),
      events: idsOf("event").flatMap((id) => calendar.events.get(user, id) ?? []),
    });
  }

  /** Open tasks and coming events. A search also finds what is done or past, after those. */
  function options(user: number, search: string) {
    const terms = searchTerms(search);
    const offer = <T extends { title: string }>(current: T[], over: T[]) =>
      (terms.length > 0 ? [...current, ...over] : current)
        .filter(({ title }) => terms.every((term) => title.toLowerCase().includes(term)))
        .slice(0, MOST_OPTIONS);
    const tasks = todos
      .visibleTo(user)
      .map(({ todo }) => todo)
      .reverse();
    const open = tasks.filter(({ completed, abandoned }) => !completed && !abandoned);
    const closed = tasks.filter(({ completed, abandoned }) => completed || abandoned);
    const coming = new Set(calendar.list(user, startOfDay(clock.now()).getTime() + 1));
    const past = calendar.list(user).filter((event) => !coming.has(event));
    return showLinks({ todos: offer(open, closed), events: offer([...coming], past.reverse()) });
  }

  return new Hono<SignedIn>()
    .get("/cloud-notes/link-options", (context) =>
      context.json(options(context.var.userId, context.req.query("search") ?? "")),
    )
    .get("/cloud-notes/linked-notes", (context) => {
      const user = context.var.userId;
      const { type, target_id } = targetOf(context);
      const linked = links.notesOf(user, type, target_id).map((id) => notes.get(user, id));
      return context.json(linked.flatMap((note) => (note && !note.deleted_at ? [showCloudNote(note)] : [])));
    })
    .post("/cloud-notes/linked-notes", async (context) => {
      const user = context.var.userId;
      const { type, target_id, ...fields } = await readBody(context, linkedNote);
      const note = writeOnce(backend, user, idempotencyKey(context), {
        scope: "linked-cloud-note",
        write() {
          expectTarget(user, type, target_id);
          const { id } = create(user, fields);
          links.add(user, id, type, [target_id]);
          return id;
        },
        find(id) {
          const known = notes.get(user, id);
          return known?.deleted_at ? undefined : known;
        },
        // The task may have got more text since, but what was written in the note itself stays.
        change: (known) => known.revision === 1 && change(user, known, fields),
      });
      return context.json(showCloudNote(note));
    })
    .get("/cloud-notes/:id/links", (context) => {
      const user = context.var.userId;
      return context.json(linksOf(user, find(user, idParam(context)).id));
    })
    .post("/cloud-notes/:id/links", async (context) => {
      const user = context.var.userId;
      const { type, target_id } = await readBody(context, linkTarget);
      const { id } = find(user, idParam(context));
      expectTarget(user, type, target_id);
      links.add(user, id, type, [target_id]);
      return context.json(linksOf(user, id));
    })
    .delete("/cloud-notes/:id/links/:type/:target_id", (context) => {
      const user = context.var.userId;
      const { type, target_id } = targetOf(context);
      const { id } = find(user, idParam(context));
      links.remove(user, id, type, target_id);
      return context.json(linksOf(user, id));
    });
}
