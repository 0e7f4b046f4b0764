/*
 * Registers accounts, signs them in and out, and changes profiles and passwords. Both sign-ins and
 * the change of password go through checkPassword, which counts the try, compares the hash and
 * looks the account up again. A new session's token goes out in the answer's body, while
 * sendCookies adds what the browser must send by itself: the image key and the proof of an earlier
 * sign-in. The counts of misses live in memory, one set for each call of accounts.
 */
import type { SessionStart } from "common/account";
import { isEmail } from "common/text";
import { type Context, Hono } from "hono";
import { deleteCookie, setCookie } from "hono/cookie";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { Refusal, readBody, type SignedIn } from "../core/http";
import { imageFormat } from "../core/images";
import {
  bearerToken,
  cookieReach,
  createSessions,
  IMAGE_COOKIE,
  IMAGE_PATHS,
  imageKeyOf,
  MAIL_COOKIE,
  requireSignIn,
} from "../core/sessions";
import { type Account, createAccounts, userOf } from "./accounts";
import { limitGuesses } from "./guesses";
import { hashPassword, passwordMatches, registration } from "./passwords";
import { findProof, leaveProof } from "./proofs";

/** Strangers may send these, and each is held in memory until it is whole. */
const CREDENTIALS_BYTES = 16 * 1024;

const newPassword = z.string().min(8, "密码至少需要 8 个字符").max(200, "密码不能超过 200 个字符");
/**
 * An empty address is allowed, since an account needs none; trimming comes first, so spaces alone
 * count as empty.
 */
const email = z
  .string()
  .trim()
  .max(254, "邮箱地址过长")
  .refine((text) => !text || isEmail(text), "请输入有效的邮箱地址");

/**
 * Sets no minimum and no pattern, so a name or password that could not be registered is answered
 * like any wrong one.
 */
const credentialsSchema = z.object({
  username: z.string().max(200),
  password: z.string().max(200),
  remember: z.boolean().default(false),
});
const registrationSchema = z.object({
  username: z
    .string()
    .min(3, "用户名至少需要 3 个字符")
    .max(20, "用户名不能超过 20 个字符")
    .regex(/^[A-Za-z0-9_]+$/, "用户名只能包含字母、数字和下划线"),
  email: email.default(""),
  password: newPassword,
});

const AVATAR_BYTES = 512 * 1024;
/**
 * The type named in the address is not enough: the decoded bytes must be a picture as well. An
 * address of another form yields no bytes and is refused. The limit applies to the decoded bytes,
 * not to the Base64 text, which is a third longer.
 */
const avatar = z.string().refine((address) => {
  const [, data] = /^data:image\/(?:png|jpeg|webp);base64,([\w+/]+=*)$/.exec(address) ?? [];
  const bytes = Buffer.from(data ?? "", "base64");
  return bytes.length <= AVATAR_BYTES && ["png", "jpg", "webp"].includes(imageFormat(bytes) ?? "");
}, "头像须为 512KB 以内的 PNG、JPG 或 WebP 图片");

/**
 * A field left out stays unchanged, while null for the avatar removes it.
 */
const profileSchema = z.object({
  display_name: z.string().trim().max(40, "显示名称不能超过 40 个字符").optional(),
  email: email.optional(),
  avatar: avatar.nullable().optional(),
});
const passwordSchema = z.object({ old_password: z.string().max(200), new_password: newPassword });

export function accounts(backend: Backend) {
  const known = createAccounts(backend);
  const sessions = createSessions(backend);
  const guesses = limitGuesses(backend.clock);
  /** Apart, since there is no end of them: they would push out the counts of real names. */
  const guessesAtNobody = limitGuesses(backend.clock);
  const signedIn = requireSignIn(backend);

  /** The account; undefined when the password is wrong. */
  async function checkPassword(context: Context, username: string, password: string) {
    const account = known.named(username);
    const { begin, succeed } = account ? guesses : guessesAtNobody;
    // Where its owner has signed in before, nobody else's guesses keep them out.
    const guesser = (account && findProof(context, account)) ?? username;
    // Must come before the hash, which takes time: tries sent together would otherwise all pass
    // before the first was counted. It throws 429 even when the password is right.
    begin(guesser);
    if (!account || !(await passwordMatches(password, account.password))) return undefined;
    // Meanwhile it may have been deleted, or a new password may have ended all sign-ins: there must be no new token then.
    const current = known.get(account.id);
    // Each hash has a random salt, so the texts differ even if the same password was set again.
    if (current.password !== account.password) return undefined;
    succeed(guesser);
    return current;
  }

  function sendCookies(context: Context, token: string) {
    const found = sessions.find(token);
    // The session may have ended by now; then no cookie is set.
    if (!found) return;
    const { session, userId } = found;
    // Image elements cannot send the token.
    const expires = session.remembered ? new Date(session.expires_at) : undefined;
    // A cookie has one path, so each path needs its own. Without an expiry it goes when the
    // browser closes.
    for (const path of IMAGE_PATHS) {
      setCookie(context, IMAGE_COOKIE, imageKeyOf(token), { ...cookieReach(context), path, expires });
    }
    leaveProof(context, known.get(userId), session);
  }

  function answerSignIn(context: Context, account: Account, remembered: boolean) {
    const token = sessions.open(account.id, remembered);
    sendCookies(context, token);
    // The user before may have closed the tab without signing out.
    deleteCookie(context, MAIL_COOKIE.name, { path: MAIL_COOKIE.path });
    return context.json({ token, user: userOf(account) } satisfies SessionStart);
  }

  // An unknown name and a wrong password get the same answer.
  async function signIn(context: Context): Promise<{ account: Account; remember: boolean }> {
    const { username, password, remember } = await readBody(context, credentialsSchema, CREDENTIALS_BYTES);
    const account = await checkPassword(context, username, password);
    if (!account) throw new Refusal(401, "用户名或密码错误");
    return { account, remember };
  }

  return new Hono<SignedIn>()
    .post("/auth/register", async (context) => {
      const { username, email, password } = await readBody(context, registrationSchema, CREDENTIALS_BYTES);
      const refuseTaken = () => {
        if (known.named(username)) throw new Refusal(409, "用户名已被使用，请换一个");
      };
      // Spares the costly hash when the name is already taken.
      refuseTaken();
      const hash = await hashPassword(password, registration);
      // Another registration may have taken the name while this one was hashing.
      refuseTaken();
      // Nothing is awaited between the check above and the adding, so no other request can take
      // the name in between.
      return backend.data.transaction(() => {
        const account = known.add({
          username,
          email,
          password: hash,
          display_name: "",
          avatar: null,
          created_at: backend.clock.now().toISOString(),
        });
        return answerSignIn(context, account, true);
      });
    })
    .post("/auth/login", async (context) => {
      const { account, remember } = await signIn(context);
      return answerSignIn(context, account, remember);
    })
    .post("/admin/login", async (context) => {
      const { account, remember } = await signIn(context);
      // Stands before answerSignIn, so a refused user gets no session. Only someone with the right
      // password learns of the role.
      if (account.role !== "admin") throw new Refusal(403, "该账号没有管理权限");
      return answerSignIn(context, account, remember);
    })
    .post("/auth/logout", (context) => {
      // A tab without a session says this too; the cookie may then be that of a signed-in tab beside it.
      if (sessions.close(bearerToken(context))) {
        // A browser deletes a cookie only under the path it was set with. The proof stays, as it
        // has to outlive the sign-out.
        for (const path of IMAGE_PATHS)
          deleteCookie(context, IMAGE_COOKIE, { ...cookieReach(context), path });
      }
      return context.json({ ok: true });
    })
    .get("/auth/me", signedIn, (context) => {
      // Sets the cookies anew, so the 90 days of a remembered proof start again with each such
      // call.
      sendCookies(context, bearerToken(context));
      return context.json({ user: userOf(known.get(context.var.userId)) });
    })
    .put("/auth/profile", signedIn, async (context) => {
      const changes = await readBody(context, profileSchema);
      return context.json({ user: userOf(known.update(context.var.userId, changes)) });
    })
    .put("/auth/password", signedIn, async (context) => {
      const { old_password, new_password } = await readBody(context, passwordSchema);
      const { username } = known.get(context.var.userId);
      // Tries at the old password count as guesses too, so a session does not allow unlimited
      // ones.
      const account = await checkPassword(context, username, old_password);
      if (!account) throw new Refusal(400, "当前密码不正确");
      // Hashed before the transaction, whose work runs without awaiting anything.
      const password = await hashPassword(new_password);
      const token = backend.data.transaction(() => {
        known.update(account.id, { password });
        return sessions.renew(account.id, bearerToken(context));
      });
      // Must follow the update: the proof is made from the stored hash and the image key from the
      // new token. Cookies made earlier would fit neither.
      sendCookies(context, token);
      return context.json({ token });
    });
}
