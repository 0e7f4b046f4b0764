import { escapeHtml } from "common/text";
import { type Context, Hono } from "hono";
import type { Backend } from "../../core/backend";
import { notFound, Refusal } from "../../core/http";
import { MailFailure, mailEngine, mailOAuth, OAUTH_PROVIDER_NAMES } from "../../mail";
import { CLIENT } from "../paths";
import { mailSessions } from "./mailSessions";

const CONNECTIONS = `${CLIENT}/settings/connections`;
const WAY_BACK = `<a href="${CONNECTIONS}">返回邮箱账户</a>`;

const page = (title: string, text: string, links: string) => `<!doctype html>
<html lang="zh-CN"><meta charset="utf-8"><meta name="viewport" content="width=device-width,initial-scale=1">
<meta name="color-scheme" content="light dark"><title>${title}</title>
<body style="font:15px/1.7 system-ui,sans-serif;max-width:28rem;margin:20vh auto 0;padding:0 24px">
<h1 style="font-size:18px">${title}</h1><p style="white-space:pre-line">${escapeHtml(text)}</p><p style="display:flex;gap:24px">${links}</p>`;

function providerOf(context: Context) {
  const provider = OAUTH_PROVIDER_NAMES.find((name) => name === context.req.param("provider"));
  if (!provider) throw notFound("不支持这个邮箱服务商的授权登录");
  return provider;
}

/** The browser comes here as a page, so a failure is a page too. */
export function oauthRoutes(backend: Backend) {
  const sessions = mailSessions(backend);
  const oauth = mailOAuth(backend);
  return new Hono()
    .get("/:provider/start", (context) => {
      const { id } = sessions.expect(context);
      const consent = oauth.begin(providerOf(context), id, context.req.query("email") ?? "");
      if (context.req.header("Sec-Fetch-Dest") === "document") return context.redirect(consent);
      const link = `<a href="${escapeHtml(consent)}" target="_blank" rel="noopener">在新窗口中授权</a>`;
      const text = "邮箱服务商的登录页不能嵌在这里。请在新窗口中完成授权，然后回到邮箱账户。";
      return context.html(page("授权登录", text, link + WAY_BACK));
    })
    .get("/:provider/callback", async (context) => {
      const { id, owner } = sessions.expect(context);
      const { mailboxes } = mailEngine(backend);
      const known = mailboxes.list(owner);
      const granted = await oauth.finish(providerOf(context), id, context.req.query(), known);
      await mailboxes.connect(owner, granted);
      return context.redirect(CONNECTIONS);
    })
    .onError((error, context) => {
      if (!(error instanceof Refusal)) throw error;
      const words = error instanceof MailFailure && error.serverWords ? `\n${error.serverWords}` : "";
      return context.html(page("无法连接邮箱", error.message + words, WAY_BACK), error.status);
    });
}
