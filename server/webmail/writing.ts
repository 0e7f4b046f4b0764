/*
 * Turns what the composer holds into a mail to send, and a stored draft back into what the
 * composer shows. Sending gathers the files of the request or else of the draft, adds the needed
 * parts of the original, and hands everything to `mail.send`. All parts are awaited before that
 * call, so a missing file refuses the request before anything is handed over. Pictures change
 * their addresses on the way: uploads become "cid:" names in the mail, and page addresses again
 * when a draft is read.
 */
import { escapeHtml } from "common/text";
import type { MailDraft, Recipient, SendEmailRequest, SerializedAttachment } from "common/webmail";
import { Refusal } from "../core/http";
import { type Address, type Attachment, formatAddress, parseAddresses } from "../mail";
import { type Caller, toId } from "./caller";
import { isOvertaken } from "./last-saves";
import { findUpload } from "./uploads";
import { filesOf, pictureNamed } from "./views";
import { toMailHtml, toPageHtml } from "./written-pictures";

const toAddress = ({ email, name = "" }: Recipient): Address => ({ address: email.trim(), name });

/**
 * The files keep the order of the request, and one missing file fails them all.
 */
export const readAttachments = (caller: Caller, attachments: SerializedAttachment[]): Promise<Attachment[]> =>
  Promise.all(
    attachments.map(async ({ name, type, key, base64 = "" }) => {
      // Without a key the content is inside the request itself. With one, `findUpload` first waits
      // for an upload that is still arriving, so a mail may be sent before its files are complete.
      const content = key === undefined ? Buffer.from(base64, "base64") : await findUpload(caller, key);
      // A file of zero bytes passes, because even an empty Buffer is truthy; only an upload that
      // was not found is refused.
      if (!content) throw new Refusal(400, `附件没有传到服务器，请重新添加：${name}`);
      return { filename: name, mimeType: type, content };
    }),
  );

/** Plain text as the composer's HTML. */
export const asParagraphs = (text: string) =>
  text.replace(/^.*(\r?\n)?/gm, (line) => (line ? `<p>${escapeHtml(line.trimEnd()) || "<br>"}</p>` : ""));

/**
 * Runs of whitespace, as in a folded header, count as one gap. Undefined stays undefined, so a
 * missing header is not turned into an empty list.
 */
export const messageIdsIn = (text: string | undefined) => text?.split(/\s+/).filter(Boolean);

/** The files that a forward takes along, and the pictures of the quoted text. */
async function partsOfOriginal(
  { mail, owner }: Caller,
  { replyToMessageId, forwardAttachments = [], originalMessage = "" }: SendEmailRequest,
): Promise<Attachment[]> {
  // `match` gives null if the text names no picture, and a Set made from null is empty. A picture
  // quoted twice is looked up once.
  const names = new Set(originalMessage.match(/(?<=\bcid:)[^\s"'()<>]+/gi));
  const id = toId(replyToMessageId);
  // An answer goes out although the original was deleted meanwhile.
  const isNeeded = forwardAttachments.length > 0 || (names.size > 0 && mail.messages.find(owner, id));
  // If only quoted pictures are at stake, a deleted original means no parts. Files to forward have
  // no such way out: the original is then read without looking for it first.
  if (!isNeeded) return [];
  const original = await mail.messages.read(owner, id);
  // Two files of one name and size are two files.
  const left = new Set(filesOf(original));
  // Each match leaves the set, so two requests for "scan.pdf" of 900 bytes take two different
  // files, and a third is refused if the original has only two.
  const files = forwardAttachments.map(({ filename, size }) => {
    const file = [...left].find((one) => one.filename === filename && one.content.length === size);
    if (!file) throw new Refusal(400, `原邮件中找不到要转发的附件：${filename}`);
    left.delete(file);
    return { filename, mimeType: file.mimeType, content: file.content };
  });
  // A name may be written plain or percent-encoded, so two names can lead to one attachment; the
  // Set sends it once. A name without a picture is passed over, unlike a missing file.
  const pictures = new Set([...names].flatMap((name) => pictureNamed(original, name) ?? []));
  return [...files, ...pictures];
}

export async function sendMail(caller: Caller, request: SendEmailRequest) {
  const { mail, owner } = caller;
  const mailbox = caller.mailbox(request.connectionId);
  const draft = mail.drafts.find(owner, toId(request.draftId));
  // An empty list is truthy and means a mail without files. Only an absent list makes the draft's
  // own files step in below.
  let own = request.attachments && (await readAttachments(caller, request.attachments));
  if (!own && request.draftId) {
    // It must not leave without the files that it was written with.
    own = (await mail.drafts.get(owner, toId(request.draftId))).attachments;
  }
  // Undefined if the original is gone; the mail then goes out without being tied to it.
  const answered = mail.messages.find(owner, toId(request.replyToMessageId));
  // Of the typed sender only the first address counts. The quoted original is added after
  // `toMailHtml`, so its picture addresses stay as they came.
  const { message, rejected } = await mail.send(owner, mailbox.id, {
    from: parseAddresses(request.fromEmail ?? "")[0],
    to: request.to.map(toAddress),
    cc: request.cc?.map(toAddress),
    bcc: request.bcc?.map(toAddress),
    subject: request.subject,
    html: toMailHtml(request.message) + (request.originalMessage ?? ""),
    attachments: [...(own ?? []), ...(await partsOfOriginal(caller, request))],
    inReplyTo: request.headers?.["In-Reply-To"],
    references: messageIdsIn(request.headers?.References),
    answers: request.isForward ? undefined : answered?.id,
    draft: draft?.id,
    // A function, not a value: `isOvertaken` is asked when `mail.send` calls it, so a save that
    // came in meanwhile can still count.
    keepsDraft: () => Boolean(draft && request.writer && isOvertaken(caller, request.writer, draft.id)),
  });
  return { success: true, id: String(message.id), threadId: String(message.thread), rejected };
}

/**
 * The reverse of sending: address lines are split into one text per address, and pictures get
 * addresses that the page can load.
 */
export async function readDraft(caller: Caller, id: number): Promise<MailDraft> {
  const { mail, owner } = caller;
  const draft = await mail.drafts.get(owner, id);
  const texts = (typed: string) => parseAddresses(typed).map(formatAddress);
  // A draft that answers nothing is looked up with 0. If no message is found, `original` stays
  // undefined.
  const original = mail.messages.find(owner, draft.replyToMessageId ?? 0);
  return {
    id: String(id),
    original: original && {
      threadId: String(original.thread),
      messageId: String(original.id),
      isForwarded: Boolean(draft.isForward),
    },
    connectionId: String(draft.mailbox),
    fromEmail: draft.from,
    to: texts(draft.to),
    cc: texts(draft.cc),
    bcc: texts(draft.bcc),
    subject: draft.subject,
    content: toPageHtml(caller, draft.html),
    compression: draft.compression,
    attachments: await Promise.all(
      draft.attachments.map(async ({ filename, mimeType, content }) => {
        // A draft of another program may have small files inside its source.
        const file = Buffer.isBuffer(content) ? await mail.files.keep(owner, content) : content;
        // The key lets the page name the file in its next request without uploading it again,
        // which is why a Buffer is first put among the kept files.
        return { filename, mimeType, size: file.length, key: mail.files.keyOf(file) ?? "" };
      }),
    ),
    rawMessage: { internalDate: String(draft.time) },
  };
}
