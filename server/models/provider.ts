import { setTimeout as wait } from "node:timers/promises";
import type { AIProviderProfile } from "common/ai-profiles";
import { isRecord, parseJson } from "common/json";
import { fetchPublic, fetchTrusted } from "../core/outbound";
import { changesByRefusal } from "./changesByRefusal";
import { createAnswer } from "./createAnswer";
import {
  ContentRefused,
  CUT_OFF,
  failureOf,
  isTooLongAnAnswer,
  isTooMuch,
  ModelFailure,
  ShortOfRoom,
  statusOf,
  TOO_LONG,
  TOO_SLOW,
  UNREACHABLE,
} from "./failures";
import type { AssistantMessage, ModelMessage, Purpose, Step, ToolCall } from "./model";
import { thinkingFields } from "./thinkingFields";

export interface Connection
  extends Pick<AIProviderProfile, "provider_id" | "api_base" | "model">,
    Partial<Pick<AIProviderProfile, "temperature" | "max_tokens">> {
  key: string;
  /** Set by whoever runs the server: it may speak http and lie in a private network. */
  isTrusted?: boolean;
}

/** For the whole call, since keep-alive lines defeat any limit on silence. Just under the client's own patience. */
const DEADLINES_MS: Record<Purpose, number> = {
  agent: 300_000,
  rewrite: 85_000,
  "connection-test": 60_000,
  knowledge: 300_000,
  mail: 19_000,
  "mail-text": 68_000,
  "mail-background": 60_000,
};
const LISTING_MS = 20_000;

/** Room for an everyday answer. Rather than go without it, the question has to become shorter. */
const LEAST_TOKENS = 2000;

/** How long a busy provider is left alone before each new try, unless it names a time itself. */
const PAUSES_MS = [500];
/** One refusal must not cost the work on a whole book, which nobody sits and waits for. */
const KNOWLEDGE_PAUSES_MS = [500, 5000, 20_000, 45_000];

/** A user who waits for an answer would rather hear of a longer time. */
const MOST_WAITED_FOR_MS = 10_000;

const wantedPause = (error: unknown) =>
  Number((error as { headers?: Headers }).headers?.get("Retry-After")) * 1000 || 0;

/** The library takes every time-out for a slow answer, also that of an address where nobody picks up. */
function tellUnreachable(error: Error): never {
  const isUnanswered = /^(UND_ERR_CONNECT_TIMEOUT|ETIMEDOUT)$/.test(
    `${(error.cause as { code?: string })?.code}`,
  );
  throw isUnanswered ? new ModelFailure(UNREACHABLE) : error;
}

async function clientOf({ api_base, key, isTrusted }: Connection) {
  const { default: Library } = await import("openai");
  const send = isTrusted ? fetchTrusted : fetchPublic;
  /** The library reads a refusal only under `error`; some servers send it as it is. */
  class Client extends Library {
    protected override makeStatusError(status: number, body: object, text: string, headers: Headers) {
      const refusal = body && !(isRecord(body) && "error" in body) ? { error: body } : body;
      return super.makeStatusError(status, refusal, text, headers);
    }
  }
  // All that is left out here the library would take from the environment.
  return new Client({
    baseURL: api_base,
    apiKey: key || "none",
    organization: null,
    project: null,
    maxRetries: 0,
    logLevel: "off",
    fetch: (address, init) => send(new URL(String(address)), init ?? {}).catch(tellUnreachable),
  });
}

/** Models make broken calls, and are told so by the result. Some providers refuse every later question because of one. */
const validCall = ({ function: { name, arguments: text }, ...call }: ToolCall): ToolCall => ({
  ...call,
  function: {
    name: name.replace(/[^\w-]/g, "_").slice(0, 64) || "unknown",
    arguments: isRecord(parseJson(text)) ? text : "{}",
  },
});

const validMessage = (message: ModelMessage): ModelMessage =>
  message.role === "assistant" && message.tool_calls
    ? { ...message, tool_calls: message.tool_calls.map(validCall) }
    : message;

/**
 * Asks again where that can help: after a pause when the provider is busy; after a refusal with what that names changed, or
 * else without the optional fields.
 */
async function* piecesOf(
  connection: Connection,
  { purpose, messages, tools = [], thinking }: Step,
  signal: AbortSignal,
) {
  const { provider_id, model, temperature, max_tokens } = connection;
  const client = await clientOf(connection);
  const plain = {
    model,
    messages: messages.map(validMessage),
    stream: true as const,
    [provider_id === "openai" ? "max_completion_tokens" : "max_tokens"]: max_tokens,
    ...(tools.length > 0 && {
      tools: tools.map((tool) => ({
        type: "function" as const,
        function: { ...tool, parameters: { ...tool.parameters } },
      })),
    }),
  };
  let optional: object | undefined = {
    temperature,
    ...(thinking && thinkingFields(provider_id, thinking)),
  };
  let changes = {};
  let rows = changesByRefusal;
  const pauses = [...(purpose === "knowledge" ? KNOWLEDGE_PAUSES_MS : PAUSES_MS)];
  const longest = Math.max(MOST_WAITED_FOR_MS, ...pauses);
  while (true) {
    const request = { ...plain, ...optional, ...changes };
    let hasBegun = false;
    try {
      for await (const piece of await client.chat.completions.create(request, { signal })) {
        expectPiece(piece);
        hasBegun = true;
        yield piece;
      }
      return;
    } catch (error) {
      if (hasBegun) throw error;
      const status = statusOf(error);
      const row = rows.find(([names]) => names.test((error as Error).message));
      // Some local servers call it an error of their own when the model's template refuses, or tell it in the stream.
      const isRefusal =
        [400, 422].includes(status) || (provider_id === "local" && [0, 500].includes(status) && row);
      if (isRefusal && !isTooMuch(error)) {
        if (row) changes = { ...changes, ...row[1](request) };
        else if (optional) optional = undefined;
        else throw error;
        rows = rows.filter((each) => each !== row);
        continue;
      }
      const pause = pauses.shift();
      if (pause === undefined && provider_id === "local" && optional && status >= 500) {
        // It may be a relay, and this what it makes of a refusal.
        optional = undefined;
        continue;
      }
      const wanted = wantedPause(error);
      if (pause === undefined || (status !== 429 && status < 500) || wanted > longest) throw error;
      await wait(Math.max(pause, wanted), undefined, { signal });
    }
  }
}

/** The library knows a refusal inside a stream only under `error`. */
function expectPiece(piece: { object: string; message?: string }) {
  if (piece.object === "error") throw Object.assign(new Error(piece.message), { error: piece });
}

/** How providers tell that an answer has broken off. Any other word is a good end, for local servers have their own. */
const BROKEN_OFF = ["insufficient_system_resource", "network_error", "aborted", "abort", "error"];

/** The library ends quietly after an abort, a stream that was closed early, or a web page in place of a stream. */
function expectFinished(reason: string | undefined, hasBegun: boolean) {
  if (!reason) throw new ModelFailure(hasBegun ? CUT_OFF : "这个地址返回的不是模型的回答，请检查 API 地址");
  if (BROKEN_OFF.includes(reason)) throw new ModelFailure(CUT_OFF);
  if (["content_filter", "sensitive"].includes(reason)) throw new ContentRefused();
}

export async function takeStep(
  connection: Connection,
  step: Step,
  deadlineMs = DEADLINES_MS[step.purpose],
  hasAllTokens = true,
): Promise<AssistantMessage> {
  const deadline = AbortSignal.timeout(deadlineMs);
  const answer = createAnswer();
  let hasBegun = false;
  let shown = "";
  try {
    for await (const piece of piecesOf(connection, step, AbortSignal.any([step.signal, deadline]))) {
      hasBegun = true;
      answer.add(piece);
      if (answer.text() === shown) continue;
      shown = answer.text();
      step.onText?.(shown);
    }
    expectFinished(answer.finishReason(), hasBegun);
    const message = answer.message();
    if (answer.finishReason() === "length") {
      const isUsable = step.onCut && !message.tool_calls;
      // A test is not asked again with a shorter prompt: its model has answered.
      const isTest = step.purpose === "connection-test";
      // A local model has no other limit than its context: thoughts without an answer have met the end of that.
      const isFull = connection.provider_id === "local" && isUsable && !shown;
      if ((!hasAllTokens || isFull) && !isTest) throw new ShortOfRoom(isUsable ? message : undefined);
      if (!isUsable) throw new ModelFailure(TOO_LONG);
      step.onCut?.();
    }
    return message;
  } catch (error) {
    step.signal.throwIfAborted();
    if (deadline.aborted) throw new ModelFailure(TOO_SLOW);
    const { max_tokens = 0 } = connection;
    if (!step.needsAllTokens && max_tokens > LEAST_TOKENS && !shown && isTooLongAnAnswer(error)) {
      const fewer = Math.max(LEAST_TOKENS, Math.floor(max_tokens / 4));
      // Some models never write as much, whatever they are asked.
      return takeStep(
        { ...connection, max_tokens: fewer },
        step,
        deadlineMs,
        hasAllTokens && !isTooMuch(error),
      );
    }
    throw failureOf(error, connection.key, hasBegun);
  }
}

export async function listModels(connection: Connection): Promise<string[]> {
  const signal = AbortSignal.timeout(LISTING_MS);
  const noList = new ModelFailure("此平台没有提供模型列表");
  try {
    const list = await (await clientOf(connection)).get<{ data?: { id?: unknown }[] }>("/models", { signal });
    if (!Array.isArray(list?.data)) throw noList;
    return list.data.flatMap((model) => (typeof model?.id === "string" ? model.id : []));
  } catch (error) {
    if (signal.aborted) throw new ModelFailure(TOO_SLOW);
    throw [404, 405].includes(statusOf(error)) ? noList : failureOf(error, connection.key);
  }
}
