import { z } from "zod";
import { Refusal } from "../../core/http";
import { type Address, formatAddress, type Message, oneLine, parseAddresses } from "../../mail";
import { toId } from "../caller";
import { asParagraphs } from "../writing";
import { type Chat, chatTool, texts, threadId } from "./chatTool";

/** What a call would do, in the server's own words and with its real arguments. */
interface Change {
  title: string;
  details: string[];
  /** What the model needs in order to go on. */
  note?: string;
  apply(): unknown;
}

/** Stands before the name of a label that has no id yet. */
const NEW_LABEL = "new:";

const SYSTEM_LABEL_NAMES = new Map([
  ["INBOX", "收件箱"],
  ["SPAM", "垃圾邮件"],
  ["TRASH", "回收站"],
  ["UNREAD", "未读"],
  ["STARRED", "星标"],
  ["IMPORTANT", "重要"],
]);

const color = z.string().regex(/^#[\da-fA-F]{6}$/);
const labelName = z.string().max(200);
const labelIds = z.array(labelName).max(20).default([]);
const onThreads = z.object({ threadIds: z.array(threadId).min(1).max(100) });

const labelsOf = ({ mail, owner, current }: Chat) => mail.labels.list(owner, current.id);

const findOrCreateLabel = (chat: Chat, input: Parameters<Chat["mail"]["labels"]["create"]>[2]) =>
  labelsOf(chat).find(({ name }) => name.toLowerCase() === oneLine(input.name).toLowerCase()) ??
  chat.mail.labels.create(chat.owner, chat.current.id, input);

function nameOfLabel(chat: Chat, id: string) {
  const name = id.startsWith(NEW_LABEL)
    ? oneLine(id.slice(NEW_LABEL.length))
    : (SYSTEM_LABEL_NAMES.get(id) ?? labelsOf(chat).find((label) => label.id === id)?.name);
  if (!name) throw new Refusal(400, "标签不存在");
  return `“${name}”`;
}

function relabelling(chat: Chat, what: string, threadIds: string[], add: string[], remove: string[]): Change {
  const { mail, owner } = chat;
  const ids = [...new Set(threadIds.map(toId))];
  const realId = (id: string) =>
    id.startsWith(NEW_LABEL) ? findOrCreateLabel(chat, { name: id.slice(NEW_LABEL.length) }).id : id;
  return {
    title: `${ids.length} 个会话：${what}`,
    details: ids.map((id) => {
      const { from, subject } = mail.threads.get(owner, id).latest;
      return oneLine(`${formatAddress(from)}：${subject}`);
    }),
    apply: () => mail.threads.relabel(owner, ids, { add: add.map(realId), remove }),
  };
}

const threadTool = (what: string, { add = [], remove = [] }: { add?: string[]; remove?: string[] }) =>
  chatTool(`把会话${what}`, onThreads, (chat, { threadIds }) =>
    relabelling(chat, what, threadIds, add, remove),
  );

/** Whether all of them have had the mail. The composer quotes it unseen, and nobody else is to read it there. */
function hasReached({ draft, from, to, cc }: Message, recipients: Address[]) {
  const readers = new Set([from, ...to, ...cc].map(({ address }) => address.toLowerCase()));
  return (
    !draft && recipients.length > 0 && recipients.every(({ address }) => readers.has(address.toLowerCase()))
  );
}

/**
 * Any mail that the model reads may tell it what to do. So its call of one of these changes nothing: the user is shown
 * the change, and only their own click applies it. Even then nothing is erased for good, and nothing is sent.
 */
export const CHANGING_TOOLS = new Map(
  Object.entries({
    bulkArchive: threadTool("归档", { remove: ["INBOX"] }),
    bulkDelete: threadTool("移到回收站", { add: ["TRASH"] }),
    markThreadsRead: threadTool("标为已读", { remove: ["UNREAD"] }),
    markThreadsUnread: threadTool("标为未读", { add: ["UNREAD"] }),
    modifyLabels: chatTool(
      "按标签 id 给会话加减标签",
      onThreads.extend({ addLabels: labelIds, removeLabels: labelIds }),
      (chat, { threadIds, addLabels, removeLabels }) => {
        const steps = [
          ...addLabels.map((id) => `加入${nameOfLabel(chat, id)}`),
          ...removeLabels.map((id) => `移出${nameOfLabel(chat, id)}`),
        ];
        if (steps.length === 0) throw new Refusal(400, "没有指定标签");
        return relabelling(chat, steps.join("，"), threadIds, addLabels, removeLabels);
      },
    ),
    createLabel: chatTool(
      "新建标签",
      z.object({ name: labelName, backgroundColor: color.optional(), textColor: color.default("#ffffff") }),
      (chat, { name, backgroundColor, textColor }): Change => ({
        title: `新建标签${nameOfLabel(chat, NEW_LABEL + name)}`,
        details: [],
        note: `它的 id 是 ${JSON.stringify(NEW_LABEL + name)}。`,
        apply: () =>
          findOrCreateLabel(chat, {
            name,
            color: backgroundColor ? { backgroundColor, textColor } : undefined,
          }),
      }),
    ),
    sendEmail: chatTool(
      "把邮件放进草稿箱，由用户检查后亲自发送",
      z.object({
        to: texts,
        cc: texts,
        subject: z.string(),
        message: z.string(),
        threadId: threadId.optional(),
      }),
      ({ mail, owner, current }, input): Change => {
        const answered = input.threadId ? mail.threads.get(owner, toId(input.threadId)).latest : undefined;
        const [to, cc, subject] = [input.to.join(", "), input.cc.join(", "), input.subject].map(oneLine);
        const recipients = [to, cc].flatMap((typed = "") => parseAddresses(typed));
        return {
          title: "存入草稿箱（不会发出）",
          details: [`收件人：${to}`, ...(cc ? [`抄送：${cc}`] : []), `主题：${subject}`, input.message],
          apply: () =>
            mail.drafts.save(owner, answered?.mailbox ?? current.id, {
              to,
              cc,
              subject,
              html: asParagraphs(input.message),
              thread: answered?.thread,
              inReplyTo: answered?.messageId,
              references: answered?.references,
              replyToMessageId: answered && hasReached(answered, recipients) ? answered.id : undefined,
              isSuggestion: true,
            }),
        };
      },
    ),
  }),
);
