import { randomUUID } from "node:crypto";
import type { ChatCompletionChunk } from "openai/resources";
import type { AssistantMessage, ModelMessage, ToolCall } from "./model";

type CallPiece = Partial<ChatCompletionChunk.Choice.Delta.ToolCall> & Pick<ToolCall, "extra_content">;

const [THINK, END_OF_THINK] = ["<think>", "</think>"];

/**
 * The part of a growing text that is for the user: some models think aloud before they answer. Nothing shows while it
 * may still be such a beginning. Looks at each piece once, for an answer can have 100,000 of them.
 */
function createShownText() {
  let shown = "";
  let held = "";
  let isThinking = false;

  function add(piece: string) {
    if (shown) {
      shown += piece;
      return;
    }
    held += piece;
    if (!isThinking) {
      const start = held.trimStart();
      if (THINK.startsWith(start)) return;
      isThinking = start.startsWith(THINK);
      if (!isThinking) shown = held;
    }
    if (!isThinking) return;
    const end = held.indexOf(END_OF_THINK);
    // Half of the end may have come.
    held = held.slice(end < 0 ? 1 - END_OF_THINK.length : end);
    if (end >= 0) shown = held.slice(END_OF_THINK.length).trimStart();
  }

  return { add, text: () => shown };
}

/**
 * Parts an answer from the thoughts before it whose beginning stands in the prompt: only their end is marked, by a line of
 * its own and a blank one. An answer may also speak of the marks, or repeat them from what it was asked.
 */
export function partThoughts(
  { content, tool_calls }: AssistantMessage,
  asked: ModelMessage[],
): [thoughts: string, answer: string] {
  const end = `\n${content}\n\n`.indexOf(`\n${END_OF_THINK}\n\n`);
  const thoughts = content.slice(0, Math.max(end, 0));
  const answer = content.slice(end + END_OF_THINK.length).trimStart();
  const isInCode = thoughts.split("```").length % 2 === 0;
  const isWhole =
    end < 0 ||
    isInCode ||
    thoughts.includes(THINK) ||
    !(answer || tool_calls) ||
    asked.some((message) => message.role !== "assistant" && message.content.includes(END_OF_THINK));
  return isWhole ? ["", content] : [thoughts, answer];
}

/** Puts one message together from the pieces of a stream. */
export function createAnswer() {
  const shown = createShownText();
  let reasoning = "";
  let finishReason: string | undefined;
  const calls: ToolCall[] = [];
  const callsByIndex = new Map<number, ToolCall>();

  /** Some servers number no call, others give every call the same number, or each piece of one a new id. */
  function callOf({ index, id, function: called }: CallPiece): ToolCall {
    const known =
      index === undefined ? (calls.find((call) => call.id === id) ?? calls.at(-1)) : callsByIndex.get(index);
    if (known && (!id || id === known.id || !called?.name)) return known;
    const call: ToolCall = {
      id: id || `call_${randomUUID()}`,
      type: "function",
      function: { name: "", arguments: "" },
    };
    calls.push(call);
    if (index !== undefined) callsByIndex.set(index, call);
    return call;
  }

  return {
    add({ choices }: ChatCompletionChunk) {
      const { delta, finish_reason } = choices?.[0] ?? {};
      finishReason = finish_reason || finishReason;
      shown.add(delta?.content ?? "");
      reasoning += (delta as { reasoning_content?: string } | undefined)?.reasoning_content ?? "";
      for (const piece of (delta?.tool_calls ?? []) as CallPiece[]) {
        const call = callOf(piece);
        call.function.name ||= piece.function?.name ?? "";
        call.function.arguments += piece.function?.arguments ?? "";
        if (piece.extra_content) call.extra_content = piece.extra_content;
      }
    },
    text: shown.text,
    finishReason: () => finishReason,
    message: (): AssistantMessage => ({
      role: "assistant",
      content: shown.text(),
      ...(calls.length > 0 && { tool_calls: calls }),
      ...(reasoning && { reasoning_content: reasoning }),
    }),
  };
}
