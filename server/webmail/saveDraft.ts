import type { DraftSaveAnswer, DraftSaveRequest } from "common/webmail";
import { perBackend } from "../core/jobs";
import { parseAddresses } from "../mail";
import { type Caller, toId } from "./caller";
import { isOvertaken, isSent, keepLastSave, lastSaveOf } from "./last-saves";
import { findUpload } from "./uploads";
import { messageIdsIn, readAttachments } from "./writing";
import { toMailHtml } from "./written-pictures";

/** That in which it began, until its sender's address is one that only the named mailbox has. */
function mailboxFor(caller: Caller, { connectionId, fromEmail }: DraftSaveRequest, known?: number) {
  const named = caller.mailbox(connectionId).id;
  const [sender] = parseAddresses(fromEmail ?? "");
  const sends = (mailbox: number) =>
    caller.mail.mailboxes
      .aliases(caller.owner, mailbox)
      .some(({ address }) => address.toLowerCase() === sender?.address.toLowerCase());
  return known === undefined || (sends(named) && !sends(known)) ? named : known;
}

async function storeDraft(caller: Caller, id: number, request: DraftSaveRequest) {
  const { mail, owner } = caller;
  const attachments = request.attachments && (await readAttachments(caller, request.attachments));
  let known = mail.drafts.find(owner, id);
  const mailbox = mailboxFor(caller, request, known?.mailbox);
  const left = known?.mailbox === mailbox ? undefined : known;
  if (left) known = mail.drafts.find(owner, await copyDraft(caller, left.id, mailbox));
  const saved = await mail.drafts.save(owner, mailbox, {
    id: known?.id,
    thread: toId(request.threadId) || undefined,
    to: request.to,
    cc: request.cc,
    bcc: request.bcc,
    subject: request.subject,
    html: request.message && toMailHtml(request.message),
    from: request.fromEmail ?? undefined,
    attachments,
    inReplyTo: request.inReplyTo,
    references: messageIdsIn(request.references),
    replyToMessageId: toId(request.replyToMessageId) || undefined,
    isForward: request.isForward,
    isSuggestion: false,
    compression: request.compression,
  });
  if (left) mail.drafts.remove(owner, left.id);
  return saved;
}

async function copyDraft({ mail, owner }: Caller, id: number, mailbox?: number) {
  const draft = await mail.drafts.get(owner, id);
  return mail.drafts.save(owner, mailbox ?? draft.mailbox, { ...draft, id: undefined });
}

async function save(caller: Caller, request: DraftSaveRequest): Promise<DraftSaveAnswer> {
  const { backend, mail, owner } = caller;
  const { writer } = request;
  if (!writer) return { id: String(await storeDraft(caller, toId(request.id), request)) };

  const last = lastSaveOf(caller, writer);
  if (last && last.number >= writer.number) {
    const isKept = last.number === writer.number && mail.drafts.find(owner, last.draft);
    return { id: String(last.draft), outcome: isKept ? undefined : "late", isSent: last.isSent };
  }

  const named = last?.draft || toId(request.id);
  const isCopied = isOvertaken(caller, writer, named);
  const draft = await storeDraft(caller, isCopied ? await copyDraft(caller, named) : named, request);
  const time = mail.drafts.find(owner, draft)?.time ?? backend.clock.now().getTime();
  // What is written on after the mail has gone is a draft of its own, and still known as sent.
  const hasGone = isSent(caller, named, writer) || undefined;
  keepLastSave(caller, { key: writer.key, number: writer.number, draft, time, isSent: hasGone });
  return { id: String(draft), outcome: isCopied ? "copied" : undefined, isSent: hasGone };
}

/** By owner, the save that the next one waits for. */
const lines = perBackend(() => new Map<number, Promise<unknown>>());

/**
 * A composer keeps one draft, whichever of its answers are lost and in whatever order its saves arrive. It never writes
 * over text that it has not seen: its own then becomes a second draft.
 */
export async function saveDraft(caller: Caller, request: DraftSaveRequest) {
  // Before its turn: nobody else's save waits for a slow line.
  for (const { key } of request.attachments ?? []) if (key) await findUpload(caller, key);
  const line = lines(caller.backend);
  const saving = Promise.resolve(line.get(caller.owner)).then(() => save(caller, request));
  line.set(
    caller.owner,
    saving.catch(() => {}),
  );
  return saving;
}
