import { isEmail } from "common/text";
import { isAutomatedSender, normalizeEmail, toRecipient } from "../reply-rules/addresses";

export const RECIPIENT_FIELDS = ["to", "cc", "bcc"] as const;
export type RecipientField = (typeof RECIPIENT_FIELDS)[number];

export const ADDRESS = "[\\w.+-]+@[a-z\\d.-]+\\.[a-z]{2,}";
const RECIPIENT = new RegExp(`^${ADDRESS}$|<\\s*${ADDRESS}\\s*>$`, "i");

export const isValidRecipient = (text: string) => RECIPIENT.test(text);

/** Of a draft that was left in the middle of an address. */
export const isHalfTyped = (text: string) => !isEmail(toRecipient(text).email);

/** Bare, a sign such as a comma would make two addresses of the text. */
export const addressText = (name: string, address: string) =>
  `${/[,;:@()，；、]/.test(name) ? `"${name}"` : name} <${address}>`;

const BETWEEN_ADDRESSES = /(?<=@[a-z\d.-]+\s*>?)\s*[,;，；、]\s*/i;

/** What was typed into a row, as one text for each address. As one chip, a list would reach only its first. */
export const typedRecipients = (typed: string) =>
  typed
    .split(BETWEEN_ADDRESSES)
    .filter(Boolean)
    .map((text) => {
      const [, name, address] = /^([^"<>]*[^"<>\s])\s*<([^<>]+)>$/.exec(text) ?? [];
      return name && address ? addressText(name, address.trim()) : text;
    });

export const chipName = (text: string, displayNames?: ReadonlyMap<string, string>) =>
  toRecipient(text, displayNames).name ?? text;

/** A name with its address, as mail programs copy them, or else a word. */
const PASTED = new RegExp(
  `("[^"\\n]{0,100}"|[^\\s,;，；、<>"@][^,;，；、<>"@\\n]{0,100}?)\\s{0,9}<\\s*(${ADDRESS})\\s*>|[^,;，；、\\s]+`,
  "gi",
);

/** A pasted list: the addresses that are new, and what is no address. */
export function sortPasted(pasted: string, present: string[]) {
  const pieces = [...pasted.matchAll(PASTED)].map(([word, name, address]) =>
    name && address ? addressText(name.replaceAll('"', ""), address) : word.replace(/^<(.*)>$/, "$1"),
  );
  const addressOf = (text: string) => normalizeEmail(toRecipient(text).email);
  const seen = new Set(present.map(addressOf));
  const isNew = (piece: string) => !seen.has(addressOf(piece)) && seen.add(addressOf(piece));
  return {
    added: pieces.filter((piece) => isValidRecipient(piece) && isNew(piece)),
    invalid: pieces.filter((piece) => !isValidRecipient(piece)),
  };
}

export function automatedWarning(to: string[]) {
  const automated = to.map((text) => toRecipient(text).email).filter(isAutomatedSender);
  if (automated.length === 0) return undefined;
  return automated.length === 1
    ? `${automated[0]} looks like an automated address and may not read replies.`
    : `${automated.length} recipients look like automated addresses and may not read replies.`;
}
