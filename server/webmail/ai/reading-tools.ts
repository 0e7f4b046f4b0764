import { z } from "zod";
import { quoteForeign } from "../../models";
import { toId } from "../caller";
import { findThreads } from "../lists";
import { quoteMessages, writtenMessages } from "./asking";
import { type Chat, chatTool, texts, threadId } from "./chatTool";
import { composeBody } from "./composing";
import { SEARCH_LANGUAGE } from "./searchQueryFor";
import { summarizeThread } from "./summarizeThread";

export const NO_WEB_SEARCH = "这台服务器没有接入联网搜索";

export function findForChat(chat: Chat, q: string, folder = "all") {
  const { threads, nextPageToken } = findThreads(chat, chat.current, { q, folder, limit: 10 });
  return { hasMore: nextPageToken !== "", threads };
}

/** None of these changes mail, and none reaches anybody but the model. */
export const READING_TOOLS = new Map(
  Object.entries({
    getThreadSummary: chatTool("一个会话的摘要", z.object({ id: threadId }), async (chat, input) =>
      quoteForeign("摘要", (await summarizeThread(chat, toId(input.id))) ?? "没有摘要，请用 getThread"),
    ),
    inboxRag: chatTool(
      `搜索当前邮箱，给出最新的 10 个会话。query 的写法：${SEARCH_LANGUAGE}`,
      z.object({
        query: z.string(),
        folder: z.enum(["all", "inbox", "sent", "archive", "spam", "bin"]).optional(),
      }),
      (chat, { query, folder }) => {
        const { threads, hasMore } = findForChat(chat, query, folder);
        const rows = threads.map(({ id, summary: { latest, hasUnread } }) => {
          const { sender, subject, title, receivedOn } = latest;
          return { id, sender, subject, beginning: title, receivedOn, hasUnread };
        });
        return quoteForeign("搜索结果", JSON.stringify({ threads: rows, hasMore }));
      },
    ),
    getThread: chatTool("一个会话的全文", z.object({ id: threadId }), (chat, input) =>
      quoteMessages(chat, writtenMessages(chat.mail.threads.get(chat.owner, toId(input.id)))),
    ),
    webSearch: chatTool("联网搜索（目前不可用）", z.object({ query: z.string() }), () => NO_WEB_SEARCH),
    getUserLabels: chatTool("当前邮箱的标签", z.object({}), ({ mail, owner, current }) =>
      JSON.stringify(mail.labels.list(owner, current.id)),
    ),
    composeEmail: chatTool(
      "按要求写一段邮件正文",
      z.object({ prompt: z.string(), emailSubject: z.string().optional(), to: texts }),
      composeBody,
    ),
  }),
);
