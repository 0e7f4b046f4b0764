/** What the engine hands out and takes. Times are milliseconds. */
import type { ServerSettings } from "common/mail-presets";
import type { ImageCompressionLevel } from "common/webmail-settings";
import type { Address, Attachment, MailCategory, MailFields, ParsedMail } from "./mime/types";

export type FolderRole = "inbox" | "sent" | "drafts" | "archive" | "spam" | "bin";

/** The foremost of the folders that a message is shown in. Every folder without a role counts as the archive. */
export type Place = FolderRole;

export type { ServerSettings };

export interface MailboxInput {
  address: string;
  name?: string;
  color?: string;
  provider?: string;
  imap: ServerSettings;
  smtp: ServerSettings;
  serverSavesSent?: boolean;
  authMethod?: Mailbox["authMethod"];
  /** The password; with "xoauth2" the refresh token. */
  secret: string;
}

export interface Mailbox {
  id: number;
  owner: number;
  address: string;
  name: string;
  color: string;
  provider: string;
  imap: ServerSettings;
  smtp: ServerSettings;
  serverSavesSent: boolean;
  authMethod: "password" | "xoauth2";
  /** "disconnected" after a refused sign-in, until one succeeds. */
  state: "connected" | "disconnected";
  /** During the first fill. */
  syncing: boolean;
  syncError: string | null;
  /** What the server itself said to that, if anything. */
  serverWords: string;
  syncedAt: number | null;
  connectedAt: number;
}

export type MessageHeaders = Pick<
  ParsedMail,
  "to" | "cc" | "bcc" | "replyTo" | "date" | "messageId" | "inReplyTo" | "references" | "list" | "isAutomatic"
>;

/** What is written about a message here, and never reaches its server. */
export interface Annotations {
  aiSummary: string | null;
  aiCategory: string | null;
  aiPriority: number | null;
  replyDraft: string | null;
}

/** Without its body: see `messages.read`. */
export interface Message extends MessageHeaders, Annotations {
  id: number;
  owner: number;
  mailbox: number;
  thread: number;
  /** When it reached the server. */
  time: number;
  /** Null for one that is shown nowhere. */
  place: Place | null;
  from: Address;
  subject: string;
  snippet: string;
  category: MailCategory;
  unread: boolean;
  starred: boolean;
  important: boolean;
  /** Written by the mailbox's owner. */
  own: boolean;
  draft: boolean;
  /** A draft that the assistant wrote, and that nobody has saved since. */
  isSuggestion: boolean;
  hasAttachment: boolean;
}

export interface ListedThread {
  id: number;
  mailbox: number;
  /** The newest message that is no draft, while there is one. */
  latest: Message;
  /** Messages that are no drafts. */
  total: number;
  /** System labels by their names (INBOX, UNREAD, DRAFT, SNOOZED, CATEGORY_…), then the user's by their ids. */
  labelIds: string[];
  wakeAt: number | null;
}

export interface Thread extends ListedThread {
  /** Oldest first, drafts included. */
  messages: Message[];
  /** The AI's, with the messages that it tells of: the thread may have changed since. */
  summary?: { text: string; messageIds: number[] };
}

export interface Label {
  /** "label-4" for one made here, "folder-7" for a folder of the server. */
  id: string;
  name: string;
  color?: { backgroundColor: string; textColor: string };
}

/** A piece of a WHERE clause with its values. */
export interface Condition {
  sql: string;
  values: (string | number)[];
}

/** A draft as it was typed. */
export interface DraftForm {
  to: string;
  cc: string;
  bcc: string;
  subject: string;
  html: string;
  /** The sender's text; empty for the mailbox's own address. */
  from: string;
  inReplyTo?: string;
  references?: string[];
  replyToMessageId?: number;
  isForward?: boolean;
  isSuggestion?: boolean;
  /** How the pictures among its files were made ready. */
  compression?: ImageCompressionLevel;
}

/** What is missing keeps what is stored. */
export interface DraftInput extends Partial<DraftForm> {
  id?: number;
  thread?: number;
  attachments?: Attachment[];
}

export interface Draft extends DraftForm {
  id: number;
  mailbox: number;
  thread: number;
  time: number;
  attachments: Attachment[];
}

export interface Outgoing extends Omit<MailFields, "from" | "messageId" | "date"> {
  /** One of the mailbox's aliases; without it the first. */
  from?: Address;
  /** The message that is answered: it gives the threading headers and the thread, and loses its reply draft. */
  answers?: number;
  /** Goes after success. It gives the attachments and the threading headers where these are absent. */
  draft?: number;
  /** Asked after success: whether the draft holds something newer by then. */
  keepsDraft?(): boolean;
}
