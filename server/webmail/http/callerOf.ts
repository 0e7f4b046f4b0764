import type { Context } from "hono";
import type { Backend } from "../../core/backend";
import { Refusal } from "../../core/http";
import { isLocalOrigin } from "../../core/strangers";
import { createCaller } from "../caller";
import { mailSessions } from "./mailSessions";

export function callerOf(backend: Backend, context: Context, isParting = false) {
  const { req } = context;
  // The house lets in the pages of other local programs, which must bring a token. A cookie would go with them unasked.
  const origin = req.header("Origin") ?? "";
  const isOwnPage = req.header("Sec-Fetch-Site") === "same-origin";
  if (!isOwnPage && isLocalOrigin(origin) && new URL(origin).host !== new URL(req.url).host)
    throw new Refusal(403, "不接受来自其他网站的请求");
  const { owner } = mailSessions(backend).expect(context, isParting);
  return createCaller(backend, owner, req.raw.signal, req.header("X-Ferrow-Connection"));
}
