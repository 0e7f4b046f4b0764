import { Refusal } from "../core/http";
import { wordsOfService } from "../core/wordsOfService";
import type { AssistantMessage } from "./model";

/** Always a 502 in our own words: a provider's 401 must not sign our user out, and its text may quote the key. */
export class ModelFailure extends Refusal {
  constructor(
    message: string,
    /** What the provider said, for the administrator who tests the connection. */
    readonly providerWords = "",
  ) {
    super(502, message);
  }
}

/** What was asked is more than the model can read at once. */
export class TooMuchToRead extends ModelFailure {}

/**
 * The answer ended for lack of tokens, of which the prompt had left fewer than an answer may have: a shorter prompt gives
 * it more.
 */
export class ShortOfRoom extends ModelFailure {
  constructor(
    /** Where half a text will do. */
    readonly half?: AssistantMessage,
  ) {
    super(TOO_LONG);
  }
}

/** The provider's rules forbid what was asked or answered. Asking again does not help. */
export class ContentRefused extends ModelFailure {
  constructor(words?: string) {
    super("模型服务因内容审核中止了回答", words);
  }
}

export const TOO_SLOW = "模型服务响应太慢，请稍后重试";
export const TOO_LONG = "模型的回答超出了长度上限，请缩短内容，或请管理员调高最大输出 Token";
export const CUT_OFF = "模型的回答中途断开，请重试";
export const UNREACHABLE = "无法连接到模型服务，请检查 API 地址与网络";

const BY_STATUS: Record<number, string> = {
  400: "模型服务拒绝了请求，请检查模型 ID 与输出设置",
  401: "模型服务不接受这个 API Key，请管理员重新填写",
  402: "模型服务的额度已用完，请管理员检查账户",
  403: "这个 API Key 没有使用该模型的权限",
  404: "模型服务找不到这个模型，请检查模型 ID 与 API 地址",
  429: "模型服务的额度已用完或请求过于频繁，请稍后重试",
};

export const statusOf = (error: unknown) =>
  error instanceof Refusal ? 0 : ((error as { status?: number }).status ?? 0);

/** Providers have no common code for it, only words. */
const TOO_MUCH =
  /context.?(length|window|size)|token limit|input length|prompt.{0,10}(too long|exceeds max length)|exceed max message tokens|prompt_tokens.{1,99}max_seq_len|超长/i;

export const isTooMuch = (error: unknown) =>
  statusOf(error) === 413 || (statusOf(error) !== 429 && TOO_MUCH.test((error as Error).message));

/** Either more than the model ever writes, or more than its context has left behind the question. */
export const isTooLongAnAnswer = (error: unknown) =>
  isTooMuch(error) ||
  (statusOf(error) === 400 && /max_\w{0,99}tokens|completion tokens/i.test((error as Error).message));

const REFUSED_CONTENT =
  /content.?(filter|management|exists risk)|inappropriate|sensitive.?(content|info|word)|high risk|usage polic|敏感/i;

const causesOf = (error: unknown): Error[] =>
  error instanceof Error ? [error, ...causesOf(error.cause)] : [];

function textOf(status: number) {
  if (status < 400) return "模型服务要求跳转到别的地址，请填写最终的 API 地址";
  return BY_STATUS[status] ?? `模型服务暂时不可用（状态 ${status}），请稍后重试`;
}

/** `hasBegun` tells a stream that broke from a server that was never reached. */
export function failureOf(error: unknown, key: string, hasBegun = false): ModelFailure {
  const causes = causesOf(error);
  const refusal = causes.find((cause) => cause instanceof Refusal);
  if (refusal instanceof ModelFailure) return refusal;
  if (refusal) return new ModelFailure(`模型服务的地址不可用：${refusal.message}`);
  const said = causes[0]?.message ?? "";
  const words = wordsOfService(said, [key]);
  const status = statusOf(error);
  if (isTooMuch(error)) return new TooMuchToRead("内容超出了模型一次能读的长度，请缩短或分开后重试", words);
  if (status === 400 && REFUSED_CONTENT.test(said)) return new ContentRefused(words);
  if (status) return new ModelFailure(textOf(status), words);
  // Some providers answer 200 and put their refusal into the stream.
  if ((error as { error?: unknown }).error)
    return new ModelFailure("模型服务报告了错误，请重试，或请管理员测试连接", words);
  if (causes.some(({ message }) => /timed out|(headers|body) timeout/i.test(message)))
    return new ModelFailure(TOO_SLOW);
  return new ModelFailure(hasBegun ? CUT_OFF : UNREACHABLE);
}
