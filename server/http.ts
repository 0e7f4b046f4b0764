import type { Context, MiddlewareHandler } from "hono";
import type { ContentfulStatusCode } from "hono/utils/http-status";
import type { z } from "zod";

/** What the signed-in routes find on their context. */
export interface SignedIn {
  Variables: { userId: number };
}

/**
 * An answer other than success. The text is shown to the user as it stands, so it is Chinese
 * and says what to do. A 401 signs the client out: it is only for a lost session.
 */
export class Refusal extends Error {
  constructor(
    readonly status: ContentfulStatusCode,
    message: string,
    readonly extra: Record<string, unknown> = {},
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

/** The JSON body, checked. Keys that the schema does not name are dropped. */
export async function readBody<S extends z.ZodType>(context: Context, schema: S): Promise<z.output<S>> {
  const text = await context.req.text();
  let value: unknown = {};
  if (text) {
    try {
      value = JSON.parse(text);
    } catch {
      throw new Refusal(400, "请求内容不是有效的 JSON");
    }
  }
  const result = schema.safeParse(value);
  if (!result.success) {
    const field = result.error.issues[0]?.path.join(".");
    throw new Refusal(400, field ? `请求内容有误：${field}` : "请求内容有误，请检查后重试");
  }
  return result.data;
}

/** A record id from the path. */
export function idParam(context: Context, name = "id"): number {
  const text = context.req.param(name) ?? "";
  if (!/^\d{1,15}$/.test(text)) throw notFound();
  return Number(text);
}

export const noStore: MiddlewareHandler = async (context, next) => {
  await next();
  if (!context.res.headers.has("Cache-Control")) context.res.headers.set("Cache-Control", "no-store");
};
