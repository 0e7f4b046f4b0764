/*
 * Keeps the notes on threads in the notes table. Statements act on a thread or note that was first
 * found for the owner, by ownThread, ownNote or, for a repeated create, findNote. Writes run
 * through change, which tells the mail object afterwards, and toNote turns rows into what the
 * client gets.
 */
import { THREAD_NOTE_COLORS, type ThreadNote, type ThreadNoteColor } from "common/webmail";
import { z } from "zod";
import { notFound } from "../../core/http";
import { writeOnce } from "../../core/idempotency";
import { keepForeignText, replaces, withoutNul } from "../../mail";
import { type Caller, toId } from "../caller";
import { DONE, id, procedure, router } from "../rpc";

interface NoteRow {
  id: number;
  thread: number;
  content: string;
  color: ThreadNoteColor;
  pinned: number;
  position: number;
  created_at: number;
  updated_at: number;
}

const toNote = (row: NoteRow): ThreadNote => ({
  id: String(row.id),
  threadId: String(row.thread),
  content: row.content,
  color: row.color,
  isPinned: Boolean(row.pinned),
  order: row.position,
  createdAt: new Date(row.created_at).toISOString(),
  updatedAt: new Date(row.updated_at).toISOString(),
});

/**
 * The owner is reached through the note's thread and its mailbox, so somebody else's note gives no
 * row, just like one that is gone.
 */
const findNote = ({ mail, owner }: Caller, noteId: number) =>
  mail.store.get<NoteRow>(
    `SELECT notes.* FROM notes JOIN threads ON threads.id = thread JOIN mailboxes ON mailboxes.id = mailbox
    WHERE notes.id = ? AND owner = ?`,
    noteId,
    owner,
  );

function ownNote(caller: Caller, noteId: string) {
  const row = findNote(caller, toId(noteId));
  if (!row) throw notFound("笔记不存在或已被删除");
  return row;
}

function change<Result>({ mail, owner }: Caller, work: (store: Caller["mail"]["store"]) => Result) {
  const result = mail.store.transaction(() => work(mail.store));
  mail.changed(owner);
  return result;
}

const ownThread = ({ mail, owner }: Caller, threadId: string) => mail.threads.get(owner, toId(threadId)).id;

/**
 * Trimming comes first: blanks alone count as empty and are refused, and outer blanks do not use
 * up the limit.
 */
const content = z
  .string()
  .trim()
  .min(1, "请输入笔记内容")
  .max(100_000, "笔记过长，请精简后重试")
  .transform(withoutNul);
const color = z.enum(THREAD_NOTE_COLORS);

export const noteProcedures = router({
  list: procedure.input(z.object({ threadId: id })).query(({ ctx, input }) => {
    // Positions rise down the list, and of two equal ones the newer note comes first.
    const sql = "SELECT * FROM notes WHERE thread = ? ORDER BY pinned DESC, position, id DESC";
    return { notes: ctx.mail.store.all<NoteRow>(sql, ownThread(ctx, input.threadId)).map(toNote) };
  }),

  create: procedure
    .input(z.object({ threadId: id, content, color: color.default("default"), key: id.optional() }))
    .mutation(({ ctx, input }) => {
      const thread = ownThread(ctx, input.threadId);
      const note = writeOnce(ctx.backend, ctx.owner, input.key, {
        scope: "webmail-note",
        // Puts the note on top: the first of a thread gets 1 - 1 = 0, the next -1. The aggregate
        // yields one row even for a thread without notes, so the insert happens there too. Both
        // times take ?4, and find relies on their being equal.
        write: () =>
          change(ctx, (store) =>
            store.insert(
              `INSERT INTO notes (thread, content, color, position, created_at, updated_at)
              SELECT ?1, ?2, ?3, coalesce(min(position), 1) - 1, ?4, ?4 FROM notes WHERE thread = ?1`,
              thread,
              input.content,
              input.color,
              store.now(),
            ),
          ),
        // Where another device has written on, what comes again becomes a note of its own.
        find(id) {
          // The note still counts as this call's own if it holds the same text or was never
          // updated. With no row, undefined equals undefined and the answer is undefined.
          const known = findNote(ctx, id);
          const isOwn = known?.content === input.content || known?.updated_at === known?.created_at;
          return isOwn ? known : undefined;
        },
        // updated_at stays as it is, so the note is still recognised as unedited when the call
        // comes a third time.
        change: ({ id }) =>
          change(ctx, (store) => store.run("UPDATE notes SET content = ? WHERE id = ?", input.content, id)),
      });
      return { note: toNote(note) };
    }),

  update: procedure
    .input(
      z.object({
        noteId: id,
        data: z.object({ content, color, isPinned: z.boolean() }).partial(),
        replaces,
      }),
    )
    .mutation(({ ctx, input: { noteId, data, replaces } }) => {
      const note = ownNote(ctx, noteId);
      keepForeignText(note.content, data.content, replaces);
      // Fields that were not sent keep their stored value; ?? lets isPinned: false through, where
      // || would fall back to the row.
      change(ctx, (store) =>
        store.run(
          "UPDATE notes SET content = ?, color = ?, pinned = ?, updated_at = ? WHERE id = ?",
          data.content ?? note.content,
          data.color ?? note.color,
          Number(data.isPinned ?? note.pinned),
          store.now(),
          note.id,
        ),
      );
      return DONE;
    }),

  delete: procedure.input(z.object({ noteId: id })).mutation(({ ctx, input }) => {
    change(ctx, (store) => store.run("DELETE FROM notes WHERE id = ?", ownNote(ctx, input.noteId).id));
    return DONE;
  }),

  reorder: procedure
    .input(z.object({ notes: z.array(z.object({ id, order: z.int() })).max(5000) }))
    .mutation(({ ctx, input }) => {
      // The moves share one transaction, and ownNote throws at the first id that is not the
      // owner's. updated_at is left alone.
      change(ctx, (store) => {
        for (const { id, order } of input.notes)
          store.run("UPDATE notes SET position = ? WHERE id = ?", order, ownNote(ctx, id).id);
      });
      return DONE;
    }),
});
