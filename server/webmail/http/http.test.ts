import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { DAY_MS } from "common/days";
import { INVALID_CONNECTION } from "common/webmail";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { portsOfTestHosts } from "../../core/outbound";
import { API } from "../paths";
import { at, startWebmail, type User } from "../testing";
import { webmailRouter } from "../webmailRouter";

const PATHS = Object.keys(webmailRouter._def.procedures);

afterEach(() => void vi.unstubAllEnvs());

const userOf = async ({ request }: User) => (await (await request(`${API}/session`)).json()).data.user;

async function failureOf(response: Response) {
  const { message, code } = (await response.json()).error.json;
  expect(code).toBeTypeOf("number");
  expect(message).toMatch(/\p{sc=Han}/u);
  return response.status;
}

test("a ticket opens one session, once and soon, and the session ends with its sign-in", async () => {
  const server = startWebmail();
  const me = await server.enter();
  const ticket = async () => (await me.main("POST /mail/webmail/launch", {})).body.url as string;
  const cookieFrom = async (url: string, headers = {}) =>
    (await server.app.request(url, { headers })).headers.get("Set-Cookie");

  const url = await ticket();
  const opened = await server.app.request(url);
  expect(opened.headers.get("Location")).toBe("/ferrow/mail/unified");
  expect(opened.headers.get("Set-Cookie")).toMatch(/Path=\/ferrow; HttpOnly; SameSite=Lax/);
  expect(await cookieFrom(url)).toBeNull();
  expect(await cookieFrom(await ticket(), { "Sec-Fetch-Dest": "image" })).toBeNull();
  // Whoever fetches a ticket can claim any origin.
  const headers = { Authorization: `Bearer ${me.main.token}`, Origin: "http://shell.localhost" };
  const lure = await (
    await server.app.request("/api/mail/webmail/launch", { method: "POST", headers })
  ).json();
  expect(await cookieFrom(lure.url, { "Sec-Fetch-Site": "cross-site" })).toBeNull();
  const old = await ticket();
  server.passTime(61_000);
  expect(await cookieFrom(old)).toBeNull();

  expect(await userOf(me)).toEqual({ id: String(me.main.userId), email: "", name: "me" });
  await me.main("POST /auth/logout");
  expect(await userOf(me)).toBeNull();
  const other = await server.enter("other");
  server.passTime(31 * DAY_MS);
  expect(await userOf(other)).toBeNull();
});

test("every call needs the session and our own origin, and a failure is told in the envelope", async () => {
  const me = await startWebmail().enter();
  const forged = { Cookie: me.headers.Cookie?.replace(/\..*/, ".guess") ?? "" };
  for (const path of PATHS) {
    expect(await failureOf(await me.post(`/trpc/${path}`, {}, { headers: forged })), path).toBe(401);
    for (const Origin of ["https://evil.example", "http://localhost:9999", "null"])
      expect((await me.post(`/trpc/${path}`, {}, { headers: { Origin } })).status, path).toBe(403);
    expect(await failureOf(await me.post(`/trpc/${path}`, {}, { body: "{" })), path).toBe(400);
    for (const body of [{}, { json: null }, { json: 7 }, { json: { id: {}, ids: "1", ai: 1 } }]) {
      const response = await me.post(`/trpc/${path}`, body);
      if (!response.ok) expect(await failureOf(response), path).toBe(400);
    }
  }
  expect(await failureOf(await me.post("/trpc/constructor", {}))).toBe(404);
  expect((await me.post("/assistant", {}, { headers: forged })).status).toBe(401);
  for (const path of ["/events", "/assistant/status", "/imap-oauth/google/start"])
    expect((await me.request(API + path, { headers: forged })).status).toBe(401);
});

test("no procedure reaches what is another user's", async () => {
  const server = startWebmail();
  const [owner, stranger] = [await server.enter("owner"), await server.enter("stranger")];
  const connectionId = await owner.connect();
  const ownMailbox = await stranger.connect();
  const { id: messageId, threadId } = await owner.receive();
  const label = (await owner.rpc.labels.create.mutate({ name: "私事" })).id;
  const noteId = (await owner.rpc.notes.create.mutate({ threadId, content: "笔记" })).note.id;
  const draftId = (await owner.rpc.drafts.create.mutate({ threadId, message: "草稿" })).id;
  const template = (await owner.rpc.templates.create.mutate({ name: "模板" })).template.id;
  const own = (await stranger.receive()).threadId;
  const everything = () =>
    Promise.all([
      owner.rpc.mail.get.query({ id: threadId }),
      owner.rpc.drafts.get.query({ id: draftId }),
      owner.rpc.notes.list.query({ threadId }),
      owner.rpc.labels.list.query(),
      owner.rpc.templates.list.query(),
    ]);
  const before = await everything();

  const letter = { to: [{ email: at("stranger").address }], subject: "", message: "" };
  const each = (paths: string, input: object) => paths.split(" ").map((path) => [path, input] as const);
  const ofMailbox = [
    ...each(
      "mail.listThreads mail.count mail.getEmailAliases mail.retryMailboxSync labels.list drafts.create",
      { connectionId },
    ),
    ...each("connections.setDefault connections.delete connections.imap.settings", { connectionId }),
    ...each("ai.applyChange", { connectionId, tool: "createLabel", input: { name: "x" } }),
    ...each("labels.create mail.send", { connectionId, name: "x", ...letter }),
  ];
  const others = [
    ...each("mail.get mail.delete", { id: threadId }),
    ...each("mail.markAsRead mail.markAsUnread mail.toggleStar mail.toggleImportant mail.bulkDelete", {
      ids: [threadId],
    }),
    ...each("mail.snoozeThreads mail.unsnoozeThreads", { ids: [threadId], wakeAt: "2030-01-01T00:00:00Z" }),
    ...each("mail.modifyLabels", { threadId: [threadId], addLabels: ["SPAM"] }),
    ...each("mail.modifyLabels", { threadId: [own], addLabels: [label] }),
    ...each("mail.getMessageAttachments", { messageId }),
    ...each("mail.send", { ...letter, draftId }),
    ...each("mail.send", {
      ...letter,
      replyToMessageId: messageId,
      forwardAttachments: [{ filename: "a", size: 1 }],
    }),
    ...each("drafts.get", { id: draftId }),
    ...each("drafts.forThread notes.list notes.create brain.generateSummary", { threadId, content: "x" }),
    ...each("notes.update notes.delete notes.reorder", {
      noteId,
      data: { content: "x" },
      notes: [{ id: noteId, order: 9 }],
    }),
    ...each("labels.update labels.delete", { id: label, name: "x" }),
    ...each("templates.delete", { id: template }),
    ...each("ai.applyChange", {
      connectionId: ownMailbox,
      tool: "bulkDelete",
      input: { threadIds: [threadId] },
    }),
  ];
  for (const call of [...ofMailbox, ...others]) {
    const [path, json] = call;
    const response = await stranger.post(`/trpc/${path}`, { json });
    expect([400, 404], path).toContain(response.status);
    expect((await response.text()).includes(INVALID_CONNECTION), path).toBe(ofMailbox.includes(call));
  }
  // These take what they do not know for something new, or gone.
  expect((await stranger.rpc.drafts.create.mutate({ id: draftId, threadId, message: "x" })).id).not.toBe(
    draftId,
  );
  await stranger.rpc.drafts.delete.mutate({ id: draftId });
  expect(await stranger.list({ labelIds: [label] })).toEqual([]);
  expect((await stranger.rpc.mail.listUnifiedInbox.query({})).threads.map(({ id }) => id)).toEqual([own]);
  const asked = await stranger.post("/assistant", {
    messages: [{ role: "user", content: "总结" }],
    threadId,
  });
  expect(asked.status).toBe(404);
  const naming = { headers: { "X-Ferrow-Connection": connectionId } };
  for (const path of ["mail.listThreads", "mail.count", "labels.list", "drafts.create"])
    expect((await stranger.post(`/trpc/${path}`, {}, naming)).status, path).toBe(404);
  expect(await everything()).toEqual(before);
});

test("the event stream tells of each change of one's own, never of a query, and ends with the sign-in", async () => {
  const server = startWebmail();
  const me = await server.enter();
  const other = await server.enter("other");
  await other.connect();
  const id = Number(await me.connect());
  const stream = (await me.request(`${API}/events`)).body?.pipeThrough(new TextDecoderStream()).getReader();

  await me.list();
  await other.rpc.labels.create.mutate({ name: "别人的" });
  await me.rpc.labels.create.mutate({ name: "我的" });
  expect((await stream?.read())?.value).toBe('data: {"sequence":1}\n\n');
  await me.main("POST /auth/logout");
  server.mail.labels.create(me.main.userId, id, { name: "之后" });
  while (!(await stream?.read())?.done);
});

test("a mailto link becomes a draft, for a page navigation alone", async () => {
  const me = await startWebmail().enter();
  await me.connect();
  const link = "mailto:a+b@example.com?CC=c@example.com&subject=%E4%BD%A0%0D%0ABcc:x&body=%3Cb%3E%0A%0A二";
  const handed = await me.request(`/api/mailto-handler?mailto=${encodeURIComponent(link)}`);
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
    content: "<p>&lt;b&gt;</p><p></p><p>二</p>",
  });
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
  expect(await (await start("iframe")).text()).toMatch(
    /href="https:[^"]+code_challenge[^"]+" target="_blank"/,
  );
  const consent = new URL((await start("document")).headers.get("Location") ?? "").searchParams;
  const back = `${new URL(consent.get("redirect_uri") ?? "").pathname}?state=${consent.get("state")}`;
  expect(await (await (await server.enter("other")).request(`${back}&code=1`)).text()).toContain(
    "不属于当前登录",
  );
  expect(await (await me.request(`${back}&error=access_denied`)).text()).toContain("没有同意授权");

  const provider = createServer((_, answer) => answer.end('{"access_token":"a","refresh_token":"r"}'));
  await once(provider.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void provider.close());
  portsOfTestHosts.set("login.microsoftonline.com", (provider.address() as AddressInfo).port);
  const state = new URL((await start("document")).headers.get("Location") ?? "").searchParams.get("state");
  const granted = () => me.request(`${API}/imap-oauth/microsoft/callback?state=${state}&code=1`);
  expect((await granted()).headers.get("Location")).toBe("/ferrow/settings/connections");
  expect((await granted()).status).toBe(400);
  const { connections } = await me.rpc.connections.list.query();
  expect(connections).toMatchObject([{ email: at("me").address, providerId: "microsoft" }]);
});
