/*
 * Lists, reads and sends the mail of one owner, and shapes stored messages into the rows the
 * client gets. A list query becomes one SQL condition with its bound values, handed to the message
 * store along with folders and paging. Reading takes the marked body and the picture tokens from
 * the image proxy and adds them to the same row shape that the list uses. Sending passes the
 * parsed input on to the mail engine.
 */
import type { Email, EmailRow } from "common/mail";
import { searchTerms } from "common/search";
import type { z } from "zod";
import type { Backend } from "../../core/backend";
import { mailEngine } from "../engine";
import { formatAddress, isAddress } from "../mime/addresses";
import type { Condition, Mailbox, Message } from "../records";
import { asList } from "../store/openStore";
import { createAggregateRules } from "./aggregate-rules";
import type { emailQuery, outgoingEmail } from "./bodies";
import { allOf, holdsText } from "./conditions";
import { mailPictures } from "./pictures";

type EmailQuery = z.output<typeof emailQuery>;

const SEARCHED = ["subject", "sender_name", "sender_address", "snippet", "ai_summary"];

/**
 * Flags become 0 or 1, with `unread` turned round into `is_read`. AI values that are null become
 * undefined, which JSON leaves out.
 */
const rowOf = (message: Message, mailbox: Mailbox | undefined): EmailRow => ({
  id: message.id,
  account_id: message.mailbox,
  account_email: mailbox?.address ?? "",
  account_color: mailbox?.color ?? "",
  from_name: message.from.name,
  from_address: message.from.address,
  to_address: message.to.map(formatAddress).join(", "),
  subject: message.subject,
  snippet: message.snippet,
  date: new Date(message.time).toISOString(),
  is_read: message.unread ? 0 : 1,
  is_starred: message.starred ? 1 : 0,
  has_attachment: message.hasAttachment ? 1 : 0,
  ai_summary: message.aiSummary ?? undefined,
  ai_category: message.aiCategory ?? undefined,
  ai_priority: message.aiPriority ?? undefined,
});

function replyAddressOf({ from, replyTo }: Message) {
  const wanted = replyTo.filter(({ address }) => isAddress(address));
  // `every` holds for an empty list, so a mail without a usable Reply-To gives undefined too. If
  // one of two addresses differs from the sender, both are returned.
  const isSender = wanted.every(({ address }) => address.toLowerCase() === from.address.toLowerCase());
  return isSender ? undefined : wanted.map(formatAddress).join(", ");
}

export function createEmails(backend: Backend) {
  const mail = mailEngine(backend);
  const aggregateRules = createAggregateRules(backend);

  function conditionOf(owner: number, query: EmailQuery): Condition {
    const { is_read, is_starred, aggregate_rule_id: rule } = query;
    // Each key is SQL and each value its parameter. Undefined drops the filter, while 0 stays:
    // has_attachment=0 asks for mail without files. An empty category counts as none. The added
    // T00:00 makes the date local midnight; a bare date would be read as UTC.
    const bound = {
      "messages.ai_category = ?": query.category || undefined,
      "messages.has_attachments = ?": query.has_attachment,
      "messages.ai_priority >= ?": query.priority_min,
      "messages.time >= ?": query.date_from && new Date(`${query.date_from}T00:00`).getTime(),
      "messages.id IN (SELECT value FROM json_each(?))":
        rule === undefined ? rule : asList(aggregateRules.mailIds(owner, rule)),
    };
    // Written out, or the database would not take the small indexes of unread and starred mail.
    const flags = [
      is_read !== undefined && `messages.unread = ${is_read ? 0 : 1}`,
      is_starred !== undefined && `messages.starred = ${is_starred ? 1 : 0}`,
    ];
    // Everything is joined by AND, but a search term may sit in any of the searched columns: of
    // two terms, one can match the sender and the other the snippet.
    return allOf([
      ...flags.flatMap((sql) => (sql ? { sql, values: [] } : [])),
      ...Object.entries(bound).flatMap(([sql, value]) =>
        value === undefined ? [] : { sql, values: [value] },
      ),
      ...searchTerms(query.search ?? "").map((term) => holdsText(SEARCHED, term)),
    ]);
  }

  function list(owner: number, query: EmailQuery): EmailRow[] {
    // Without an account_id each id is compared with itself, so all mailboxes stay. An id that is
    // not among the owner's leaves none, and the answer is an empty list.
    const mailboxes = mail.mailboxes.list(owner).filter(({ id }) => id === (query.account_id ?? id));
    if (mailboxes.length === 0) return [];
    // Only is_starred=1 widens the list to the archive; 0 is falsy and stays in the inbox.
    const found = mail.messages.list(owner, {
      mailbox: query.account_id,
      places: query.search || query.is_starred ? ["inbox", "archive"] : ["inbox"],
      where: conditionOf(owner, query),
      limit: query.limit ?? 50,
      offset: query.offset,
    });
    return found.map((message) =>
      rowOf(
        message,
        mailboxes.find(({ id }) => id === message.mailbox),
      ),
    );
  }

  async function read(owner: number, id: number): Promise<Email> {
    // Of `addresses` only the keys go out as `remote_images`; the picture route looks the address
    // up again by its token.
    const { html, text, addresses, count } = await mailPictures(backend).mark(owner, id);
    const message = mail.messages.get(owner, id);
    return {
      ...rowOf(message, mail.mailboxes.get(owner, message.mailbox)),
      body_html: html,
      body_text: text,
      remote_images: Array.from(addresses.keys(), (token) => ({ token })),
      remote_image_count: count,
      reply_to: replyAddressOf(message),
      draft: message.replyDraft ? { draft_content: message.replyDraft } : undefined,
    };
  }

  async function send(owner: number, input: z.output<typeof outgoingEmail>) {
    const { account_id, to, cc, subject, body: text, source_email_id: answers } = input;
    const { message, rejected } = await mail.send(owner, account_id, { to, cc, subject, text, answers });
    return { id: message.id, rejected };
  }

  return { list, read, send };
}
