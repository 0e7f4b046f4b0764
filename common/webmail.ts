/** Mail as the mail client knows it: threads of messages in connected mailboxes. All ids are texts. */
import type { ImageCompressionLevel } from "./webmail-settings";

export interface MailSession {
  user: { id: string; email: string; name: string } | null;
  /** Opens the mail that this user's browsers keep for a quick start. */
  storageKey?: string;
  /** Where anybody can open this product, if anywhere. */
  publicOrigin?: string;
  /** The number of the last change that the mail had then: the event stream tells of those after it. */
  changes?: number;
}

/** What the framed mail client tells the page around it. */
export type MailFrameMessage =
  { type: "mail.reconnect" } | { type: "mail.navigate"; destination: "assistant" };

export interface MailConnection {
  id: string;
  email: string;
  name?: string;
  providerId?: "google" | "microsoft" | "imap";
  /** Why it is not what its server holds, or what the server has refused. */
  syncError?: string;
  /** What the server itself said to that. */
  serverWords?: string;
}

export interface ConnectionList {
  connections: MailConnection[];
  /** Those that must be connected again. */
  disconnectedIds: string[];
}

export interface Recipient {
  email: string;
  name?: string;
}

interface MailHeader {
  name: string;
  value: string;
}

export interface MailAttachment {
  /** Its message, a slash, and its place among the files there: the end of its address. */
  attachmentId: string;
  filename: string;
  mimeType: string;
  size: number;
  headers: MailHeader[];
}

export interface LabelColor {
  backgroundColor: string;
  textColor: string;
}

/** A system label has its upper-case name as its id: "STARRED", "CATEGORY_UPDATES". */
export interface MailLabel {
  id: string;
  name: string;
  type: "user" | "system";
  color?: LabelColor;
}

/** A message without its body and files. */
export interface MailMessageRow {
  id: string;
  threadId: string;
  /** The Message-ID header. */
  messageId: string;
  inReplyTo: string;
  /** Ids with blanks between them. */
  references: string;
  subject: string;
  /** The beginning of its text. */
  title: string;
  sender: Recipient;
  /** Whether to ask for it: most senders have none. */
  hasSenderLogo: boolean;
  to: Recipient[];
  cc: Recipient[];
  bcc: Recipient[];
  /** The header as it was written. */
  replyTo: string;
  receivedOn: string;
  unread: boolean;
  tags: Pick<MailLabel, "id" | "name">[];
  isDraft: boolean;
  /** A draft that the assistant wrote. */
  isFerrowSuggestion?: boolean;
  listUnsubscribe?: string;
  listUnsubscribePost?: string;
}

export interface MailMessage extends MailMessageRow {
  connectionId: string;
  /** HTML as its sender wrote it: never show it unprocessed. */
  decodedBody: string;
  attachments: MailAttachment[];
  headers: MailHeader[];
  /** Whether it came encrypted. Only its source tells: undefined where that was not read. */
  tls?: boolean;
}

export interface MailThread {
  /** The newest message that is no draft, while there is one. */
  latest: MailMessage;
  /** Oldest first, drafts included. */
  messages: MailMessage[];
  labels: MailLabel[];
  hasUnread: boolean;
  totalReplies: number;
}

/** What a row shows of a message. A long list holds thousands of these. */
export type ListedMessage = Pick<
  MailMessageRow,
  "id" | "threadId" | "subject" | "title" | "sender" | "hasSenderLogo" | "to" | "receivedOn" | "unread"
>;

export interface ThreadSummary {
  latest: ListedMessage;
  labels: MailLabel[];
  hasUnread: boolean;
  totalReplies: number;
  hasDraft: boolean;
  isGroupThread: boolean;
}

export const hasSeveralRecipients = ({ to, cc, bcc }: MailMessageRow) =>
  to.length + cc.length + bcc.length > 1;

export interface ThreadListItem {
  /** In the folder "draft", a draft's. */
  id: string;
  summary: ThreadSummary;
  /** In the unified inbox. */
  connectionId?: string;
}

export interface ThreadListPage {
  threads: ThreadListItem[];
  /** Empty on the last page. */
  nextPageToken: string;
  syncing: boolean;
  syncError?: string;
}

export interface MailDraft {
  id: string;
  to: string[];
  cc: string[];
  bcc: string[];
  subject: string;
  /** HTML. */
  content: string;
  attachments: (Pick<MailAttachment, "filename" | "mimeType" | "size"> & { key: string })[];
  /** How its pictures were made ready for sending. */
  compression?: ImageCompressionLevel;
  /** Milliseconds, as text. */
  rawMessage: { internalDate: string };
  /** The sender's text as it was saved; empty for the mailbox's own address. */
  fromEmail: string;
  connectionId: string;
  /** The message that it answers or forwards, which is added only when it is sent. */
  original?: { threadId: string; messageId: string; isForwarded: boolean };
}

export interface DraftLink {
  /** The id of the draft's message in the thread. */
  messageId: string;
  draftId: string;
}

export interface UnifiedInboxPage {
  threads: Required<ThreadListItem>[];
  /** Empty on the last page. */
  nextPageToken: string;
  connections: MailConnection[];
  failedConnectionIds: string[];
  /** Those in their first fill. */
  pendingConnectionIds: string[];
}

/** `label` is a navigation id (inbox, drafts, sent, archive, snoozed, spam, trash) or a user label's name. */
export interface LabelCount {
  label: string;
  count: number;
}

export const THREAD_NOTE_COLORS = [
  "default",
  "red",
  "orange",
  "yellow",
  "green",
  "blue",
  "purple",
  "pink",
] as const;
export type ThreadNoteColor = (typeof THREAD_NOTE_COLORS)[number];

export interface ThreadNote {
  id: string;
  threadId: string;
  content: string;
  color: ThreadNoteColor;
  isPinned: boolean;
  order: number;
  createdAt: string;
  updatedAt: string;
}

export interface EmailAlias {
  email: string;
  name?: string;
  primary?: boolean;
}

export interface EmailTemplate {
  id: string;
  name: string;
  subject: string;
  /** HTML. */
  body: string;
  to?: string[];
  cc?: string[];
  bcc?: string[];
}

export interface SerializedAttachment {
  name: string;
  type: string;
  size: number;
  lastModified: number;
  /** The name under which its bytes were uploaded. */
  key?: string;
  /** The bytes themselves, from a page that was open before there were uploads. */
  base64?: string;
}

export interface SendEmailRequest {
  connectionId?: string;
  to: Recipient[];
  cc?: Recipient[];
  bcc?: Recipient[];
  subject: string;
  /** HTML, without the quoted original. */
  message: string;
  /** Absent (not empty) beside a `draftId`: the draft's. */
  attachments?: SerializedAttachment[];
  /** An address, or a name and the address in angle brackets. */
  fromEmail?: string;
  draftId?: string;
  /** Whose draft it is. What another composer has written into it since stays a draft. */
  writer?: DraftWriter;
  /** The user knows that this mail has gone out already. */
  sendsAgain?: boolean;
  headers?: { "In-Reply-To"?: string; References?: string };
  threadId?: string;
  isForward?: boolean;
  /** HTML: the quote that follows `message`. */
  originalMessage?: string;
  replyToMessageId?: string;
  /** Files of the message `replyToMessageId`. */
  forwardAttachments?: { filename: string; size: number }[];
}

export interface DraftThreading {
  inReplyTo?: string;
  /** Ids with blanks between them. */
  references?: string;
  replyToMessageId?: string;
  isForward?: boolean;
}

/** One composer's key, the time of the draft as it read it, and the number of its last save. */
export interface DraftWriter {
  key: string;
  readAt?: number;
  number?: number;
}

/** What is missing keeps what is stored, and so does a null `threadId`. */
export interface DraftSaveRequest extends DraftThreading {
  connectionId?: string;
  id?: string | null;
  /** Address texts with commas between them. */
  to?: string;
  cc?: string;
  bcc?: string;
  subject?: string;
  /** HTML. */
  message?: string;
  attachments?: SerializedAttachment[];
  threadId?: string | null;
  fromEmail?: string | null;
  /** How the pictures among the attachments were made ready. */
  compression?: ImageCompressionLevel;
  writer?: DraftWriter & { number: number };
}

export interface DraftSaveAnswer {
  id: string;
  /**
   * "late": the server had a newer save, or the draft is gone since. "copied": the draft was changed elsewhere, and is
   * now two.
   */
  outcome?: "late" | "copied";
  /** Whether the mail has gone out already, from whichever window. What is written on is a draft all the same. */
  isSent?: boolean;
}

export interface AiComposeRequest {
  prompt: string;
  emailSubject?: string;
  to?: string[];
  cc?: string[];
  threadMessages?: { body: string; from: string; to: string[]; cc?: string[]; subject: string }[];
}

export interface WebSearchResult {
  text: string;
  sources: { id: string }[];
}

export interface AssistantMessage {
  role: "user" | "assistant";
  content: string;
}

/** What the assistant would like to do. It is done only when the user sends `call` back. */
export interface ProposedChange {
  title: string;
  details: string[];
  call: { connectionId: string; tool: string; input: unknown };
}

export interface AssistantAnswer {
  content: string;
  changes?: ProposedChange[];
}

export interface AssistantStatus {
  /** The assistant's messaging address, where the server has one. */
  line?: string;
  identities: { id: string; sender: string; active: boolean }[];
}

export const PROMPT_TYPES = [
  "Chat",
  "Compose",
  "SummarizeThread",
  "ReSummarizeThread",
  "SummarizeMessage",
] as const;
export type PromptType = (typeof PROMPT_TYPES)[number];

export const isPromptPresent = (text: string | undefined): text is string =>
  !/^(undefined)?$/i.test(text?.trim() ?? "");

export interface ProcessedEmailContent {
  html: string;
  hasBlockedImages: boolean;
}

/** Inputs, outputs and failures of procedures travel as plain JSON inside {"json": …}. */
export const JSON_ENVELOPE = {
  serialize: (json: unknown) => ({ json }),
  deserialize: (envelope: { json?: unknown } | null | undefined) => envelope?.json,
};

/** The two failures that make the client ask for a mailbox to be connected again. */
export const INVALID_CONNECTION = "Invalid connection";
export const SCOPES_MISSING = "Required scopes missing";
