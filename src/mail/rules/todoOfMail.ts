import type { EmailRow } from "common/mail";
import type { Todo } from "common/tasks";
import { detailPath } from "./address";
import { isImportant, senderLabel } from "./mail-texts";

export const todoOfMail = (mail: EmailRow): Partial<Todo> => ({
  title: mail.subject ? `回复：${mail.subject}` : `处理来自 ${senderLabel(mail)} 的邮件`,
  description: [
    `发件人：${senderLabel(mail)} <${mail.from_address}>`,
    `邮箱：${mail.account_email}`,
    `邮件入口：${detailPath(mail.id)}`,
    ...(mail.ai_summary ? [`AI 摘要：${mail.ai_summary}`] : []),
  ].join("\n"),
  priority: isImportant(mail) ? "high" : "medium",
  tags: "邮件",
});
