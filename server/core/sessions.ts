import { createHash, randomBytes } from "node:crypto";
import { parseUrl } from "common/parseUrl";
import { COVER_PATH } from "common/reading";
import type { Context, MiddlewareHandler } from "hono";
import { getCookie } from "hono/cookie";
import type { CookieOptions } from "hono/utils/cookie";
import type { Backend } from "./backend";
import type { Stored } from "./data";
import { Refusal, type SignedIn } from "./http";
import { defineKind } from "./kinds";

interface Session extends Stored {
  token_hash: string;
  image_key_hash: string;
  remembered: boolean;
  expires_at: string;
}
const SESSION = defineKind<Session>("session");

const DAY = 86_400_000;
const REMEMBERED_DAYS = 30;
const OTHERWISE_DAYS = 7;
/** Requests already on their way with a replaced token must not sign the user out. */
const REPLACED_TOKEN_LIVES_MS = 20_000;
/** For what a page sends as a sign-out closes it, which comes in after that. */
const PARTING_MS = 10_000;

export const IMAGE_COOKIE = "image_key";
/** The cookie is set for each of these, and goes nowhere else. */
export const IMAGE_PATHS = ["/api/notes/images", COVER_PATH];
/** The mail client's session. */
export const MAIL_COOKIE = { name: "mail_session", path: "/ferrow" };

export const sha256 = (text: string) => createHash("sha256").update(text).digest("base64url");
/** Opens images alone: the token cannot be found from it. */
export const imageKeyOf = (token: string) => `${token.split(".")[0]}.${sha256(`images ${token}`)}`;

/** Sign-ins. A token is the id of its session, a dot and a random text of which only the hash is kept. */
export function createSessions({ data, clock }: Backend) {
  const records = data.collection(SESSION);

  function find(token: string, kept: "token_hash" | "image_key_hash") {
    const [id = "", secret] = token.split(".");
    const found = secret && /^\d{1,15}$/.test(id) ? records.locate(Number(id)) : undefined;
    if (!found || Date.parse(found.record.expires_at) <= clock.now().getTime()) return undefined;
    return found.record[kept] === sha256(token) ? { userId: found.owner, session: found.record } : undefined;
  }

  const inFuture = (milliseconds: number) => new Date(clock.now().getTime() + milliseconds).toISOString();

  const wasOpen = (userId: number, id: number, agoMs: number) =>
    Date.parse(records.get(userId, id)?.expires_at ?? "") > clock.now().getTime() - agoMs;
  /** For what ends with a sign-in and does not know its token. */
  const isOpen = (userId: number, id: number) => wasOpen(userId, id, 0);

  function open(userId: number, remembered: boolean): string {
    return data.transaction(() => {
      const now = clock.now().toISOString();
      for (const session of records.list(userId)) {
        if (session.expires_at <= now) records.remove(userId, session.id);
      }
      const lifetime = (remembered ? REMEMBERED_DAYS : OTHERWISE_DAYS) * DAY;
      const { id } = records.insert(userId, {
        token_hash: "",
        image_key_hash: "",
        remembered,
        expires_at: inFuture(lifetime),
      });
      const token = `${id}.${randomBytes(32).toString("base64url")}`;
      records.update(userId, id, { token_hash: sha256(token), image_key_hash: sha256(imageKeyOf(token)) });
      return token;
    });
  }

  return {
    open,
    find: (token: string) => find(token, "token_hash"),
    findByImageKey: (key: string) => find(key, "image_key_hash"),
    isOpen,
    /** Whether it is open, or has ended only just now. */
    hearsParting: (userId: number, id: number) => wasOpen(userId, id, PARTING_MS),
    /** The oldest first. */
    openIds: (userId: number) => records.list(userId).flatMap(({ id }) => (isOpen(userId, id) ? id : [])),
    /** False when the token opens nothing. */
    close(token: string): boolean {
      const found = find(token, "token_hash");
      if (found) records.update(found.userId, found.session.id, { expires_at: inFuture(0) });
      return found !== undefined;
    },
    /** Ends every sign-in of the user and opens a new one in place of this token. */
    renew(userId: number, token: string): string {
      return data.transaction(() => {
        const current = find(token, "token_hash")?.session;
        for (const session of records.list(userId)) {
          if (session.id !== current?.id) records.remove(userId, session.id);
          else records.update(userId, session.id, { expires_at: inFuture(REPLACED_TOKEN_LIVES_MS) });
        }
        return open(userId, current?.remembered ?? false);
      });
    },
  };
}

export const sessionLost = () => new Refusal(401, "登录状态已失效，请重新登录");

export function bearerToken(context: Context): string {
  return /^Bearer (.+)$/i.exec(context.req.header("Authorization") ?? "")?.[1] ?? "";
}

export function cookieReach(context: Context): CookieOptions {
  const { hostname } = new URL(context.req.url);
  const page = parseUrl(context.req.header("Origin"));
  // To the browser a page on "localhost" is another site than an API on "127.0.0.1".
  const apart = page !== undefined && page.hostname !== hostname;
  // "Lax", so that a link in an exported file still opens its image.
  return { httpOnly: true, secure: apart, sameSite: apart ? "None" : "Lax" };
}

/** Who asks for an image: by the token, or by the cookie, since an image element sends no token. */
export function imageViewer(backend: Backend, context: Context): number {
  const sessions = createSessions(backend);
  const found =
    sessions.find(bearerToken(context)) ?? sessions.findByImageKey(getCookie(context, IMAGE_COOKIE) ?? "");
  if (!found) throw sessionLost();
  return found.userId;
}

export function requireSignIn(backend: Backend): MiddlewareHandler<SignedIn> {
  const sessions = createSessions(backend);
  return async (context, next) => {
    const found = sessions.find(bearerToken(context));
    if (!found) throw sessionLost();
    context.set("userId", found.userId);
    await next();
  };
}
