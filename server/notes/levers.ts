/*
 * Two routes that put notes straight into the account named in the body, either samples or a
 * single given note.
 */
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { createQuickNotes } from "./notes";
import { addSampleNotes } from "./samples";

/**
 * `notes` may be left out; zero is allowed.
 */
const samples = z.object({ user: z.int(), notes: z.int().min(0).max(100_000).optional() });
const quickNote = z.object({ user: z.int(), content: z.string(), tags: z.array(z.string()).default([]) });

export const noteLevers = (backend: Backend) =>
  new Hono()
    .post("/notes", async (context) => {
      const { user, ...size } = await readBody(context, samples);
      return context.json(addSampleNotes(backend, user, size));
    })
    .post("/quick-notes", async (context) => {
      // `user` is split off, so the note itself holds just content and tags, an empty list by
      // default.
      const { user, ...note } = await readBody(context, quickNote);
      return context.json(createQuickNotes(backend).create(user, note));
    });
