export interface Address {
  name: string;
  address: string;
}

export type MailCategory =
  "CATEGORY_PERSONAL" | "CATEGORY_UPDATES" | "CATEGORY_PROMOTIONS" | "CATEGORY_FORUMS";

/** A file whose bytes lie on disk: see `createMailFiles`. */
export interface StoredFile {
  id: number;
  /** The number of its bytes, as of a buffer. */
  length: number;
}

export type FileContent = Buffer | StoredFile;

export interface Attachment<Content = FileContent> {
  filename: string;
  mimeType: string;
  content: Content;
  /** Without angle brackets, as "cid:" addresses name it. */
  contentId?: string;
}

export interface ParsedAttachment<Content = FileContent> extends Attachment<Content> {
  /** A picture that the HTML shows, and so no file to offer. */
  inline: boolean;
}

/** A raw mail, out of which the bodies of some files were taken. */
export interface MailSource {
  text: Buffer;
  /** In their order. */
  files: PlacedFile[];
}

export interface PlacedFile {
  /** How many bytes of the text come after it. */
  followedBy: number;
  file: StoredFile;
}

/** No text of it holds a NUL. Message ids have their angle brackets. */
export interface ParsedMail<Content = FileContent> {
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
  /** By what the servers on its way have noted. */
  cameEncrypted: boolean;
  category: MailCategory;
  /** As it came, not sanitised; empty for a mail of plain text. */
  html: string;
  /** Taken from the HTML where the mail has no plain part. */
  text: string;
  snippet: string;
  /** Subject, people, text and file names, in lower case. */
  searchText: string;
  attachments: ParsedAttachment<Content>[];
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
  /** Further headers, from our own code and never from a request. */
  headers?: Record<string, string>;
}

export interface BuiltMail {
  /** What goes out: it names no blind copy. */
  raw: Buffer;
  /** The same with its Bcc header, for Sent and Drafts. */
  ownCopy: Buffer;
  /** The stored files, whose bodies are missing in both. */
  files: PlacedFile[];
  messageId: string;
  /** The envelope: every address of To, Cc and Bcc, once. */
  recipients: string[];
}
