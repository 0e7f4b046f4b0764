import { createHash } from "node:crypto";
import type { AssistantMessage, ModelMessage } from "./model";

interface Request {
  messages: ModelMessage[];
  max_tokens?: number;
}

const inAnswers = (messages: ModelMessage[], change: (answer: AssistantMessage) => AssistantMessage) => ({
  messages: messages.map((message) => (message.role === "assistant" ? change(message) : message)),
});

/** The same for a call and its result, and in every request. */
const shortId = (id: string) => createHash("sha256").update(id).digest("hex").slice(0, 9);

const withShortIds = (message: ModelMessage): ModelMessage => {
  if (message.role === "tool") return { ...message, tool_call_id: shortId(message.tool_call_id) };
  if (message.role !== "assistant" || !message.tool_calls) return message;
  return { ...message, tool_calls: message.tool_calls.map((call) => ({ ...call, id: shortId(call.id) })) };
};

/**
 * Up to the last question without calls, and what one side has said in a row as one message. What stands behind that
 * question is for the answer to it, and stays.
 */
function inTurns(messages: ModelMessage[]) {
  const end = messages.findLastIndex(({ role }) => role === "user") + 1;
  const told: { role: "system" | "user" | "assistant"; content: string }[] = [];
  for (const message of messages.slice(0, end)) {
    if (!message.content.trim()) continue;
    // Without results a model does again what it has done; had it told them itself, it would go on to make some up.
    const isResult = message.role === "tool";
    const role = isResult ? "user" : message.role;
    const content = isResult ? `工具结果：${message.content}` : message.content;
    const before = told.at(-1);
    if (before?.role === role) before.content += `\n\n${content}`;
    else told.push({ role, content });
  }
  return [...told, ...messages.slice(end)];
}

/**
 * What a provider wants otherwise, by what its refusal names. What one of them demands another refuses, so nothing of this
 * is sent unasked. Each row is good for one try: of two for the same name, the second is for when the first has not helped.
 */
export const changesByRefusal: [names: RegExp, change: (request: Request) => object][] = [
  [
    /reasoning_content/,
    ({ messages }) =>
      inAnswers(messages, (answer) => ({
        ...answer,
        // An empty one counts as missing.
        reasoning_content: answer.reasoning_content || " ",
      })),
  ],
  [
    /reasoning_content/,
    ({ messages }) => inAnswers(messages, ({ reasoning_content: _, ...answer }) => answer),
  ],
  [
    /extra_content/,
    ({ messages }) =>
      inAnswers(messages, (answer) => ({
        ...answer,
        tool_calls: answer.tool_calls?.map(({ extra_content: _, ...call }) => call),
      })),
  ],
  [/reasoning_effort to .?none/, () => ({ reasoning_effort: "none" })],
  [
    /max_completion_tokens\W+instead/,
    ({ max_tokens }) => ({ max_tokens: undefined, max_completion_tokens: max_tokens }),
  ],
  [/temperature/i, () => ({ temperature: undefined })],
  // Mistral's models take nine letters and digits, and servers make longer ids for them, too.
  [/tool call id.{0,99}length/i, ({ messages }) => ({ messages: messages.map(withShortIds) })],
  // Gemma's models take no calls, and Llama's one at a time: an earlier model has made them.
  [/must alternate|single tool.calls/i, ({ messages }) => ({ messages: inTurns(messages) })],
];
