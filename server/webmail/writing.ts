import { escapeHtml } from "common/text";
import type { MailDraft, Recipient, SendEmailRequest, SerializedAttachment } from "common/webmail";
import { Refusal } from "../core/http";
import { type Address, type Attachment, formatAddress, parseAddresses } from "../mail";
import { type Caller, toId } from "./caller";
import { isOvertaken } from "./last-saves";

const toAddress = ({ email, name = "" }: Recipient): Address => ({ address: email.trim(), name });

export const toAttachment = ({ name, type, base64 }: SerializedAttachment): Attachment => ({
  filename: name,
  mimeType: type,
  content: Buffer.from(base64, "base64"),
});

/** Plain text as the composer's HTML. */
export const asParagraphs = (text: string) =>
  text.replace(/^.*(\r?\n)?/gm, (line) => (line ? `<p>${escapeHtml(line.trimEnd())}</p>` : ""));

export const messageIdsIn = (text: string | undefined) => text?.split(/\s+/).filter(Boolean);

/** Two files of one name and size are two files. */
async function forwardedFiles({ mail, owner }: Caller, request: SendEmailRequest): Promise<Attachment[]> {
  if (!request.forwardAttachments?.length) return [];
  const left = new Set((await mail.messages.read(owner, toId(request.replyToMessageId))).attachments);
  return request.forwardAttachments.map(({ filename, size }) => {
    const file = [...left].find((one) => one.filename === filename && one.content.length === size);
    if (!file) throw new Refusal(400, `原邮件中找不到要转发的附件：${filename}`);
    left.delete(file);
    return { filename, mimeType: file.mimeType, content: file.content };
  });
}

export async function sendMail(caller: Caller, request: SendEmailRequest) {
  const { mail, owner } = caller;
  const mailbox = caller.mailbox(request.connectionId);
  const draft = mail.drafts.find(owner, toId(request.draftId));
  let own = request.attachments?.map(toAttachment);
  if (!own && request.draftId) {
    // It must not leave without the files that it was written with.
    own = (await mail.drafts.get(owner, toId(request.draftId))).attachments;
  }
  const answered = mail.messages.find(owner, toId(request.replyToMessageId));
  const { message, rejected } = await mail.send(owner, mailbox.id, {
    from: parseAddresses(request.fromEmail ?? "")[0],
    to: request.to.map(toAddress),
    cc: request.cc?.map(toAddress),
    bcc: request.bcc?.map(toAddress),
    subject: request.subject,
    html: request.message + (request.originalMessage ?? ""),
    attachments: [...(own ?? []), ...(await forwardedFiles(caller, request))],
    inReplyTo: request.headers?.["In-Reply-To"],
    references: messageIdsIn(request.headers?.References),
    answers: request.isForward ? undefined : answered?.id,
    draft: draft?.id,
    keepsDraft: () => Boolean(draft && request.writer && isOvertaken(caller, request.writer, draft.id)),
  });
  return { success: true, id: String(message.id), threadId: String(message.thread), rejected };
}

export async function readDraft({ mail, owner }: Caller, id: number): Promise<MailDraft> {
  const draft = await mail.drafts.get(owner, id);
  const texts = (typed: string) => parseAddresses(typed).map(formatAddress);
  const original = draft.isForward ? mail.messages.find(owner, draft.replyToMessageId ?? 0) : undefined;
  return {
    id: String(id),
    forwards: original && { threadId: String(original.thread), messageId: String(original.id) },
    connectionId: String(draft.mailbox),
    fromEmail: draft.from,
    to: texts(draft.to),
    cc: texts(draft.cc),
    bcc: texts(draft.bcc),
    subject: draft.subject,
    content: draft.html,
    attachments: draft.attachments.map(({ filename, mimeType, content }) => ({
      filename,
      mimeType,
      body: content.toString("base64"),
    })),
    rawMessage: { internalDate: String(draft.time) },
  };
}
