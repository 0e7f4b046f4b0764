import { hash } from "node:crypto";
import { BEGINNING_BYTES } from "../servers/mail-server";
import { headerPattern } from "./part-heads";

const MESSAGE_ID = headerPattern("message-id");
const DATE = headerPattern("date");
const FROM = headerPattern("from");
const LIST_ID = headerPattern("list-id");
const LIST_POST = headerPattern("list-post");

/**
 * By this a mail is known again in whatever folder it turns up. It holds what the head says in plain ASCII and nothing
 * that a parser decodes: each better parser would make old mail new, and rules would run on it again. Whoever changes it
 * has to rewrite the stored ones by a step of the schema.
 */
export function fingerprintOf(raw: Buffer, arrived: number) {
  const beginning = raw.subarray(0, BEGINNING_BYTES);
  const [head = ""] = beginning.toString().split(/\r?\n\r?\n/, 1);
  const header = (line: RegExp) => (line.exec(head)?.[1] ?? "").replace(/[\s\0]+/g, " ").trim();

  const [id] = /(?<=<)[^<>\s]{1,900}(?=>)|^(?=.+@.)[^<>\s]+$/.exec(header(MESSAGE_ID)) ?? [];
  // All that a scanner sends is called "Scan" and has no text.
  if (!id) return `${arrived.toString(36)}-${hash("sha256", beginning, "base64url").slice(0, 22)}`;
  // Help desks write the address of the person who asks into the name.
  const from = header(FROM).replace(/"(?:[^"\\]|\\.)*("?)|\([^()]*\)/g, (found, end) =>
    // A quote that nobody closes is no name, and whatever follows it has been read already.
    end === "" ? found.replace(/\([^()]*\)/g, "") : "",
  );
  const [sender = ""] =
    /(?<=<)[^<>\s]+(?=>)/.exec(from) ?? from.split(/[\s<>()",;:]+/).filter((word) => /.@./.test(word));
  // A mail may come directly and once more from a mailing list, whose name before the "<" may be encoded.
  const list = header(LIST_ID) || header(LIST_POST);
  const listId = list.slice(Math.max(0, list.indexOf("<"))).replaceAll(" ", "");
  // With the date in front, mails that are stored together stand together in the index.
  return [Date.parse(header(DATE)) || 0, id, sender, listId].join(" ");
}
