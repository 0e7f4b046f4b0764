import { headerPattern } from "../mime/part-heads";
import type { MailSource } from "../mime/types";
import { BEGINNING_BYTES } from "../servers/mail-server";
import { storedSource } from "../store/intake";
import { AMONG, asList, type Store } from "../store/openStore";
import type { MessageRow } from "../store/rows";
import type { ReadMail } from "./readMails";

const SUBJECT = headerPattern("subject");
/** A program may give all that it ever sends the same id, and this runs within a transaction. */
const MOST_COMPARED = 10;

/**
 * The subject line and what stands below the head, as they came: a better parser changes nothing in them. Without white
 * space, since servers fold lines anew. The NUL is the end of a whole mail; else this is the beginning of a longer one.
 */
function contentOf({ text, files }: MailSource) {
  const end = Math.min(text.length - (files[0]?.followedBy ?? 0), BEGINNING_BYTES);
  const beginning = text.toString("latin1", 0, end);
  const [head = ""] = beginning.split(/\r?\n\r?\n/, 1);
  const subject = SUBJECT.exec(head)?.[1] ?? "";
  const isWhole = end === text.length && end < BEGINNING_BYTES;
  return `${subject}${beginning.slice(head.length)}`.replace(/\s+/g, "") + (isWhole ? "\0" : "");
}

/**
 * Of messages with the fingerprint of this mail, the one that it is a copy of: some programs give different mails the
 * same id and date. Only what is certain makes it another mail, since that would come as new. Servers write into copies
 * of what one has sent.
 */
export function findSameMail(
  store: Store,
  { mail, raw }: ReadMail,
  messages: number[] = [],
): number | undefined {
  if (messages.length === 0) return undefined;
  const rows = store.all<Pick<MessageRow, "id" | "own" | "subject" | "snippet">>(
    `SELECT id, own, subject, snippet FROM messages WHERE id ${AMONG} ORDER BY id`,
    asList(messages),
  );
  const looksSame = rows.find(({ subject, snippet }) => subject === mail.subject && snippet === mail.snippet);
  if (looksSame) return looksSame.id;
  const content = contentOf({ text: raw, files: [] });
  const isSame = ({ id, own }: (typeof rows)[number]) => {
    const source = own ? undefined : storedSource(store, id);
    const known = source && contentOf(source);
    return !known || known.startsWith(content) || content.startsWith(known);
  };
  return rows.slice(-MOST_COMPARED).find(isSame)?.id;
}
