import { parseJson } from "common/json";
import { SCRIPTED } from "common/stand-ins";
import { cutText } from "common/text";
import type { AssistantAnswer, AssistantMessage, ProposedChange } from "common/webmail";
import { Refusal } from "../../core/http";
import type { Thread } from "../../mail";
import { ModelFailure, type ModelMessage, type Provider, type ToolCall } from "../../models";
import { type Caller, toId } from "../caller";
import { promptOf, providerFor, quoteMessages, today, writtenMessages } from "./asking";
import { CHANGING_TOOLS } from "./changing-tools";
import type { Chat } from "./chatTool";
import { findForChat, READING_TOOLS } from "./reading-tools";
import { searchQueryByRules } from "./searchQueryFor";
import { scriptedSummary } from "./summarizeThread";

interface Question {
  messages: AssistantMessage[];
  threadId?: string | null;
  connectionId?: string | null;
}

const ANSWER_WITHIN_MS = 19_000;
const MOST_STEPS = 8;
const MOST_CHANGES = 10;
const REMEMBERED_MESSAGES = 21;

const OFFERS = [...READING_TOOLS, ...CHANGING_TOOLS].map(([name, { description, parameters }]) => ({
  name,
  description,
  parameters,
}));

function scriptedAnswer(chat: Chat, question: string, thread?: Thread) {
  const able = "还没有配置 AI 模型，我只能按规则列出当前会话的开头，或按关键词查找邮件。";
  if (thread && /总结|摘要|概括|解释|summar|explain/i.test(question))
    return scriptedSummary(writtenMessages(thread));
  const query = searchQueryByRules(question, today(chat));
  const lines = findForChat(chat, query).threads.map(
    ({ summary: { latest } }) => `- ${latest.sender.name ?? latest.sender.email}：${latest.subject}`,
  );
  return (
    SCRIPTED +
    (lines.length > 0 ? `按“${query}”找到：\n${lines.join("\n")}` : `按“${query}”没有找到邮件。${able}`)
  );
}

/** What a tool refuses is for the model to read. */
async function runTool(
  chat: Chat,
  { function: { name, arguments: text } }: ToolCall,
  changes: ProposedChange[],
) {
  const input = parseJson(text || "{}");
  try {
    const change = CHANGING_TOOLS.get(name)?.run(chat, input);
    if (!change) return (await READING_TOOLS.get(name)?.run(chat, input)) ?? "没有这个工具";
    if (changes.length === MOST_CHANGES) return "没有执行：一次提出的操作太多";
    const { title, details, note = "" } = change;
    changes.push({ title, details, call: { connectionId: String(chat.current.id), tool: name, input } });
    return `还没有执行：已在你的回答下方列给用户，用户点击“确认执行”后才生效。不要再次调用。${note}`;
  } catch (error) {
    if (error instanceof Refusal) return error.message;
    throw error;
  }
}

async function converse(chat: Chat, provider: Provider, messages: ModelMessage[]) {
  const changes: ProposedChange[] = [];
  for (let step = 0; step < MOST_STEPS; step += 1) {
    const thinking = { enabled: false, effort: "low" } as const;
    const answer = await provider.step({
      purpose: "mail",
      messages,
      tools: OFFERS,
      thinking,
      signal: chat.signal,
    });
    if (!answer.tool_calls?.length) {
      if (!answer.content.trim()) throw new ModelFailure("模型没有给出内容，请重试");
      return { content: answer.content.trim(), ...(changes.length > 0 && { changes }) };
    }
    messages.push(answer);
    for (const call of answer.tool_calls) {
      chat.signal.throwIfAborted();
      messages.push({ role: "tool", tool_call_id: call.id, content: await runTool(chat, call, changes) });
    }
  }
  throw new ModelFailure("这个问题需要的步骤太多，请拆开再问");
}

/** The assistant beside the list. It keeps nothing: each question brings the whole conversation. */
export async function answerQuestion(
  caller: Caller,
  { messages, threadId, connectionId }: Question,
): Promise<AssistantAnswer> {
  const provider = providerFor(caller);
  const timeOut = AbortSignal.timeout(ANSWER_WITHIN_MS);
  const chat: Chat = {
    ...caller,
    signal: AbortSignal.any([caller.signal, timeOut]),
    current: caller.mailbox(connectionId),
  };
  const thread = threadId ? caller.mail.threads.get(caller.owner, toId(threadId)) : undefined;
  if (!provider)
    return { content: scriptedAnswer(chat, cutText(messages.at(-1)?.content ?? "", 200), thread) };

  const open = thread
    ? `用户正打开会话 ${thread.id}。${await quoteMessages(chat, writtenMessages(thread))}`
    : "";
  return converse(chat, provider, [
    { role: "system", content: promptOf(caller, "Chat") },
    { role: "user", content: `今天是 ${today(caller)}，当前邮箱是 ${chat.current.address}。${open}` },
    ...messages
      .slice(-REMEMBERED_MESSAGES)
      .map(({ role, content }) => ({ role, content: cutText(content, 8000) })),
  ]).catch((error) => {
    throw timeOut.aborted ? new Refusal(504, "AI 回答超时，请重试") : error;
  });
}
