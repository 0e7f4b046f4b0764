/** The engine's records as the mail client knows them. */
import { cutText } from "common/text";
import {
  hasSeveralRecipients,
  type MailAttachment,
  type MailConnection,
  type MailLabel,
  type MailMessage,
  type MailMessageRow,
  type Recipient,
  type ThreadSummary,
} from "common/webmail";
import {
  type Address,
  type Draft,
  formatAddress,
  type Label,
  type ListedThread,
  type Mailbox,
  type Message,
  type ParsedAttachment,
  type ParsedMail,
  textAsHtml,
} from "../mail";
import type { Caller } from "./caller";
import { logoOf } from "./logoOf";

/**
 * The provider is named only for a mailbox that signs in by `xoauth2` with one of the two known
 * providers. A Google mailbox that signs in any other way goes out as "imap". Empty names and
 * server words become undefined through `||`, while `syncError` uses `??` and so loses only null.
 */
export const toConnection = ({
  id,
  address,
  name,
  authMethod,
  provider,
  syncError,
  serverWords,
}: Mailbox): MailConnection => ({
  id: String(id),
  email: address,
  name: name || undefined,
  providerId:
    authMethod === "xoauth2" && (provider === "google" || provider === "microsoft") ? provider : "imap",
  syncError: syncError ?? undefined,
  serverWords: serverWords || undefined,
});

/**
 * An empty name is left out, so the client can test for a name without comparing texts.
 */
export const toRecipient = ({ name, address }: Address): Recipient => ({
  email: address,
  name: name || undefined,
});

/**
 * The id serves as the name too, which is also how an id without a label in the mailbox's own list
 * reaches the client.
 */
export const systemLabel = (id: string): MailLabel => ({ id, name: id, type: "system" });
export const userLabel = (label: Label): MailLabel => ({ ...label, type: "user" });

/** Names the labels of threads, and reads each mailbox's own only once. */
export function createLabelNamer({ mail, owner }: Caller) {
  // Keyed by mailbox id, and kept as long as the returned function. Use one namer for a whole list
  // of threads: 50 threads of one mailbox then cost one read instead of 50.
  const known = new Map<number, Label[]>();
  return ({ mailbox, labelIds }: ListedThread): MailLabel[] => {
    // An empty list is not nullish, so a mailbox without labels of its own is remembered too.
    const labels = known.get(mailbox) ?? mail.labels.list(owner, mailbox);
    known.set(mailbox, labels);
    // The result has one label for each id, in the order of `labelIds`. An id that the mailbox
    // does not know is not dropped but goes out as a system label.
    return labelIds.map((id) => {
      const own = labels.find((label) => label.id === id);
      return own ? userLabel(own) : systemLabel(id);
    });
  };
}

/** `labels` are its thread's. */
function toMessageRow(message: Message, labels: MailLabel[]): MailMessageRow {
  // Numeric ids become strings, and missing message ids become "" because the row has no gaps
  // there. `title` is the whole snippet here; only `toSummary` shortens it. `toISOString` throws
  // on a time that is no valid date.
  return {
    id: String(message.id),
    threadId: String(message.thread),
    messageId: message.messageId ?? "",
    inReplyTo: message.inReplyTo ?? "",
    references: message.references.join(" "),
    subject: message.subject,
    title: message.snippet,
    sender: toRecipient(message.from),
    hasSenderLogo: logoOf(message.from.address) !== undefined,
    to: message.to.map(toRecipient),
    cc: message.cc.map(toRecipient),
    bcc: message.bcc.map(toRecipient),
    replyTo: message.replyTo.map(formatAddress).join(", "),
    receivedOn: new Date(message.time).toISOString(),
    unread: message.unread,
    tags: labels.map(({ id, name }) => ({ id, name })),
    isDraft: message.place === "drafts",
    isFerrowSuggestion: message.isSuggestion,
    listUnsubscribe: message.list.unsubscribe,
    listUnsubscribePost: message.list.unsubscribePost,
  };
}

/** So many letters fit into a row of the widest list, or half as many Chinese signs. */
const ROW_LETTERS = 140;

/**
 * Cuts by width instead of length: a sign from 0x2e80 on takes two places, any other takes one.
 * 100 Latin letters leave 40 places, so 20 Chinese signs follow and the cut comes at 120.
 */
function cutToRow(text: string) {
  let [end, room] = [0, ROW_LETTERS];
  // The room is tested before a sign is taken, so a wide sign that meets one last place still goes
  // in and leaves the room at -1. An emoji of two code units costs four places.
  while (end < text.length && room > 0) room -= text.charCodeAt(end++) < 0x2e80 ? 1 : 2;
  return cutText(text, end);
}

/**
 * `hasUnread` looks at the labels of the whole thread, while `latest.unread` speaks of the newest
 * message alone, so the two may differ.
 */
export function toSummary(thread: ListedThread, labels: MailLabel[]): ThreadSummary {
  const latest = toMessageRow(thread.latest, labels);
  // The fields are picked by name to keep lists small. `hasSeveralRecipients` still gets the full
  // row, with the copies that the summary leaves out.
  const { id, threadId, subject, title, sender, hasSenderLogo, to, receivedOn, unread } = latest;
  return {
    latest: { id, threadId, subject, title: cutToRow(title), sender, hasSenderLogo, to, receivedOn, unread },
    labels,
    hasUnread: thread.labelIds.includes("UNREAD"),
    totalReplies: thread.total,
    hasDraft: thread.labelIds.includes("DRAFT"),
    isGroupThread: hasSeveralRecipients(latest),
  };
}

/**
 * Asks only for the attachments, so that whatever carries parsed ones fits the helpers below.
 */
type Parts = { attachments: ParsedAttachment[] };

/** Pictures that the text shows are no files to offer. */
export const filesOf = ({ attachments }: Parts) => attachments.filter(({ inline }) => !inline);

/** What a "cid:" address stands for. */
export const pictureNamed = ({ attachments }: Parts, name: string) =>
  attachments.find(({ contentId }) => contentId && [contentId, encodeURIComponent(contentId)].includes(name));

/**
 * The index in `attachmentId` counts after the inline pictures are filtered out. In message 12
 * with one inline picture and two files, the files are 12/0 and 12/1. Whoever looks up such an id
 * must filter with `filesOf` in the same way, or it points at another part.
 */
const toAttachments = (messageId: number, mail: Parts): MailAttachment[] =>
  filesOf(mail).map(({ filename, mimeType, content, contentId }, index) => ({
    attachmentId: `${messageId}/${index}`,
    filename,
    mimeType,
    size: content.length,
    headers: [
      { name: "Content-Disposition", value: "attachment" },
      ...(contentId ? [{ name: "Content-ID", value: `<${contentId}>` }] : []),
    ],
  }));

/** Without what only its source tells. */
export const toBareMessage = (message: Message, labels: MailLabel[], decodedBody: string): MailMessage => ({
  ...toMessageRow(message, labels),
  connectionId: String(message.mailbox),
  decodedBody,
  attachments: [],
  headers: [],
});

/** As it was typed, but for the bytes of its pictures. */
export const toDraftMessage = (
  message: Message,
  { html, attachments }: Draft,
  labels: MailLabel[],
): MailMessage => ({
  ...toBareMessage(message, labels, html.replace(/(?<=\bsrc=")data:[^"]*/g, "cid:")),
  attachments: attachments.map(({ filename, mimeType, content }, index) => ({
    attachmentId: `${message.id}/${index}`,
    filename,
    mimeType,
    size: content.length,
    headers: [],
  })),
});

/** Each is six signs long on its way, so that millions of them would fill the server's memory. */
const UNSEEN_SIGNS = /[^\P{Cc}\t\n\f\r]+/gu;

export function toMessage(message: Message, mail: ParsedMail, labels: MailLabel[]): MailMessage {
  const row = toMessageRow(message, labels);
  // Headers that the row already holds are taken from it in their joined form. Values that are
  // empty or missing fall out below, so the client gets no header without a value.
  const headers = {
    "Message-ID": row.messageId,
    "In-Reply-To": row.inReplyTo,
    References: row.references,
    "Reply-To": row.replyTo,
    "List-Id": mail.list.id,
    "List-Unsubscribe": mail.list.unsubscribe,
    "Auto-Submitted": mail.autoSubmitted,
    Precedence: mail.precedence,
  };
  // HTML wins over plain text, which is used only if the HTML is empty. Vertical tabs must be
  // replaced before the unseen signs are removed, since they belong to them: "one\vtwo" would
  // otherwise become "onetwo" and lose its line break.
  return {
    ...row,
    connectionId: String(message.mailbox),
    tls: mail.cameEncrypted,
    // Office programs write a soft line break as a vertical tab.
    decodedBody: (mail.html || textAsHtml(mail.text)).replaceAll("\v", "\n").replace(UNSEEN_SIGNS, ""),
    attachments: toAttachments(message.id, mail),
    headers: Object.entries(headers).flatMap(([name, value]) => (value ? { name, value } : [])),
  };
}
