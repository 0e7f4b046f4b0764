import { randomUUID } from "node:crypto";
import type { ChatCompletionChunk } from "openai/resources";
import type { AssistantMessage, ToolCall } from "./model";

type CallPiece = Partial<ChatCompletionChunk.Choice.Delta.ToolCall>;

const [THINK, END_OF_THINK] = ["<think>", "</think>"];

/** Some models think aloud before they answer. Nothing shows while the text may still be such a beginning. */
function withoutThinking(text: string) {
  const start = text.trimStart();
  if (THINK.startsWith(start)) return "";
  if (!start.startsWith(THINK)) return text;
  const end = start.indexOf(END_OF_THINK);
  return end < 0 ? "" : start.slice(end + END_OF_THINK.length).trimStart();
}

/** A call without arguments may come with an empty text, but what is sent back in the next step must be JSON. */
const withArguments = (call: ToolCall): ToolCall =>
  call.function.arguments.trim() ? call : { ...call, function: { ...call.function, arguments: "{}" } };

/** Puts one message together from the pieces of a stream. */
export function createAnswer() {
  let text = "";
  let reasoning = "";
  let finishReason: string | undefined;
  const calls: ToolCall[] = [];
  const callsByIndex = new Map<number, ToolCall>();

  /** Some servers number no call, and others give every call the same number. */
  function callOf({ index, id }: CallPiece): ToolCall {
    const known =
      index === undefined ? (calls.find((call) => call.id === id) ?? calls.at(-1)) : callsByIndex.get(index);
    if (known && (!id || id === known.id)) return known;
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
      text += delta?.content ?? "";
      reasoning += (delta as { reasoning_content?: string } | undefined)?.reasoning_content ?? "";
      for (const piece of delta?.tool_calls ?? []) {
        const call = callOf(piece).function;
        call.name ||= piece.function?.name ?? "";
        call.arguments += piece.function?.arguments ?? "";
      }
    },
    text: () => withoutThinking(text),
    finishReason: () => finishReason,
    message: (): AssistantMessage => ({
      role: "assistant",
      content: withoutThinking(text),
      ...(calls.length > 0 && { tool_calls: calls.map(withArguments) }),
      ...(reasoning && { reasoning_content: reasoning }),
    }),
  };
}
