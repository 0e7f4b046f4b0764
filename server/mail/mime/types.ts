export interface Address {
  name: string;
  address: string;
}

export type MailCategory =
  "CATEGORY_PERSONAL" | "CATEGORY_UPDATES" | "CATEGORY_PROMOTIONS" | "CATEGORY_FORUMS";

export interface Attachment {
  filename: string;
  mimeType: string;
  content: Buffer;
  /** Without angle brackets, as "cid:" addresses name it. */
  contentId?: string;
}

export interface ParsedAttachment extends Attachment {
  /** A picture that the HTML shows, and so no file to offer. */
  inline: boolean;
}

/** No text of it holds a NUL. Message ids have their angle brackets. */
export interface ParsedMail {
  subject: string;
  from: Address;
  to: Address[];
  cc: Address[];
  bcc: Address[];
  replyTo: Address[];
  /** What the sender wrote, in ms. */
  date?: number;
  messageId?: string;
  inReplyTo?: string;
  references: string[];
  list: { id?: string; post?: string; unsubscribe?: string; unsubscribePost?: string };
  autoSubmitted?: string;
  precedence?: string;
  /** From a list, a robot or a mail server, or asking not to be answered by one. */
  isAutomatic: boolean;
  category: MailCategory;
  /** As it came, not sanitised; empty for a mail of plain text. */
  html: string;
  /** Taken from the HTML where the mail has no plain part. */
  text: string;
  snippet: string;
  /** Subject, people, text and file names, in lower case. */
  searchText: string;
  attachments: ParsedAttachment[];
  hasAttachment: boolean;
}

export interface MailFields {
  from: Address;
  to: Address[];
  cc?: Address[];
  bcc?: Address[];
  subject: string;
  /** Its "data:" pictures become parts of their own. */
  html?: string;
  /** Taken from the HTML when absent. */
  text?: string;
  attachments?: Attachment[];
  inReplyTo?: string;
  references?: string[];
  messageId?: string;
  date?: Date;
  /** Marks an automatic reply, so that no other robot answers it. */
  autoSubmitted?: boolean;
  /** Part of the line between its parts. */
  boundary?: string;
  /** Further headers, from our own code and never from a request. */
  headers?: Record<string, string>;
}

export interface BuiltMail {
  /** What goes out: it names no blind copy. */
  raw: Buffer;
  /** The same with its Bcc header, for Sent and Drafts. */
  ownCopy: Buffer;
  messageId: string;
  /** The envelope: every address of To, Cc and Bcc, once. */
  recipients: string[];
}
