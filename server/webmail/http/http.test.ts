/*
 * Tests the HTTP side of the webmail: how a session is opened, renewed and ended, how failures are
 * told, and how the event stream, mailto links and the consent for a mail provider behave. Users
 * from `startWebmail` act on the main program through `me.main` and on the mail client through
 * `me.request`, `me.post` and `me.rpc`. Cookies are carried by hand to play different browsers,
 * and `passTime` moves the server's clock past the time limits.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { DAY_MS } from "common/days";
import { INVALID_CONNECTION } from "common/webmail";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { portsOfTestHosts } from "../../core/outbound";
import { createSessions } from "../../core/sessions";
import { API } from "../paths";
import { at, cookieOf, startWebmail, type User } from "../testing";

afterEach(() => void vi.unstubAllEnvs());

const userOf = async ({ request }: User) => (await (await request(`${API}/session`)).json()).data.user;

test("a ticket opens one session, once, soon and in the browser that asked, and the session ends with its sign-in", async () => {
  const server = startWebmail();
  const me = await server.enter();
  const launch = (user = me) => user.main("POST /mail/webmail/launch", {});
  const ticket = async (user = me) => (await launch(user)).body.url as string;
  // The cookie from this launch stands for the browser: a ticket from a later launch opens with
  // it, while another user's ticket does not.
  const myBrowser = cookieOf(await launch());
  const cookieFrom = async (url: string, headers = myBrowser) =>
    (await server.app.request(url, { headers })).headers.get("Set-Cookie");

  const url = await ticket();
  const opened = await server.app.request(url, { headers: myBrowser });
  expect(opened.headers.get("Location")).toBe("/ferrow/mail/unified");
  expect(opened.headers.get("Set-Cookie")).toMatch(/Path=\/ferrow; HttpOnly; SameSite=Lax/);
  // The same ticket a second time: it is spent and sets no cookie.
  expect(await cookieFrom(url)).toBeNull();
  // A stranger's link, also over plain http, where the browser does not say where it comes from.
  const other = await server.enter("other");
  for (const browser of [myBrowser, {}]) expect(await cookieFrom(await ticket(other), browser)).toBeNull();
  const old = await ticket();
  server.passTime(61_000);
  expect(await cookieFrom(old)).toBeNull();

  expect(await userOf(me)).toEqual({ id: String(me.main.userId), email: "", name: "me" });
  // A page of another user, whose cookie this one has replaced.
  const asked = await me.request(`${API}/session`, {
    headers: { "X-Ferrow-User": String(other.main.userId) },
  });
  // The cookie is valid, yet the header names another user, so the answer is no user rather than
  // the wrong one.
  expect((await asked.json()).data).toEqual({ user: null });
  await me.main("POST /auth/logout");
  expect(await userOf(me)).toBeNull();
  // A page that the sign-out closes sends what could still be taken back, and learns nothing more.
  const statusOf = async (path: string) => (await me.post(`/trpc/${path}`, { json: { id: "1" } })).status;
  // `answerProcedure` asks for a parting session just for mutations under `mail.` and `drafts.`;
  // the delete thus passes right after the sign-out and the count does not. Eleven seconds later
  // the delete is refused too.
  expect([await statusOf("drafts.delete"), await statusOf("mail.count")]).toEqual([200, 401]);
  server.passTime(11_000);
  expect(await statusOf("drafts.delete")).toBe(401);
  server.passTime(31 * DAY_MS);
  expect(await userOf(other)).toBeNull();
});

test("after a new password the mail client of that browser goes on, and no other of the sign-in", async () => {
  const server = startWebmail();
  const me = await server.enter();
  const other = await server.enter("other");
  const ticket = await me.main("POST /mail/webmail/launch", {});
  // A second mail session from the same sign-in, opened by a ticket with the cookie of its own
  // launch.
  const elsewhere = cookieOf(await server.app.request(ticket.body.url, { headers: cookieOf(ticket) }));

  const token = createSessions(server.backend).renew(me.main.userId, me.main.token);
  // Sends the new token together with a browser's present cookie; a new cookie comes back if that
  // cookie's session is of the token's user.
  const renew = (headers: HeadersInit) =>
    server.app.request(`${API}/session`, {
      method: "POST",
      headers: { ...headers, Authorization: `Bearer ${token}` },
    });
  const renewed = cookieOf(await renew(me.headers));
  // The user of another tab keeps the cookie.
  expect((await renew(other.headers)).headers.get("Set-Cookie")).toBeNull();
  server.passTime(21_000);
  const userWith = async (headers: HeadersInit) =>
    (await (await server.app.request(`${API}/session`, { headers })).json()).data.user?.name;
  // The replaced cookie and the session elsewhere no longer have a user, while the renewed one and
  // the other user's go on.
  expect(await Promise.all([renewed, me.headers, elsewhere, other.headers].map(userWith))).toEqual([
    "me",
    undefined,
    undefined,
    "other",
  ]);
});

test("a failure is told in the envelope, and a mailbox that is not one's own as an invalid connection", async () => {
  const server = startWebmail();
  const me = await server.enter();
  const connectionId = await (await server.enter("other")).connect();
  await me.connect();
  // `constructor` is a name that plain objects inherit; the lookup is a `Map`, so it finds no
  // procedure and gives 404. The last two rows name another user's mailbox, once in the input and
  // once in the header. Id 99 is a 404 too, but must not be told as an invalid connection, which
  // the default `false` below checks.
  const failures: [path: string, init: RequestInit, status: number, isInvalidConnection?: true][] = [
    ["mail.count", { headers: { Cookie: "" } }, 401],
    ["mail.count", { body: "{" }, 400],
    ["mail.get", { body: '{"json":{"id":{}}}' }, 400],
    ["constructor", {}, 404],
    ["mail.get", { body: '{"json":{"id":"99"}}' }, 404],
    ["mail.count", { body: JSON.stringify({ json: { connectionId } }) }, 404, true],
    ["mail.count", { headers: { "X-Ferrow-Connection": connectionId } }, 404, true],
  ];
  for (const [path, init, status, isInvalidConnection = false] of failures) {
    const response = await me.post(`/trpc/${path}`, {}, init);
    const { message, code } = (await response.json()).error.json;
    expect([response.status, typeof code, message.includes(INVALID_CONNECTION)], path).toEqual([
      status,
      "number",
      isInvalidConnection,
    ]);
  }
});

test("the event stream tells of each change since the page began, never of a query or of others, and ends with the sign-in", async () => {
  const server = startWebmail();
  const me = await server.enter();
  const other = await server.enter("other");
  await other.connect();
  const id = Number(await me.connect());
  // The counter is read before the label is made, so the stream opened with `after` must first
  // make up for that change: with 7 changes read here, it begins with sequence 8.
  const { changes } = (await (await me.request(`${API}/session`)).json()).data;
  await me.rpc.labels.create.mutate({ name: "在事件流之前" });
  const events = await me.request(`${API}/events?after=${changes}`);
  const stream = events.body?.pipeThrough(new TextDecoderStream()).getReader();
  const heard = async () => (await stream?.read())?.value;
  expect(await heard()).toBe(`data: {"sequence":${changes + 1}}\n\n`);

  // Neither the query nor the other user's label may be told: the next message heard has to be
  // `changes + 2`, the second change of one's own.
  await me.list();
  await other.rpc.labels.create.mutate({ name: "别人的" });
  await me.rpc.labels.create.mutate({ name: "我的" });
  expect(await heard()).toBe(`data: {"sequence":${changes + 2}}\n\n`);
  await me.main("POST /auth/logout");
  server.mail.labels.create(me.main.userId, id, { name: "之后" });
  // Reads up to the end of the stream; had the sign-out not closed it, the test would wait here
  // until it times out.
  while (!(await stream?.read())?.done);
});

test("a mailto link becomes a draft, for a page navigation alone", async () => {
  const me = await startWebmail().enter();
  await me.connect();
  // The subject holds an encoded line break followed by `Bcc:x`. The break must become a space, so
  // that no further recipient comes about and `bcc` stays empty. The body holds markup and an
  // empty line, which end up as escaped text and an empty paragraph.
  const link = "mailto:a+b@example.com?CC=c@example.com&subject=%E4%BD%A0%0D%0ABcc:x&body=%3Cb%3E%0A%0A二";
  const handed = await me.request(`/api/mailto-handler?mailto=${encodeURIComponent(link)}`);
  // A browser states in `Sec-Fetch-Dest` what a request is for; an image in some page must not
  // create a draft, while a frame's navigation may.
  const open = (destination: string) =>
    me.request(handed.headers.get("Location") ?? "", { headers: { "Sec-Fetch-Dest": destination } });

  expect((await open("image")).status).toBe(400);
  const [, id = ""] =
    /^\/ferrow\/mail\/inbox\?isComposeOpen=true&draftId=(\d+)$/.exec(
      (await open("iframe")).headers.get("Location") ?? "",
    ) ?? [];
  expect(await me.rpc.drafts.get.query({ id })).toMatchObject({
    to: ["a+b@example.com"],
    cc: ["c@example.com"],
    bcc: [],
    subject: "你 Bcc:x",
    content: "<p>&lt;b&gt;</p><p><br></p><p>二</p>",
  });
  // One draft: the refused image request has made none.
  expect(await me.list({ folder: "draft" })).toHaveLength(1);
});

test("consent is asked for outside the frame, never pretended, and counts only in the session that asked", async () => {
  const server = startWebmail();
  const me = await server.enter();
  const start = (destination: string) =>
    me.request(`${API}/imap-oauth/microsoft/start?email=${at("me").address}`, {
      headers: { "Sec-Fetch-Dest": destination },
    });
  expect(await (await start("document")).text()).toMatch(
    /还没有配置.*href="\/ferrow\/settings\/connections"/,
  );

  vi.stubEnv("PUBLIC_URL", "https://work.example.com");
  vi.stubEnv("MAIL_MICROSOFT_CLIENT_ID", "id");
  vi.stubEnv("MAIL_MICROSOFT_CLIENT_SECRET", "secret");
  // Within a frame the page offers a link that opens a new tab; as a document the answer redirects
  // to the provider at once.
  expect(await (await start("iframe")).text()).toMatch(
    /href="https:[^"]+code_challenge[^"]+" target="_blank"/,
  );
  const consent = new URL((await start("document")).headers.get("Location") ?? "").searchParams;
  // The provider's way back, rebuilt from the `redirect_uri` and `state` it was given, so that the
  // test can play the provider's part.
  const back = `${new URL(consent.get("redirect_uri") ?? "").pathname}?state=${consent.get("state")}`;
  expect(await (await (await server.enter("other")).request(`${back}&code=1`)).text()).toContain(
    "不属于当前登录",
  );
  expect(await (await me.request(`${back}&error=access_denied`)).text()).toContain("没有同意授权");

  const provider = createServer((_, answer) => answer.end('{"access_token":"a","refresh_token":"r"}'));
  await once(provider.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void provider.close());
  // Requests to the provider's host go to the local server, which answers with the same two tokens
  // whatever is asked.
  portsOfTestHosts.set("login.microsoftonline.com", (provider.address() as AddressInfo).port);
  // A new start gives a state to be granted; the first `granted` uses it up, so the second gets
  // 400.
  const state = new URL((await start("document")).headers.get("Location") ?? "").searchParams.get("state");
  const granted = () => me.request(`${API}/imap-oauth/microsoft/callback?state=${state}&code=1`);
  expect((await granted()).headers.get("Location")).toBe("/ferrow/settings/connections");
  expect((await granted()).status).toBe(400);
  const { connections } = await me.rpc.connections.list.query();
  expect(connections).toMatchObject([{ email: at("me").address, providerId: "microsoft" }]);
});
