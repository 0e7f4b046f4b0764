import { publicOrigin } from "common/publicOrigin";
import type { DraftWriter, EmailAlias, Recipient } from "common/webmail";
import type { ImageCompressionLevel } from "common/webmail-settings";
import { stripAngleQuotes } from "../../core/text/names";
import type { AttachedFile } from "../files/attached-file";
import { toRecipient } from "../reply-rules/addresses";
import { addressText } from "./recipients";

export interface ComposeFormValues {
  /** Address texts: a bare address, or a name and the address in angle brackets. */
  to: string[];
  cc: string[];
  bcc: string[];
  subject: string;
  fromEmail: string;
  /** As they will be sent. */
  attachments: AttachedFile[];
}

/** Cc and Bcc are absent while their rows are hidden. */
export interface ComposedEmail extends Omit<ComposeFormValues, "cc" | "bcc"> {
  cc?: string[];
  bcc?: string[];
  /** HTML. */
  message: string;
  /** How the pictures among the attachments were made ready. */
  compression?: ImageCompressionLevel;
  draftId?: string;
  /** Whether that draft holds all of this. */
  isSaved: boolean;
  writer?: DraftWriter;
  /** Whether the user has been told that the mail has gone out already. */
  sendsAgain?: boolean;
}

/** The preferred address is one setting for all mailboxes, so it counts only where it is an alias. */
export const preferredAlias = (aliases: EmailAlias[], preferred?: string) =>
  (aliases.find(({ email }) => email === preferred) ?? aliases.find(({ primary }) => primary) ?? aliases[0])
    ?.email;

export const aliasLabel = ({ email, name }: EmailAlias) => (name ? `${name} <${email}>` : email);

export function senderText(address: string, displayName?: string) {
  const name = stripAngleQuotes(displayName).trim();
  return name ? addressText(name, address) : address;
}

/** In a new mail, an address without a name is called by what stands before its at sign. */
export function toNamedRecipient(text: string): Recipient {
  const { email, name } = toRecipient(text);
  return { email, name: name ?? (email.split("@")[0] || email) };
}

/** `origin` is the server's public one. Without any the name stands alone: a link to this machine leads nobody here. */
export function withSignature(message: string, isOn: boolean | undefined, origin: string | undefined) {
  if (!isOn) return message;
  const address = publicOrigin(import.meta.env.VITE_PUBLIC_ORIGIN) ?? origin;
  const link = address
    ? `<a href="${address}" style="color: #0066cc; text-decoration: none;">Ferrow</a>`
    : "Ferrow";
  return `${message}<p style="color: #666; font-size: 12px;">Sent via ${link}</p>`;
}

export const mentionsAttachment = (text: string) =>
  /\b(attachment|attached|attaching|see\s+the\s+files?)\b/i.test(text);
