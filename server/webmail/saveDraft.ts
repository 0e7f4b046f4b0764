import type { DraftSaveAnswer, DraftSaveRequest } from "common/webmail";
import { perBackend } from "../core/jobs";
import { type Caller, toId } from "./caller";
import { isOvertaken, LAST_SAVE, lastSaveOf } from "./last-saves";
import { findUpload } from "./uploads";
import { messageIdsIn, readAttachments } from "./writing";
import { toMailHtml } from "./written-pictures";

const REMEMBERED_MS = 30 * 24 * 3600_000;

async function storeDraft(caller: Caller, id: number, request: DraftSaveRequest) {
  const { mail, owner } = caller;
  const attachments = request.attachments && (await readAttachments(caller, request.attachments));
  const known = mail.drafts.find(owner, id);
  return mail.drafts.save(owner, known?.mailbox ?? caller.mailbox(request.connectionId).id, {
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
  });
}

async function copyDraft({ mail, owner }: Caller, id: number) {
  const draft = await mail.drafts.get(owner, id);
  return mail.drafts.save(owner, draft.mailbox, { ...draft, id: undefined });
}

async function save(caller: Caller, request: DraftSaveRequest): Promise<DraftSaveAnswer> {
  const { backend, mail, owner } = caller;
  const { writer } = request;
  if (!writer) return { id: String(await storeDraft(caller, toId(request.id), request)) };

  const saves = backend.data.collection(LAST_SAVE);
  const last = lastSaveOf(caller, writer);
  if (last && last.number >= writer.number) {
    const isKept = last.number === writer.number && mail.drafts.find(owner, last.draft);
    return { id: String(last.draft), outcome: isKept ? undefined : "late" };
  }

  const named = last?.draft ?? toId(request.id);
  const isCopied = isOvertaken(caller, writer, named);
  const draft = await storeDraft(caller, isCopied ? await copyDraft(caller, named) : named, request);

  const now = backend.clock.now().getTime();
  backend.data.transaction(() => {
    for (const { id, key, time } of [...saves.list(owner)])
      if (key === writer.key || time < now - REMEMBERED_MS) saves.remove(owner, id);
    const time = mail.drafts.find(owner, draft)?.time ?? now;
    saves.insert(owner, { key: writer.key, number: writer.number, draft, time });
  });
  return { id: String(draft), outcome: isCopied ? "copied" : undefined };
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
