/*
 * Reads address headers and decides from them whom an answer goes to, which own alias it leaves
 * from and which names are shown. Text is first cut into parts and parsed to recipients; the other
 * functions build on that result. Addresses are compared trimmed and in lower case but handed on
 * as they were written.
 */
import type { EmailAlias, MailMessageRow, Recipient } from "common/webmail";
import type { ReplyMode } from "../../core/address";

type Addressed = Pick<MailMessageRow, "sender" | "to" | "cc" | "bcc" | "replyTo">;

export const normalizeEmail = (text: string) => text.trim().toLowerCase();

/** At the commas outside double quotes and angle brackets. */
function splitAddressList(text: string) {
  // The last element is the part still being written. Empty text therefore gives one empty part,
  // which parseAddressList drops for want of an "@".
  const parts = [""];
  let [isQuoted, depth] = [false, 0];
  for (const sign of text) {
    if (sign === '"') isQuoted = !isQuoted;
    else if (!isQuoted && sign === "<") depth += 1;
    else if (!isQuoted && sign === ">") depth = Math.max(0, depth - 1);
    if (sign === "," && !isQuoted && depth === 0) parts.push("");
    else parts[parts.length - 1] += sign;
  }
  return parts;
}

function parseAddress(part: string): Recipient {
  // Without brackets the pattern fails and the whole part is the address. "Ann <a@x>" gives the
  // name "Ann" and the address "a@x".
  const [, before = "", address = part] = /^(.*)<([^<>]*)>$/s.exec(part) ?? [];
  const name = before
    .trim()
    .replace(/^"(.*)"$/s, (_, quoted: string) => quoted.replace(/\\(["\\])/g, "$1"))
    .trim();
  return { email: address.trim().replace(/^mailto:/i, ""), ...(name && { name }) };
}

export const parseAddressList = (text: string | null | undefined) =>
  splitAddressList(text ?? "")
    .map((part) => parseAddress(part.trim()))
    .filter(({ email }) => email.includes("@"));

export function getReplyRecipients(
  message: Addressed,
  mode: ReplyMode,
  ownAddresses: string[],
): Record<"to" | "cc", Recipient[]> {
  if (mode === "forward") return { to: [], cc: [] };
  // Own addresses count as seen from the start, so take never picks them. Blank ones are left out,
  // or a sender without an address would pass for the user.
  const seen = new Set(ownAddresses.map(normalizeEmail).filter(Boolean));
  const isOwnMessage = seen.has(normalizeEmail(message.sender.email));
  /** An address lands in the first list that takes it. */
  const take = (recipients: Recipient[]) =>
    recipients.filter(({ email }) => {
      const address = normalizeEmail(email);
      return address !== "" && !seen.has(address) && seen.add(address);
    });
  const forAll = (recipients: Recipient[]) => (mode === "replyAll" ? take(recipients) : []);

  if (isOwnMessage) {
    // "To" has to be taken before "cc", since take remembers what it gave: an address in both
    // stays in "to" alone.
    const [to, cc] = [take(message.to), forAll(message.cc)];
    // A message that went only to the user would leave nobody, so it is answered to its own
    // sender.
    return to.length + cc.length > 0 ? { to, cc } : { to: [message.sender], cc };
  }
  const replyTo = parseAddressList(message.replyTo);
  // Runs before the other lists are taken, so whoever is answered comes first in "to" and is not
  // repeated from "to" or "cc".
  const answered = take(replyTo.length > 0 ? replyTo : [message.sender]);
  return { to: [...answered, ...forAll(message.to)], cc: forAll(message.cc) };
}

/** The alias that a message names, as the alias writes it. */
export const pickOwnAddress = ({ to, cc, bcc, sender }: Addressed, aliases: EmailAlias[] = []) =>
  [...to, ...cc, ...bcc, sender]
    .map(({ email }) => aliases.find((alias) => normalizeEmail(alias.email) === normalizeEmail(email)))
    .find(Boolean)?.email;

/** By normalised address; the last name written holds. */
export function collectDisplayNames(messages: Addressed[]) {
  const names = new Map<string, string>();
  for (const { sender, to, cc, bcc, replyTo } of messages) {
    for (const { email, name } of [sender, ...to, ...cc, ...bcc, ...parseAddressList(replyTo)]) {
      // A name that only repeats the address says nothing, and would overwrite a real one from an
      // earlier message.
      if (email && name && normalizeEmail(name) !== normalizeEmail(email))
        names.set(normalizeEmail(email), name);
    }
  }
  return names;
}

export function toRecipient(text: string, names?: ReadonlyMap<string, string>): Recipient {
  // Text that holds no address is kept, trimmed, as the email instead of being lost. A name
  // written in the text wins over the known one.
  const { email, name: written } = parseAddressList(text)[0] ?? { email: text.trim() };
  const name = written ?? names?.get(normalizeEmail(email));
  return { email, ...(name && { name }) };
}

const AUTOMATED_NAME =
  /^(no[-_.]?reply|do[-_.]?not[-_.]?reply|mailer[-_.]?daemon|bounces?|notifications?|notify|newsletter|news|marketing|alerts?|automated|postmaster)([-_.+].*)?$/;
const AUTOMATED_DOMAIN =
  /(^|\.)(mailers?|bounces?|newsletters?|notifications?|mkt|marketing|campaigns?)\.[^.]+\.[^.]+$/;

/** Whether nobody is likely to read what is sent there. */
export function isAutomatedSender(address: string) {
  // Without an "@" there is no domain, and the answer is false even for "noreply".
  const [name = "", domain] = normalizeEmail(address).split("@");
  return domain !== undefined && (AUTOMATED_NAME.test(name) || AUTOMATED_DOMAIN.test(domain));
}
