import { extractNoteTags } from "common/note-tags";
import { isValid, parse } from "date-fns";
import { type Context, Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { expectRevision, idParam, readBody, type SignedIn } from "../core/http";
import { createNoteHistory } from "./history";
import { createNoteLinks } from "./links";
import { createQuickNotes, showQuickNote } from "./notes";
import { reviewNotes } from "./review";
import { noteStats } from "./stats";

const tags = z.array(z.string()).optional();
const newNote = z.object({
  content: z.string(),
  tags,
  is_daily: z.boolean().optional(),
  daily_date: z.iso.date("日期格式有误").nullish(),
});
const noteChange = z.object({
  content: z.string().optional(),
  tags,
  created_at: z
    .string()
    .transform((text) => text.replace("T", " ").slice(0, 16))
    .refine((text) => isValid(parse(text, "yyyy-MM-dd HH:mm", new Date())), "记录时间格式有误")
    .transform((text) => `${text}:00`)
    .optional(),
  expected_revision: z.number().nullish(),
});
const target = z.object({ target_note_id: z.int() });

/** The client sends the tags that it found in the text; who does not gets them found here. */
const withTags = <T extends { content: string; tags?: string[] }>(note: T) => ({
  ...note,
  tags: note.tags ?? extractNoteTags(note.content),
});

function numberOf(context: Context, key: string, fallback: number, most: number) {
  const text = context.req.query(key) ?? "";
  return /^\d{1,9}$/.test(text) ? Math.min(Number(text), most) : fallback;
}

export function notes(backend: Backend) {
  const { data, clock } = backend;
  const { find, list, present, create, change, pin, throwAway, takeBack } = createQuickNotes(backend);
  const history = createNoteHistory(backend);
  const links = createNoteLinks(backend);
  const lastRandom = new Map<number, number>();

  const noteOf = (context: Context<SignedIn>) => find(context.var.userId, idParam(context));

  return new Hono<SignedIn>()
    .get("/notes", (context) => {
      const { tag, search, is_daily, daily_date, trash, paged } = context.req.query();
      const filter = {
        tag,
        search,
        daily_date,
        is_daily: is_daily === undefined ? undefined : is_daily === "true",
      };
      const found = list(context.var.userId, filter, trash === "true");
      if (paged !== "true") return context.json(found.map(showQuickNote));
      const offset = numberOf(context, "offset", 0, found.length);
      const end = offset + numberOf(context, "page_size", 50, 500);
      return context.json({
        items: found.slice(offset, end).map(showQuickNote),
        hasMore: end < found.length,
      });
    })
    .post("/notes", async (context) => {
      const { daily_date = null, ...note } = withTags(await readBody(context, newNote));
      const key = context.req.header("Idempotency-Key");
      return context.json(showQuickNote(create(context.var.userId, { ...note, daily_date }, key)));
    })
    .get("/notes/stats", (context) => context.json(noteStats(present(context.var.userId), clock.now())))
    .get("/notes/review", (context) => {
      const user = context.var.userId;
      const { tag, exclude_tag } = context.req.query();
      const filter = {
        tag,
        exclude_tag,
        months: numberOf(context, "months", 6, 1200),
        limit: numberOf(context, "limit", 8, 100),
      };
      const review = reviewNotes(present(user), filter, clock.now(), lastRandom.get(user));
      if (review.random) lastRandom.set(user, review.random.id);
      return context.json({
        queue: review.queue.map(showQuickNote),
        random: review.random && showQuickNote(review.random),
        onThisDay: review.onThisDay.map(showQuickNote),
      });
    })
    .get("/notes/:id", (context) => context.json(showQuickNote(noteOf(context))))
    .put("/notes/:id", async (context) => {
      const { expected_revision, content, ...patch } = await readBody(context, noteChange);
      const note = noteOf(context);
      expectRevision(note, expected_revision, showQuickNote(note));
      const text = content === undefined ? {} : withTags({ content, tags: patch.tags });
      const changed = data.transaction(() => change(context.var.userId, note, { ...patch, ...text }));
      return context.json(showQuickNote(changed));
    })
    .delete("/notes/:id", (context) =>
      context.json(showQuickNote(throwAway(context.var.userId, noteOf(context)))),
    )
    .post("/notes/:id/restore", (context) =>
      context.json(showQuickNote(takeBack(context.var.userId, noteOf(context)))),
    )
    .post("/notes/:id/pin", (context) =>
      context.json(showQuickNote(pin(context.var.userId, noteOf(context)))),
    )
    .get("/notes/:id/related", (context) =>
      context.json(links.suggest(context.var.userId, noteOf(context)).map(showQuickNote)),
    )
    .get("/notes/:id/connections", (context) =>
      context.json(links.connections(context.var.userId, noteOf(context))),
    )
    .post("/notes/:id/connections", async (context) => {
      const user = context.var.userId;
      const { target_note_id } = await readBody(context, target);
      links.add(user, noteOf(context), find(user, target_note_id));
      return context.json({});
    })
    .post("/notes/:id/follow-ups", async (context) => {
      const user = context.var.userId;
      const { content, tags } = withTags(await readBody(context, newNote));
      const origin = noteOf(context);
      const note = data.transaction(() => {
        const created = create(user, { content, tags });
        links.add(user, origin, created, true);
        return created;
      });
      return context.json(showQuickNote(note));
    })
    .get("/notes/:id/history", (context) =>
      context.json(history.list(context.var.userId, noteOf(context).id)),
    )
    .post("/notes/:id/history/:version/restore", (context) => {
      const user = context.var.userId;
      const note = noteOf(context);
      const { content, tags } = history.find(user, note.id, idParam(context, "version"));
      return context.json(showQuickNote(data.transaction(() => change(user, note, { content, tags }))));
    });
}
