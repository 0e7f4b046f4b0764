import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { currentCode, heldBooks, playedAccount } from "../outside/weread";
import { asWeReadBook, detailOf, LIBRARY } from "../outside/weread/library";
import { createBooks } from "./books";
import { createConnections } from "./connection";
import { createItems } from "./items";
import { syncOf } from "./sync";

const user = z.int();
/**
 * Naming just the user both connects and syncs, as sync is true by default.
 */
const connected = z.object({ user, sync: z.boolean().default(true), readerLink: z.string().optional() });
/** Without a number the stand-in answers freely again. */
const held = z.object({ user, after: z.int().min(0).optional() });
const samples = z.object({ user, books: z.int().min(1).max(10_000), notesEach: z.int().min(0).max(100) });

/** A shelf of any size, without a connection. Each note ends in a mark that no other has: "（3-7）". */
function addSampleShelf(backend: Backend, { user, books: count, notesEach }: z.output<typeof samples>) {
  // The first ten library books are used in turn: index 10 takes model 0 again, with the id
  // "sample-10" and a title ending in 11.
  const invented = Array.from({ length: count }, (_, index) => {
    const model = LIBRARY[index % 10] as (typeof LIBRARY)[number];
    return { ...model, id: `sample-${index}`, title: `${model.title} ${index + 1}`, notes: notesEach };
  });
  const items = createItems(backend);
  // One transaction around the whole shelf, so a failure halfway leaves no part of it.
  backend.data.transaction(() => {
    const shelf = { books: invented.map(asWeReadBook), groups: [], hasArticles: false };
    // The place pairs each stored book with its invented one, so takeShelf must give the books
    // back in the order it got them.
    for (const [place, book] of createBooks(backend).takeShelf(user, shelf).entries()) {
      const detail = detailOf(invented[place] as (typeof invented)[number]);
      const notes = detail.notes.map((note, index) => ({
        ...note,
        content: `${note.content}（${place}-${index}）`,
      }));
      items.takeDetail(user, book, { ...detail, notes });
    }
  });
}

export const readingLevers = (backend: Backend) =>
  new Hono()
    .post("/weread", async (context) => {
      const { user, sync, readerLink } = await readBody(context, connected);
      const account = playedAccount(backend, user);
      // The account is given its code before currentCode reads it below.
      backend.data.transaction(() => {
        account.change({ hasCode: true });
        if (readerLink) for (const { id } of account.books()) account.changeBook(id, { readerLink });
      });
      await createConnections(backend).connect(user, currentCode(backend, user));
      return context.json({ books: sync ? await syncOf(backend).syncShelf(user) : 0 });
    })
    .post("/weread-hold", async (context) => {
      const { user, after } = await readBody(context, held);
      const { allowed, gate } = heldBooks(backend);
      // Compared with undefined because 0 is a valid number here and must be stored, not cleared.
      if (after === undefined) allowed.delete(user);
      else allowed.set(user, after);
      // Sent after the number has changed, so that whoever the event wakes finds the new value.
      gate.dispatchEvent(new Event("release"));
      return context.json({ ok: true });
    })
    .post("/reading-shelf", async (context) => {
      addSampleShelf(backend, await readBody(context, samples));
      return context.json({ ok: true });
    });
