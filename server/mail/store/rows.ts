/*
 * Describes the rows of the main tables as the database gives them, and turns a message's row into
 * the form used elsewhere. Yes and no are 0 and 1 here, and structured values are JSON text;
 * `toMessage` converts what it passes on. A copy's row has two sides, what the user sees and what
 * the server has, and `WAITING` picks those where they differ.
 */
import type { MailCategory } from "../mime/types";
import type { FolderRole, Message, Place } from "../records";

export interface FolderRow {
  id: number;
  mailbox: number;
  path: string;
  name: string;
  role: FolderRole | null;
  /**
   * 0 for a folder that only we have so far.
   */
  on_server: number;
  keeps_keywords: number;
  uid_validity: string | null;
  modseq: string | null;
  fill_uid: number | null;
  filled: number;
}

export interface CopyRow {
  id: number;
  message: number;
  fingerprint: string;
  /**
   * The shown side, together with `flags`. Null hides the copy while `server_folder` still says
   * where the server has it.
   */
  folder: number | null;
  flags: number;
  server_folder: number;
  uid: number | null;
  server_flags: number;
  /**
   * 1 for a copy made here that the server has yet to get.
   */
  to_append: number;
  moving_to: number | null;
  due: number;
}

export interface MessageRow {
  id: number;
  owner: number;
  mailbox: number;
  thread: number;
  time: number;
  /**
   * Null while no copy is shown. `relist` sets this and the three marks below, so a value written
   * by hand lasts only until the next relisting.
   */
  place: Place | null;
  unread: number;
  starred: number;
  important: number;
  own: number;
  draft: number;
  has_attachments: number;
  category: MailCategory;
  sender_name: string;
  sender_address: string;
  subject: string;
  snippet: string;
  ai_summary: string | null;
  ai_category: string | null;
  ai_priority: number | null;
  /**
   * JSON of the `MessageHeaders` that `storeMessage` puts together.
   */
  headers: string;
  reply_draft: string | null;
  /**
   * JSON of the draft's form, or null for a message stored without one.
   */
  form: string | null;
}

/** The copies whose two sides differ: they are the queue. Word for word as in the index `copies_waiting`. */
export const WAITING =
  "(folder IS NOT server_folder OR flags != server_flags OR to_append = 1 OR moving_to IS NOT NULL)";

/** The database reads a text only up to its first NUL. */
export const withoutNul = (text: string) => text.replaceAll("\0", "");

/**
 * The headers are spread first, so that the columns win over a key of the same name.
 * `isSuggestion` is found by a text search instead of parsing the form, which relies on
 * `JSON.stringify` writing no spaces. Quotes inside a text are escaped there, so words typed into
 * a draft cannot match.
 */
export const toMessage = (row: MessageRow): Message => ({
  ...JSON.parse(row.headers),
  id: row.id,
  owner: row.owner,
  mailbox: row.mailbox,
  thread: row.thread,
  time: row.time,
  place: row.place,
  from: { name: row.sender_name, address: row.sender_address },
  subject: row.subject,
  snippet: row.snippet,
  category: row.category,
  unread: Boolean(row.unread),
  starred: Boolean(row.starred),
  important: Boolean(row.important),
  own: Boolean(row.own),
  draft: Boolean(row.draft),
  isSuggestion: Boolean(row.form?.includes('"isSuggestion":true')),
  hasAttachment: Boolean(row.has_attachments),
  aiSummary: row.ai_summary,
  aiCategory: row.ai_category,
  aiPriority: row.ai_priority,
  replyDraft: row.reply_draft,
});
