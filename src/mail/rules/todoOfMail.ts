import type { EmailRow } from "common/mail";
import type { Todo } from "common/tasks";
import { detailPath } from "./address";
import { isImportant, senderLabel } from "./mail-texts";

/** A stranger's words, in a text that is read as Markdown: they show no picture and lead nowhere. */
const asWords = (text: string) => text.replace(/\](?=\()|\[(?=\[)/g, "$& ");

/** The way back, by which the mail's task is also found again. */
export const mailLink = ({ id }: Pick<EmailRow, "id">) => `[打开邮件](/#${detailPath(id)})`;

export const todoOfMail = (mail: EmailRow): Partial<Todo> => ({
  title: mail.subject ? `回复：${mail.subject}` : `处理来自 ${senderLabel(mail)} 的邮件`,
  description: [
    `发件人：${asWords(senderLabel(mail))} <${asWords(mail.from_address)}>`,
    `邮箱：${mail.account_email}`,
    `邮件入口：${mailLink(mail)}`,
    ...(mail.ai_summary ? [`AI 摘要：${asWords(mail.ai_summary)}`] : []),
  ].join("\n"),
  priority: isImportant(mail) ? "high" : "medium",
  tags: "邮件",
});
