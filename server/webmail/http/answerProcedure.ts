import { type AnyTRPCProcedure, callTRPCProcedure, TRPCError } from "@trpc/server";
import { JSON_ENVELOPE, SCOPES_MISSING } from "common/webmail";
import type { Context } from "hono";
import { ZodError, z } from "zod";
import type { Backend } from "../../core/backend";
import { failureText } from "../../core/disk-full";
import { explain, notFound, Refusal, readBody } from "../../core/http";
import { isSignInRefused } from "../../mail";
import { webmailRouter } from "../webmailRouter";
import { callerOf } from "./callerOf";

const PROCEDURES = new Map(Object.entries(webmailRouter._def.procedures)) as unknown as Map<
  string,
  AnyTRPCProcedure
>;

/** These carry files, or the pictures of a mail. */
const LARGE = ["mail.send", "drafts.create", "mail.processEmailContent", "ai.compose"];
const LARGE_BYTES = 64 * 2 ** 20;

/** The numbers that the client's library knows, by status. */
const CODES: Record<number, number> = { 400: -32600, 401: -32001, 403: -32003, 404: -32004, 413: -32013 };

const envelope = z.object({ json: z.unknown().optional() });

function toRefusal(thrown: unknown, isQuery: boolean): Refusal {
  const error = thrown instanceof TRPCError ? thrown.cause : thrown;
  // The client offers to reconnect on a query's failure alone; a mutation's text is shown as it stands.
  if (isQuery && isSignInRefused(error)) return new Refusal(400, SCOPES_MISSING);
  if (error instanceof Refusal) return error;
  if (error instanceof ZodError) return new Refusal(400, explain(error.issues[0]));
  return new Refusal(500, failureText(error, "邮箱服务暂时异常，请稍后重试"));
}

/** One call in a POST, queries too; whatever goes wrong is told in the envelope. */
export async function answerProcedure(backend: Backend, context: Context, path: string) {
  const type = PROCEDURES.get(path)?._def.type;
  // Actions wait for some seconds to be taken back. A page that closes meanwhile sends them, and saves its draft.
  const isParting = type === "mutation" && /^(mail|drafts)\./.test(path);
  try {
    const ctx = callerOf(backend, context, isParting);
    if (!type) throw notFound();
    const { json } = await readBody(context, envelope, LARGE.includes(path) ? LARGE_BYTES : undefined);
    const getRawInput = async () => json ?? {};
    const call = { router: webmailRouter, path, type, ctx, getRawInput, signal: ctx.signal, batchIndex: 0 };
    return context.json({ result: { data: JSON_ENVELOPE.serialize(await callTRPCProcedure(call)) } });
  } catch (thrown) {
    const { status, message, extra } = toRefusal(thrown, type === "query");
    if (status === 500 && !context.req.raw.signal.aborted) console.error(thrown);
    const failure = { message, code: CODES[status] ?? -32603, data: { ...extra, httpStatus: status, path } };
    return context.json({ error: JSON_ENVELOPE.serialize(failure) }, status);
  }
}
