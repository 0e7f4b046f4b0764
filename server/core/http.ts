import { promisify } from "node:util";
import { gzip } from "node:zlib";
import type { Context, MiddlewareHandler } from "hono";
import type { ContentfulStatusCode } from "hono/utils/http-status";
import type { z } from "zod";
import { joinPieces } from "./joinPieces";

/** What the signed-in routes find on their context. */
export interface SignedIn {
  Variables: { userId: number };
}

/**
 * An answer other than success. The text is shown to the user as it stands, so it is Chinese
 * and says what to do. A 401 signs the client out: it is only for a lost session, or a wrong password at a sign-in.
 */
export class Refusal extends Error {
  constructor(
    readonly status: ContentfulStatusCode,
    message: string,
    readonly extra: object = {},
    readonly headers: Record<string, string> = {},
  ) {
    super(message);
  }
}

export const notFound = (what = "请求的内容不存在") => new Refusal(404, what);

/** Refuses a stale change with the record as it is now, so that the user can choose. */
export function expectRevision(current: { revision: number }, expected: unknown, shown: unknown = current) {
  if (expected !== undefined && expected !== null && expected !== current.revision) {
    throw new Refusal(409, "内容已在其他设备更新", { current: shown });
  }
}

/** A client that is cut off while it still sends sees a broken network instead of the refusal. */
const READ_PAST_LIMIT = 100 * 2 ** 20;

const bodyTooLarge = () => new Refusal(413, "内容过大，请精简后重试");

/** Each piece of a body takes some 300 bytes, even if it holds only one. */
const MOST_PIECES = 1000;

/** The body of the request, as long as it keeps to the limit. */
export async function readBytes(context: Context, limit: number, tooLarge = bodyTooLarge()) {
  const pieces: Uint8Array[] = [];
  let [size, count] = [0, 0];
  for await (const piece of context.req.raw.body ?? []) {
    size += piece.length;
    if (size > limit + READ_PAST_LIMIT) break;
    if (size > limit) continue;
    pieces.push(piece);
    if (++count % MOST_PIECES === 0) pieces.push(await joinPieces(pieces.splice(-MOST_PIECES)));
  }
  if (size > limit) throw tooLarge;
  return joinPieces(pieces);
}

/** Room for a user's thirty longest templates in one request. */
const BODY_LIMIT = 10 * 2 ** 20;

/** The checker keeps a fault for each value, and three million of them fill the memory. */
const MOST_VALUES = 200_000;

/** A text counts as one, whatever stands in it. */
function countValues(json: string) {
  let count = 0;
  let isInText = false;
  for (let at = 0; at < json.length; at++) {
    const sign = json[at];
    if (sign === "\\") at++;
    else if (sign === '"') isInText = !isInText;
    else if (!isInText && (sign === "," || sign === "[" || sign === "{")) count++;
  }
  return count;
}

/** The JSON body, checked. Keys that the schema does not name are dropped. */
export async function readBody<S extends z.ZodType>(
  context: Context,
  schema: S,
  limit = BODY_LIMIT,
): Promise<z.output<S>> {
  const text = (await readBytes(context, limit)).toString();
  if (countValues(text) > MOST_VALUES) throw bodyTooLarge();
  let value: unknown = {};
  if (text) {
    try {
      value = JSON.parse(text);
    } catch {
      throw new Refusal(400, "请求内容不是有效的 JSON");
    }
  }
  return checkInput(schema, value);
}

/** For input that comes by another road than a body, such as the arguments of a tool. */
export function checkInput<S extends z.ZodType>(schema: S, value: unknown): z.output<S> {
  const result = schema.safeParse(value);
  if (!result.success) throw new Refusal(400, explain(result.error.issues[0]));
  return result.data;
}

/** A schema's own Chinese message is meant for the user; the checker's English ones are not. */
export function explain(issue: z.core.$ZodIssue | undefined): string {
  if (issue?.code === "invalid_key") return explain(issue.issues[0]);
  if (issue && /\p{Script=Han}/u.test(issue.message)) return issue.message;
  return issue?.path.length ? `请求内容有误：${issue.path.join(".")}` : "请求内容有误，请检查后重试";
}

/** A record id from the path. */
export function idParam(context: Context, name = "id"): number {
  const text = context.req.param(name) ?? "";
  if (!/^\d{1,15}$/.test(text)) throw notFound();
  return Number(text);
}

const packed = promisify(gzip);

/** Streams of events go out as they come and stay as they are. */
export const compressJson: MiddlewareHandler = async (context, next) => {
  await next();
  const { headers } = context.res;
  const wanted = /\bgzip\b/.test(context.req.header("Accept-Encoding") ?? "");
  if (!wanted || !headers.get("Content-Type")?.startsWith("application/json")) return;
  const body = Buffer.from(await context.res.arrayBuffer());
  const small = body.length < 2048;
  context.res = new Response(small ? body : await packed(body, { level: 4 }), context.res);
  if (!small) context.res.headers.set("Content-Encoding", "gzip");
  context.res.headers.append("Vary", "Accept-Encoding");
};

export const noStore: MiddlewareHandler = async (context, next) => {
  await next();
  if (!context.res.headers.has("Cache-Control")) context.res.headers.set("Cache-Control", "no-store");
};
