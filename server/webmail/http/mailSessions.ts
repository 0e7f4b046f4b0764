import { randomBytes } from "node:crypto";
import type { Context } from "hono";
import { getCookie, setCookie } from "hono/cookie";
import type { Stored } from "../../core/data";
import { Refusal } from "../../core/http";
import { perBackend } from "../../core/jobs";
import { defineKind } from "../../core/kinds";
import { bearerToken, createSessions, MAIL_COOKIE, sessionLost, sha256 } from "../../core/sessions";
import { API } from "../paths";

interface MailSession extends Stored {
  key_hash: string;
  /** The sign-in that launched it, and that it ends with. */
  sign_in: number;
}
const MAIL_SESSION = defineKind<MailSession>("webmail-session");

const LAUNCH_COOKIE = "mail_launch";
const TICKET_LIVES_MS = 60_000;

const randomText = () => randomBytes(32).toString("base64url");

/** A frame cannot send the bearer token. It gets a ticket for one use, and changes that for a cookie. */
export const mailSessions = perBackend((backend) => {
  const records = backend.data.collection(MAIL_SESSION);
  const signIns = createSessions(backend);
  const tickets = new Map<string, { owner: number; signIn: number; browser: string; until: number }>();
  const now = () => backend.clock.now().getTime();

  function find(context: Context, isHeard = signIns.isOpen) {
    const [id = "", key = ""] = (getCookie(context, MAIL_COOKIE.name) ?? "").split(".");
    const found = /^\d{1,15}$/.test(id) ? records.locate(Number(id)) : undefined;
    // Another user's tab may have replaced the cookie under a page that is still open.
    const meant = context.req.header("X-Ferrow-User") ?? context.req.query("user");
    const isOurs =
      found?.record.key_hash === sha256(key) &&
      isHeard(found.owner, found.record.sign_in) &&
      (!meant || meant === String(found.owner));
    return isOurs ? { id, owner: found.owner, signIn: found.record.sign_in } : undefined;
  }

  function end(owner: number, isOver: (session: MailSession) => boolean = () => true) {
    for (const session of records.list(owner).filter(isOver)) records.remove(owner, session.id);
  }

  function open(context: Context, owner: number, signIn: number) {
    const key = randomText();
    const { id } = backend.data.transaction(() => {
      end(owner, (session) => !signIns.isOpen(owner, session.sign_in));
      return records.insert(owner, { key_hash: sha256(key), sign_in: signIn });
    });
    // Only our own pages may frame the client, so the cookie never has to cross sites.
    setCookie(context, MAIL_COOKIE.name, `${id}.${key}`, {
      httpOnly: true,
      sameSite: "Lax",
      path: MAIL_COOKIE.path,
    });
  }

  return {
    find: (context: Context) => find(context),
    end,

    /** `isParting`: for what a page may still send as a sign-out closes it. */
    expect(context: Context, isParting = false) {
      const session = find(context, isParting ? signIns.hearsParting : signIns.isOpen);
      if (!session) throw new Refusal(401, "邮箱会话已失效，请重新打开邮箱");
      return session;
    },

    issueTicket(context: Context) {
      const found = signIns.find(bearerToken(context));
      if (!found) throw sessionLost();
      for (const [ticket, { until }] of tickets) if (until <= now()) tickets.delete(ticket);
      const ticket = randomText();
      const until = now() + TICKET_LIVES_MS;
      // The same for all tabs of a sign-in, which may launch at once.
      const browser = sha256(`mail ${bearerToken(context)}`);
      tickets.set(ticket, { owner: found.userId, signIn: found.session.id, browser, until });
      setCookie(context, LAUNCH_COOKIE, browser, { httpOnly: true, sameSite: "Lax", path: `${API}/launch` });
      return ticket;
    },

    /** A ticket that is used or old does nothing. */
    redeem(context: Context, text: string) {
      const ticket = tickets.get(text);
      tickets.delete(text);
      if (!ticket || ticket.until <= now() || !signIns.isOpen(ticket.owner, ticket.signIn)) return;
      const { owner, signIn } = ticket;
      // Only in the browser that asked for it: a stranger's link would put the visitor into the stranger's mailbox.
      if (getCookie(context, LAUNCH_COOKIE) !== ticket.browser) return;
      if (find(context)?.signIn !== signIn) open(context, owner, signIn);
    },

    /** A new password ends the sign-in of an open client. This browser's goes on under the one that took its place. */
    renew(context: Context, owner: number) {
      const found = signIns.find(bearerToken(context));
      // In another tab the mail may be that of another user.
      if (found?.userId !== owner) throw sessionLost();
      open(context, owner, found.session.id);
    },
  };
});
