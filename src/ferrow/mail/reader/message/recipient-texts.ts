/*
 * Makes the short sender and recipient texts of a message's header.
 */
import type { MailMessageRow, Recipient } from "common/webmail";
import { trimToLetters } from "../../../core/text/names";

const NAMED = 3;

/**
 * A name of nothing but spaces counts as missing.
 */
export const nameOf = ({ name, email }: Recipient) => name?.trim() || trimToLetters(email);

export function shortList(recipients: Recipient[]) {
  // Five recipients give three names and "+2 others"; three or fewer are all named.
  const others = recipients.length > NAMED ? [`+${recipients.length - NAMED} others`] : [];
  return [...recipients.slice(0, NAMED).map(nameOf), ...others].join(", ");
}

/** A mail to one address is to its reader, unless the reader has sent it. */
export function recipientsLine(
  { sender, to, cc }: Pick<MailMessageRow, "sender" | "to" | "cc">,
  folder: string,
  ownAddress?: string,
) {
  const recipients = [...to, ...cc];
  // An unknown own address never equals the sender's.
  const isSent = folder === "sent" || sender.email.toLowerCase() === ownAddress?.toLowerCase();
  return recipients.length === 1 && !isSent ? "You" : shortList(recipients);
}
