/*
 * Lets an agent work with a user's mail through one tool that lists summaries and one that sends
 * plain text, plus the connector whose scope the sending tool asks for. Each tool's prepare step
 * settles what the call is about and returns a closure that does the work later. For sending, the
 * mailbox and the checked mail are fixed in prepare, so what runs afterwards uses the same values
 * as the fields shown for it. Reading and sending both go through createEmails; the mail engine
 * supplies the mailboxes.
 */
import { type EmailRow, MAIL_CATEGORY_KEYS } from "common/mail";
import { z } from "zod";
import { AGENT_CONNECTORS, type Caller, dayInput, fieldsOf, type Row, toolRow } from "../agent-tools";
import type { Backend } from "../core/backend";
import { checkInput, Refusal } from "../core/http";
import { readableTime } from "./assistant/accounts";
import { outgoingEmail } from "./assistant/bodies";
import { createEmails } from "./assistant/emails";
import { mailEngine } from "./engine";
import { formatAddress } from "./mime/addresses";

/**
 * Readiness and senderOf share this filter, so the connector reports ready just when there is a
 * mailbox to send from.
 */
const usableMailboxes = (backend: Backend, user: number) =>
  mailEngine(backend)
    .mailboxes.list(user)
    .filter(({ state }) => state === "connected");

/**
 * An empty subject gets the placeholder, but an empty AI summary is kept: the snippet steps in
 * only for null or undefined. The full body is not put into the row.
 */
const summaryOf = (email: EmailRow): Row => ({
  id: email.id,
  title: email.subject || "无主题邮件",
  from: formatAddress({ name: email.from_name, address: email.from_address }),
  mailbox: email.account_email,
  time: readableTime(Date.parse(email.date)),
  unread: !email.is_read,
  summary: email.ai_summary ?? email.snippet,
  category: email.ai_category,
  priority: email.ai_priority,
  isForeign: true,
});

/** Never a guess among several: the card must name the mailbox that will send. */
function senderOf({ backend, user }: Caller, from: string | undefined, answers: number | undefined) {
  const usable = usableMailboxes(backend, user);
  const answered = answers === undefined ? undefined : mailEngine(backend).messages.get(user, answers);
  // A given address decides alone, whatever mail is answered. Otherwise the answered mail's
  // mailbox must match, and with neither, id is compared with itself and every usable mailbox
  // passes. So one connected mailbox is chosen unasked, while two leave "another" set and end in
  // the refusal below.
  const [mailbox, another] = usable.filter(({ id, address }) =>
    from ? address.toLowerCase() === from.trim().toLowerCase() : id === (answered?.mailbox ?? id),
  );
  if (mailbox && !another) return mailbox;
  throw new Refusal(400, `请指明发件邮箱，可用的有：${usable.map(({ address }) => address).join("、")}`);
}

export const MAIL_AGENT_ROWS = [
  AGENT_CONNECTORS.row({
    id: "connector.mail",
    label: "邮箱连接器",
    scopes: ["mail.send"],
    capability: "connector.mail.execute",
    readiness(backend, user) {
      const { length } = usableMailboxes(backend, user);
      return length
        ? { state: "ready", message: `已连接 ${length} 个邮箱` }
        : { state: "not_configured", message: "尚未添加可用的邮箱" };
    },
  }),
  toolRow({
    name: "list_mail_summaries",
    label: "查看邮件摘要",
    description: "列出收件箱里邮件的发件人、主题和摘要，最新的在前。读不到完整正文。",
    input: z.object({
      search: z.string().max(200).optional().describe("主题、发件人或摘要中的词"),
      unread: z.boolean().optional().describe("只要未读的"),
      category: z.enum(MAIL_CATEGORY_KEYS).optional(),
      since: dayInput.optional().describe("从这一天起，yyyy-MM-dd"),
      limit: z.int().min(1).max(50).default(20),
    }),
    risk: "read",
    capability: "mail",
    prepare: ({ backend, user }, { search, unread, category, since, limit }) => ({
      target: search || "收件箱",
      run() {
        // Mailboxes in any state count here, unlike in senderOf: reading stored mail needs no
        // connection.
        if (mailEngine(backend).mailboxes.list(user).length === 0) return { summary: "还没有添加邮箱" };
        const query = {
          search,
          category,
          date_from: since,
          is_read: unread ? 0 : undefined,
          limit: limit + 1,
        };
        // The query asks for one mail more than the limit. With a limit of 20, a 21st result shows
        // that there are more, and the slice below drops it again. An unread of false sets no
        // filter; it does not ask for read mail.
        const found = createEmails(backend).list(user, query);
        return {
          summary:
            found.length > limit ? `列出最新的 ${limit} 封邮件，还有更多` : `找到 ${found.length} 封邮件`,
          rows: found.slice(0, limit).map(summaryOf),
        };
      },
    }),
  }),
  toolRow({
    name: "send_mail",
    label: "发送邮件",
    description: "用用户的邮箱发送一封纯文本邮件。发出后无法撤回。",
    input: z.object({
      to: z.string().describe("收件人地址，多个用逗号分隔"),
      cc: z.string().optional(),
      subject: z.string().regex(/\S/, "请填写邮件主题"),
      body: z.string().regex(/\S/, "请填写邮件正文"),
      from: z.string().optional().describe("发件邮箱的地址；只有一个邮箱时可省略"),
      reply_to_id: z.int().optional().describe("所回复邮件的 id"),
    }),
    risk: "external",
    capability: "connector.mail.execute",
    connector: { id: "connector.mail", scope: "mail.send" },
    prepare(caller, { from, reply_to_id, ...written }) {
      const mailbox = senderOf(caller, from, reply_to_id);
      const email = checkInput(outgoingEmail, {
        ...written,
        account_id: mailbox.id,
        source_email_id: reply_to_id,
      });
      // An empty list becomes undefined, so "to" falls back to an empty string and "cc" stays
      // undefined.
      const [to = "", cc] = [email.to, email.cc].map(
        (list) => list?.map(formatAddress).join(", ") || undefined,
      );
      return {
        target: to,
        fields: fieldsOf({
          发件邮箱: mailbox.address,
          收件人: to,
          抄送: cc,
          主题: email.subject,
          正文: email.body,
        }),
        // So that a confirmed mail does not leave from another mailbox than the card named.
        revision: mailbox.id,
        // Recipients that the server rejects do not make the call fail; the summary names them, so
        // the agent can tell the user.
        async runOutside() {
          const { rejected } = await createEmails(caller.backend).send(caller.user, email);
          const refused = rejected.length ? `，但 ${rejected.join("、")} 被服务器拒绝，没有收到` : "";
          return { summary: `已发送邮件「${email.subject}」${refused}` };
        },
      };
    },
  }),
];
