/*
 * Checks the input of the mail calls and hands them on: listing, reading and sending to their own
 * modules, state changes to the caller's mail object. Thread actions other than delete pass
 * through mark, relabel or snooze, which convert the ids, act for the owner and answer DONE. Lists
 * of one mailbox, counts and aliases instead resolve a mailbox through ctx.mailbox, which also
 * takes a missing connectionId.
 */
import type { EmailAlias, SendEmailRequest } from "common/webmail";
import { z } from "zod";
import { type Caller, toId } from "../caller";
import { countThreads, listThreads, listUnified } from "../lists";
import { processContent, readThread } from "../reading";
import { DONE, id, inMailbox, procedure, router } from "../rpc";
import { sendOnce } from "../sendOnce";
import { toRecipient } from "../views";
import { attachments, draftWriter } from "./drafts";

const ids = z.array(id).max(50_000);
const labelIds = z.array(id).max(50).optional();
const listQuery = z.object({
  q: z.string().optional(),
  folder: z.string().optional(),
  cursor: z.string().nullish(),
});
/** A thread is found by its id among all mailboxes, whichever is named. */
const onThreads = inMailbox.extend({ ids });
/** The newest message that the page knew when its user acted: the call comes five seconds later. */
const newestKnown = id.optional();
/**
 * The address is any string at this point; just the number of recipients is bounded, for to, cc
 * and bcc each on its own.
 */
const recipients = z.array(z.object({ email: z.string(), name: z.string().optional() })).max(1000);

/**
 * With satisfies at its end, the schema stops compiling when its output no longer fits
 * SendEmailRequest, while the exact type inferred from it is kept.
 */
const sendRequest = inMailbox.extend({
  to: recipients,
  cc: recipients.optional(),
  bcc: recipients.optional(),
  subject: z.string(),
  message: z.string(),
  attachments: attachments.optional(),
  fromEmail: z.string().optional(),
  draftId: id.optional(),
  writer: draftWriter.optional(),
  sendsAgain: z.boolean().optional(),
  headers: z.object({ "In-Reply-To": z.string().optional(), References: z.string().optional() }).optional(),
  threadId: id.optional(),
  isForward: z.boolean().optional(),
  originalMessage: z.string().optional(),
  replyToMessageId: id.optional(),
  forwardAttachments: z.array(z.object({ filename: z.string(), size: z.number() })).optional(),
}) satisfies z.ZodType<SendEmailRequest>;

/**
 * Callers name a single field of marks, so a star is set with nothing said of read. toggleStar and
 * toggleImportant set the value they are sent, true by default, so a repeated call does not flip
 * it back.
 */
function mark(
  { mail, owner }: Caller,
  ids: string[],
  marks: Parameters<Caller["mail"]["threads"]["mark"]>[2],
  newestKnown?: string,
) {
  mail.threads.mark(owner, ids.map(toId), marks, toId(newestKnown));
  return DONE;
}

/**
 * Serves bulkDelete too, which adds TRASH to the threads rather than erasing them.
 */
function relabel(
  { mail, owner }: Caller,
  ids: string[],
  labels: Parameters<Caller["mail"]["threads"]["relabel"]>[2],
  newestKnown?: string,
) {
  mail.threads.relabel(owner, ids.map(toId), labels, toId(newestKnown));
  return DONE;
}

/**
 * until is in milliseconds since 1970, or null to end the snooze. The input must carry Z or an
 * offset, so Date.parse does not depend on the server's time zone: 2030-01-01T00:00:00.000Z gives
 * 1893456000000.
 */
function snooze({ mail, owner }: Caller, ids: string[], until: number | null) {
  mail.threads.snooze(owner, ids.map(toId), until);
  return DONE;
}

/**
 * Runs the mailboxes side by side and answers with the ids of those that failed, as strings; the
 * errors themselves are dropped.
 */
async function syncAll({ mail, owner }: Caller) {
  // Both outcomes are turned into lists, so one failing mailbox does not reject Promise.all and
  // hide the others.
  const failures = await Promise.all(
    mail.mailboxes.list(owner).map(({ id }) =>
      mail.mailboxes.wholeRound(owner, id).then(
        () => [],
        () => [String(id)],
      ),
    ),
  );
  // With the second of three mailboxes failing, id 7, [[], ["7"], []] becomes ["7"].
  return failures.flat();
}

export const mailProcedures = router({
  listThreads: procedure
    .input(listQuery.extend({ ...inMailbox.shape, labelIds }))
    .query(({ ctx, input }) => listThreads(ctx, ctx.mailbox(input.connectionId), input)),

  listUnifiedInbox: procedure.input(listQuery).query(({ ctx, input }) => listUnified(ctx, input)),

  count: procedure
    .input(inMailbox.optional())
    .query(({ ctx, input }) => countThreads(ctx, ctx.mailbox(input?.connectionId))),

  get: procedure.input(inMailbox.extend({ id })).query(({ ctx, input }) => readThread(ctx, toId(input.id))),

  processEmailContent: procedure
    .input(
      z.object({
        html: z.string(),
        shouldLoadImages: z.boolean(),
        theme: z.enum(["light", "dark"]).optional(),
        messageId: id.optional(),
      }),
    )
    .mutation(({ ctx, input }) => processContent(ctx, input)),

  markAsRead: procedure
    .input(onThreads.extend({ newestKnown }))
    .mutation(({ ctx, input }) => mark(ctx, input.ids, { read: true }, input.newestKnown)),

  markAsUnread: procedure
    .input(onThreads)
    .mutation(({ ctx, input }) => mark(ctx, input.ids, { read: false })),

  toggleStar: procedure
    .input(onThreads.extend({ starred: z.boolean().default(true) }))
    .mutation(({ ctx, input: { ids, starred } }) => mark(ctx, ids, { starred })),

  toggleImportant: procedure
    .input(onThreads.extend({ important: z.boolean().default(true) }))
    .mutation(({ ctx, input: { ids, important } }) => mark(ctx, ids, { important })),

  modifyLabels: procedure
    .input(inMailbox.extend({ threadId: ids, addLabels: labelIds, removeLabels: labelIds, newestKnown }))
    .mutation(({ ctx, input: { threadId, addLabels: add, removeLabels: remove, newestKnown } }) =>
      relabel(ctx, threadId, { add, remove }, newestKnown),
    ),

  bulkDelete: procedure
    .input(onThreads.extend({ newestKnown }))
    .mutation(({ ctx, input }) => relabel(ctx, input.ids, { add: ["TRASH"] }, input.newestKnown)),

  delete: procedure.input(inMailbox.extend({ id })).mutation(({ ctx: { mail, owner }, input }) => {
    mail.threads.erase(owner, [toId(input.id)]);
    return DONE;
  }),

  snoozeThreads: procedure
    .input(onThreads.extend({ wakeAt: z.iso.datetime({ offset: true }) }))
    .mutation(({ ctx, input }) => snooze(ctx, input.ids, Date.parse(input.wakeAt))),

  unsnoozeThreads: procedure.input(onThreads).mutation(({ ctx, input }) => snooze(ctx, input.ids, null)),

  retryMailboxSync: procedure
    .input(inMailbox.extend({ allAccounts: z.boolean().optional() }).optional())
    .mutation(async ({ ctx, input }): Promise<{ failedConnectionIds: string[] }> => {
      // The named mailbox plays no part here, and failures are part of the answer rather than an
      // error.
      if (input?.allAccounts) return { failedConnectionIds: await syncAll(ctx) };
      // A failure here rejects the call, so the empty list below means that the round succeeded.
      await ctx.mail.mailboxes.wholeRound(ctx.owner, ctx.mailbox(input?.connectionId).id);
      return { failedConnectionIds: [] };
    }),

  getEmailAliases: procedure
    .input(inMailbox.optional())
    .query(({ ctx, input }): EmailAlias[] =>
      ctx.mail.mailboxes
        .aliases(ctx.owner, ctx.mailbox(input?.connectionId).id)
        .map((alias, index) => ({ ...toRecipient(alias), primary: index === 0 })),
    ),

  send: procedure.input(sendRequest).mutation(({ ctx, input }) => sendOnce(ctx, input)),
});
