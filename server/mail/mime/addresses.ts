import { addressParser, type Address as Entry } from "postal-mime";
import type { Address } from "./types";

/** These show what follows backwards: "billfdp.exe" would read as "billexe.pdf". */
const TURNING = /[\u202a-\u202e\u2066-\u2069]/g;

/** For text that goes into a header or a column: one line, without control characters. */
export const oneLine = (text = "") =>
  text
    .replace(TURNING, "")
    .replace(/[\p{Cc}\u2028\u2029]+/gu, " ")
    .trim();

/** One address that can stand in an envelope as it is. */
export const isAddress = (text: string) =>
  text.length <= 254 && /^[^\s\p{Cc}@<>()[\],;:"\\]+@[\p{L}\p{N}-]+(\.[\p{L}\p{N}-]+)+$/u.test(text);

/** Groups give their members. */
export const flattenAddresses = (entries: Entry[] = []): Address[] =>
  entries
    .flatMap((entry) => entry.group ?? [entry])
    .map(({ name, address }) => ({ name: oneLine(name), address: oneLine(address) }))
    .filter(({ name, address }) => name || address);

/** A typed line of recipients. What is no address comes back as the `address` of its entry, for `isAddress` to refuse. */
export function parseAddresses(text: string): Address[] {
  const separated = text.replace(/"[^"]*"|[，；;、\n]/g, (found) => (found.length === 1 ? "," : found));
  return flattenAddresses(addressParser(separated)).map((entry) =>
    entry.address ? entry : { name: "", address: entry.name },
  );
}

/** For people to read, and for `parseAddresses` to read back. */
export function formatAddress({ name, address }: Address): string {
  if (!name || !address) return address || name;
  return `${/[,;:<>@"()，；、]/.test(name) ? `"${name.replace(/["\\]/g, "\\$&")}"` : name} <${address}>`;
}

export const isNoReplyAddress = (address: string) =>
  /(^|[._+-])(no[._-]?reply|do[._-]?not[._-]?reply|mailer-daemon|postmaster|bounces?)([._+-]|\d*$)/i.test(
    address.split("@")[0] ?? "",
  );
