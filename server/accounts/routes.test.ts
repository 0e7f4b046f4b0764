/*
 * Drives the account routes through the whole app: registration, sign-in, new passwords, limits on
 * guesses and profiles. Every test gets a fresh server, so the first account signed up in it is
 * the administrator and no misses are carried over. Time is moved with passTime instead of waited
 * for, which makes waits and session ends exact.
 */
import { stat } from "node:fs/promises";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";

const SECOND = 1000;
const DAY = 86_400_000;
/**
 * Written as latin1, \x89 stays the single byte that the PNG signature needs; UTF-8 would make two
 * bytes of it. What follows the signature is only filler.
 */
const PNG = Buffer.from("\x89PNG\r\n\x1a\n图片", "latin1");

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
});
afterEach(() => server.close());

/**
 * Uses a new client without a token each time, so sign-ins share nothing but the account and its
 * count of misses.
 */
const signIn = (username: string, password = "password", remember = false) =>
  server.client()("POST /auth/login", { username, password, remember });

test("the first account is the administrator, and a name is given once", async () => {
  const first = await server.signUp("Chen_Yu");
  const second = await server.signUp("lin_mo");
  expect((await first("GET /auth/me")).body.user).toMatchObject({ username: "Chen_Yu", role: "admin" });
  expect((await second("GET /auth/me")).body.user).toMatchObject({ username: "lin_mo", role: "user" });

  const register = { username: "chen_yu", email: "", password: "12345678" };
  expect(await server.client()("POST /auth/register", register)).toMatchObject({ status: 409 });
  // All three can pass the check made before hashing, as none is stored yet. The check repeated
  // after hashing lets one through, and sorting makes it irrelevant which one.
  const atOnce = ["wang", "Wang", "wang"].map((username) =>
    server.client()("POST /auth/register", { ...register, username }),
  );
  expect((await Promise.all(atOnce)).map(({ status }) => status).sort()).toEqual([200, 409, 409]);
});

// Each body breaks one rule and keeps the others, so the message shows which one refused it. The
// Chinese name has 4 characters: it is long enough and fails only on its letters.
test.each([
  [{ username: "ab", password: "12345678" }, "用户名至少需要 3 个字符"],
  [{ username: "小明同学", password: "12345678" }, "用户名只能包含字母、数字和下划线"],
  [{ username: "xiaoming", password: "1234567" }, "密码至少需要 8 个字符"],
  [{ username: "xiaoming", password: "12345678", email: "a@b" }, "请输入有效的邮箱地址"],
  [{ username: ["xiaoming"], password: "12345678" }, "请求内容有误：username"],
])("registration refuses %j", async (body, error) => {
  expect(await server.client()("POST /auth/register", body)).toMatchObject({ status: 400, body: { error } });
});

test("a sign-in lasts as long as it was asked to, and no longer than its sign-out", async () => {
  await server.signUp("chenyu");
  const remembered = server.client((await signIn("chenyu", "password", true)).body.token);
  const brief = server.client((await signIn("chenyu")).body.token);
  const left = server.client((await signIn("chenyu", "password", true)).body.token);
  // Signing out ends this session alone; the other remembered one has to last on.
  expect((await left("POST /auth/logout")).status).toBe(200);
  expect((await left("GET /auth/me")).status).toBe(401);

  server.passTime(29 * DAY);
  expect((await remembered("GET /auth/me")).status).toBe(200);
  expect((await brief("GET /auth/me")).status).toBe(401);
  // Now 30 days have passed since the sign-in; the request on day 29 did not prolong it.
  server.passTime(DAY);
  expect((await remembered("GET /auth/me")).status).toBe(401);
});

test("a new password ends every other sign-in at once and the replaced one some seconds later", async () => {
  const here = await server.signUp("chenyu");
  const elsewhere = server.client((await signIn("chenyu")).body.token);

  const wrong = { old_password: "not this", new_password: "new password" };
  expect(await here("PUT /auth/password", wrong)).toMatchObject({
    status: 400,
    body: { error: "当前密码不正确" },
  });
  // The later key wins in the spread, so this is the same request with the right old password.
  const changed = await here("PUT /auth/password", { ...wrong, old_password: "password" });
  const renewed = server.client(changed.body.token);

  expect((await elsewhere("GET /auth/me")).status).toBe(401);
  expect((await here("GET /settings")).status).toBe(200);
  server.passTime(30 * SECOND);
  expect((await here("GET /settings")).status).toBe(401);
  expect((await renewed("GET /settings")).status).toBe(200);
  expect((await signIn("chenyu")).status).toBe(401);
  expect((await signIn("chenyu", "new password")).status).toBe(200);
});

test("guessing a password soon has to wait, whatever the guess", async () => {
  await server.signUp("chenyu");
  await server.signUp("linmo");
  // All 15 are sent before any is answered. Misses are counted before the hash is computed, so
  // exactly 10 get as far as the comparison and 5 are refused.
  const guesses = await Promise.all(
    Array.from({ length: 15 }, (_, index) => signIn("chenyu", `guess ${index}`)),
  );
  expect(guesses.filter(({ status }) => status === 401)).toHaveLength(10);
  // Even the right password is refused now, and another spelling of the name shares the count. The
  // clock stands still, so the full 30 seconds are left.
  const refused = await signIn("ChenYu");
  expect(refused).toMatchObject({ status: 429, body: { error: "尝试次数过多，请 30 秒后再试" } });
  expect(refused.headers.get("Retry-After")).toBe("30");
  expect((await signIn("linmo")).status).toBe(200);
  // Names that nobody has are refused alike, and push nobody's count out.
  const invented = Array.from({ length: 10_000 }, (_, index) => `nobody_${index}`);
  // The eleventh try at "nobody" is the one refusal; every invented name is tried once. These
  // 10,001 names exceed what one limiter keeps, yet the count of the real account survives because
  // it is kept in another.
  const answers = await Promise.all([...Array(11).fill("nobody"), ...invented].map((name) => signIn(name)));
  expect(answers.filter(({ status }) => status === 429)).toHaveLength(1);
  expect((await signIn("chenyu")).status).toBe(429);

  // Exactly 30 seconds leave a wait of 0, so the next try passes. Its success clears the count,
  // which is why a second one passes at the same moment.
  server.passTime(30 * SECOND);
  expect((await signIn("chenyu")).status).toBe(200);
  expect((await signIn("chenyu")).status).toBe(200);

  for (let guess = 0; guess < 10; guess++) await signIn("chenyu", "guess");
  expect((await signIn("chenyu")).status).toBe(429);
  // A clock that was wrong is set right.
  server.passTime(-DAY);
  // The last miss now lies a day in the future. Its distance counts without the sign, so 86,400
  // seconds are taken as passed and nobody waits until the clock has caught up.
  expect((await signIn("chenyu")).status).toBe(200);
});

test("others' guesses do not keep out an owner who has signed in with this browser before", async () => {
  // Sends cookies by hand and gives back those that this one answer set, as name and value without
  // their attributes. It is no cookie jar: each call sends just what it is given.
  async function call(route: string, Cookie: string, body?: object, token = "") {
    const [method = "", path = ""] = route.split(" ");
    const headers = { Cookie, Authorization: `Bearer ${token}` };
    const answer = await server.app.request(`/api${path}`, { method, headers, body: JSON.stringify(body) });
    const cookies = answer.headers.getSetCookie().map((cookie) => cookie.split(";")[0]);
    return { status: answer.status, browser: cookies.join("; "), token: (await answer.json()).token };
  }
  const signInFrom = (browser: string, password = "password") =>
    call("POST /auth/login", browser, { username: "chenyu", password });
  const guessFrom = (browser: string) =>
    Promise.all(Array.from({ length: 10 }, () => signInFrom(browser, "guess")));

  const owner = await server.signUp("chenyu");
  // Asking who is signed in sets the cookies again, which is how the test gets hold of the proof.
  const { browser } = await call("GET /auth/me", "", undefined, owner.token);
  await owner("POST /auth/logout");
  // Ten misses without a cookie use up the count kept under the name.
  await guessFrom("");
  expect((await signInFrom("")).status).toBe(429);
  // Keeps the session id and spoils the part after the dot. The proof no longer fits, so the try
  // counts under the name and is refused.
  expect((await signInFrom(browser.replace(/(signed_in_\d+=\d+\.).+/, "$1guess"))).status).toBe(429);
  // The genuine proof has a count of its own, untouched by the misses under the name, and it has
  // outlived the sign-out.
  const { status, token } = await signInFrom(browser);
  expect(status).toBe(200);

  const passwords = { old_password: "password", new_password: "new password" };
  const changed = await call("PUT /auth/password", browser, passwords, token);
  expect(changed.status).toBe(200);
  // The proof was made from the old password's hash, so it is worth nothing now and the full count
  // of the name applies again.
  expect((await signInFrom(browser, "new password")).status).toBe(429);
  // A sign-in leaves a proof for its new session, so later.browser and changed.browser are counted
  // apart. Ten misses with the one do not block the other.
  const later = await signInFrom(changed.browser, "new password");
  await guessFrom(changed.browser);
  expect((await signInFrom(changed.browser, "new password")).status).toBe(429);
  expect((await signInFrom(later.browser, "new password")).status).toBe(200);
});

test("a sign-in that still waits when the password changes opens nothing", async () => {
  const owner = await server.signUp("chenyu");
  const passwords = { old_password: "password", new_password: "new password" };
  const changed = owner("PUT /auth/password", passwords);
  // Nine sign-ins and the check of the old password make ten tries, so none is refused for
  // guessing too often.
  const signIns = await Promise.all(Array.from({ length: 9 }, () => signIn("chenyu")));
  expect((await changed).status).toBe(200);
  server.passTime(30 * SECOND);
  // A sign-in answered before the change had its session ended by it; one that compared too late
  // got no token at all. Both must end in 401.
  for (const { body } of signIns) expect((await server.client(body.token)("GET /auth/me")).status).toBe(401);
});

test("many registrations at once hold up no sign-in, and many sign-ins no file", async () => {
  await server.signUp("chenyu");
  /** Starts eight and, after the first answer, the other work. Gives how many are answered by its end. */
  async function answeredMeanwhile(ask: (index: number) => Promise<unknown>, work: () => Promise<unknown>) {
    let answered = 0;
    const all = Array.from({ length: 8 }, (_, index) => ask(index).then(() => answered++));
    // Once one is answered, the others are known to be under way.
    await Promise.race(all);
    await work();
    const meanwhile = answered;
    await Promise.all(all);
    return meanwhile;
  }
  const register = (index: number) => server.signUp(`user_${index}`);
  // Registrations hash one at a time in a queue of their own, so the sign-in has a place at once
  // instead of waiting for all eight.
  expect(await answeredMeanwhile(register, () => signIn("chenyu"))).toBeLessThan(5);
  // Sign-ins hash two at a time, which leaves threads of the platform's pool free for reading the
  // file's state.
  expect(
    await answeredMeanwhile(
      () => signIn("chenyu"),
      () => stat(server.backend.folder),
    ),
  ).toBeLessThan(5);
});

test.each(["/auth/register", "/auth/login", "/admin/login"])("%s takes no long body", async (path) => {
  // 6000 characters of three bytes each make 18,000 bytes, more than the 16,384 allowed. The limit
  // counts bytes, not characters.
  const body = { username: "chenyu", password: "password", more: "长".repeat(6000) };
  expect((await server.client()(`POST ${path}`, body)).status).toBe(413);
});

test("only an administrator enters the administration", async () => {
  await server.signUp("admin");
  await server.signUp("chenyu");
  const enter = async (username: string, password: string) =>
    (await server.client()("POST /admin/login", { username, password, remember: true })).status;
  expect(await enter("admin", "password")).toBe(200);
  expect(await enter("admin", "passwort")).toBe(401);
  // The password is right here, so the refusal is 403 for the role and not 401.
  expect(await enter("chenyu", "password")).toBe(403);
});

test("a profile changes only in what was sent, and takes real pictures alone", async () => {
  const user = await server.signUp("chenyu");
  const picture = (type: string, bytes: Buffer) => `data:image/${type};base64,${bytes.toString("base64")}`;
  const avatar = picture("png", PNG);
  await user("PUT /auth/profile", { avatar, email: "yu@example.com" });
  const { body } = await user("PUT /auth/profile", { display_name: " 陈雨 " });
  expect(body.user).toMatchObject({
    display_name: "陈雨",
    avatar,
    email: "yu@example.com",
    username: "chenyu",
  });

  // In turn: bytes that are no PNG, a type that is not allowed around real PNG bytes, a picture a
  // few bytes over 512 KB, and an address that holds no data.
  const refused = [
    picture("png", Buffer.from("<svg onload='alert(1)'/>")),
    picture("svg+xml", PNG),
    picture("png", Buffer.concat([PNG, Buffer.alloc(512 * 1024)])),
    "https://example.com/a.png",
  ];
  for (const avatar of refused) expect((await user("PUT /auth/profile", { avatar })).status).toBe(400);
  // Null takes the picture away, whereas a field left out stays as it was.
  expect((await user("PUT /auth/profile", { avatar: null })).body.user).toMatchObject({
    avatar: null,
    display_name: "陈雨",
  });
});
