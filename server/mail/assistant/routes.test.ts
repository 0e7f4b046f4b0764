/*
 * Drives the mail routes from request to answer, against an assistant that each test starts for
 * itself. Requests go through `me` as one signed-in user, mail comes in through `receive`, and
 * most results are read back through the same routes. Where a route gives no access, a test
 * reaches into the engine: `troubles` makes the demo server refuse or delay, and `move` shifts
 * mail between folders. A second user, entered on the same server, shows what others are denied.
 */
import { DAY_MS } from "common/days";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { DEMO_DOMAIN } from "../servers/demo-domain";
import { type Assistant, accountInput, at, startAssistant } from "./testing";

/**
 * Shared so that the hook below can close it. A test has to call `start` first, or the hook would
 * get the assistant of the test before.
 */
let assistant: Assistant;
const start = async (local?: string) => {
  assistant = await startAssistant(local);
  return assistant;
};
afterEach(() => assistant.close());

const subjects = async (query: string) => (await assistant.list(query)).map(({ subject }) => subject);

test("accounts are proved before they are kept, and go with their mail", async () => {
  const { me, account, list } = await start();
  const refused = await me("POST /mail/accounts", accountInput("other", "wrong"));
  expect([refused.status, refused.body.error]).toEqual([400, expect.stringContaining("授权码")]);
  expect((await me(`POST /mail/accounts/${account}/test`)).body.success).toBe(true);
  expect((await me("POST /mail/sync-all")).body).toEqual({ synced: 0 });
  const { body: accounts } = await me("GET /mail/accounts");
  // The test itself received nothing, so the one unread mail comes with the started assistant.
  expect(accounts).toMatchObject([
    { id: account, is_active: true, unread_count: 1, last_synced: "2026-05-04 10:00" },
  ]);
  expect(JSON.stringify(accounts)).not.toContain("right");

  await me(`DELETE /mail/accounts/${account}`);
  expect([(await me("GET /mail/accounts")).body, await list()]).toEqual([[], []]);
});

test("whoever presses 同步 has a refused sign-in tried again, for one mailbox as for all", async () => {
  const { me, mail, account } = await start();
  const isActive = async () => (await me("GET /mail/accounts")).body[0].is_active;
  for (const path of [`POST /mail/sync/${account}`, "POST /mail/sync-all"]) {
    // The refused sign-in must switch the account off. Once the trouble is cleared, the same call
    // must try it again although it is inactive, and switch it back on.
    mail.demo.troubles.set(me.userId, { failure: "password" });
    // Array items are evaluated from left to right, so `isActive` asks after the sync has
    // answered.
    expect([(await me(path)).body.error, await isActive()]).toEqual([
      expect.stringContaining("拒绝了登录"),
      false,
    ]);
    mail.demo.troubles.clear();
    expect([(await me(path)).body, await isActive()]).toEqual([{ synced: 0 }, true]);
  }
});

test("connecting answers once the first page of the inbox is there", async () => {
  const { me, mail, list } = await start();
  // With a slow server, an answer given before the first page is stored would show up as too short
  // a list.
  mail.demo.troubles.set(me.userId, { delay: 5 });
  const { id } = (await me("POST /mail/accounts", accountInput("demo"))).body;
  // The limit is raised because the default of 50 would hide anything beyond the first page.
  expect((await list(`account_id=${id}&limit=100`)).length).toBeGreaterThanOrEqual(50);
});

test("pages follow each other without gap or repeat, and carry no bodies", async () => {
  const { list } = await start("demo");
  const pages = await Promise.all([0, 50, 100].map((offset) => list(`limit=50&offset=${offset}`)));
  const all = await list("limit=500");
  // The three pages can equal the whole list only while the demo mailbox holds between 100 and 150
  // mails.
  expect([pages[0]?.length, pages[1]?.length, pages.flat()]).toEqual([50, 50, all]);
  // ISO dates in UTC sort as text in order of time, so the reversed sort is newest first.
  expect(all.map(({ date }) => date)).toEqual(
    all
      .map(({ date }) => date)
      .sort()
      .reverse(),
  );
  expect(all[0]).not.toHaveProperty("body_text");
});

test("all filters apply together; search and stars also reach the archive, never the bin", async () => {
  const { server, me, mail, receive, connect } = await start();
  const old = await receive({ subject: "Café 100%", text: "归档的" });
  const binned = await receive({ subject: "Café 已删" });
  // The clock starts on 2026-05-04, so a day later date_from=2026-05-05 parts the bill from the
  // two mails before it.
  server.passTime(DAY_MS);
  const file = { filename: "a.txt", mimeType: "text/plain", content: Buffer.from("a") };
  const bill = await receive({ subject: "账单", text: "请尽快付款", attachments: [file] });
  const second = await connect("second");
  // Brackets and the star have a meaning in GLOB patterns; the searches below show that they are
  // taken literally.
  await receive({ from: at("bob"), subject: "[项目] a*b" }, second);
  // The bill is starred twice on purpose: the route sets the star and must not toggle it.
  for (const { id } of [old, binned, bill, bill]) await me(`PUT /mail/emails/${id}/star`, { starred: true });
  await me(`PUT /mail/emails/${bill.id}/read`, { read: true });
  await me(`DELETE /mail/emails/${binned.id}`);
  // Archived and binned mail are both starred and both match "Café", so only their folder can
  // explain why one is found and the other is not.
  mail.messages.move(me.userId, old.id, "archive");

  // %25 is an encoded percent sign, which must match itself alone. A star has to find the one mail
  // that contains it, not all of them. The zero byte of %00 is dropped before matching.
  for (const [query, expected] of Object.entries({
    "is_starred=1": ["账单", "Café 100%"],
    "is_starred=1&is_read=0": ["Café 100%"],
    "is_starred=1&date_from=2026-05-05": ["账单"],
    "has_attachment=1&category=finance&priority_min=4": ["账单"],
    "category=personal": [],
    "search=CAFÉ": ["Café 100%"],
    "search=安娜 付款": ["账单"],
    "search=%25": ["Café 100%"],
    "search=[项目]": ["[项目] a*b"],
    "search=*": ["[项目] a*b"],
    "search=%00'": [],
    [`search=【演示】&account_id=${second}`]: ["[项目] a*b"],
  })) {
    // `replace` changes the first space only, which is enough as no query has more than one.
    expect(await subjects(query.replace(" ", "+")), query).toEqual(expected);
  }
  expect((await me("GET /mail/emails?limit=many")).status).toBe(400);
});

test("aggregate rules count over all accounts, and deleting one keeps its mail", async () => {
  const { me, receive, connect } = await start();
  const first = await receive({ subject: "Übersicht 周报" });
  await receive({ from: at("ANN"), subject: "别的" }, await connect("second"));
  // This address merely ends in "ann", so the sender rule must pass it over, while the subject
  // rule must find its small "ü".
  await receive({ from: at("joann"), subject: "übersicht" });
  await me(`PUT /mail/emails/${first.id}/read`, { read: true });
  const bySender = { name: "安娜", match_type: "sender", match_value: at("ann").address };
  const { id } = (await me("POST /mail/aggregate-rules", bySender)).body;
  await me("POST /mail/aggregate-rules", { name: "总览", match_type: "subject", match_value: "ÜBERSICHT" });
  expect((await me("POST /mail/aggregate-rules", bySender)).status).toBe(409);
  // By sender: the first mail and the one from ANN, in two accounts. By subject: the first and the
  // one from joann. The first was read, which leaves one unread in each.
  expect((await me("GET /mail/aggregate-rules")).body).toMatchObject([
    { name: "安娜", mail_count: 2, unread_count: 1 },
    { name: "总览", mail_count: 2, unread_count: 1 },
  ]);
  expect(await subjects(`aggregate_rule_id=${id}`)).toEqual(["别的", "Übersicht 周报"]);
  await me(`DELETE /mail/aggregate-rules/${id}`);
  // The mail from ANN does not contain this name, so one hit is the full result.
  expect(await subjects("search=安娜")).toEqual(["Übersicht 周报"]);
});

test("the proxy serves the tokens of that one mail to its owner, and nobody else gets at the mail", async () => {
  const { server, me, account, receive } = await start();
  const plain = await receive({});
  const { id } = await receive({
    html: `<img src="https://${DEMO_DOMAIN}/a.png"><img src="http://127.0.0.1:9/a">`,
  });
  const { body: email } = await me(`GET /mail/emails/${id}`);
  // `is_read` is still 0: fetching a mail does not mark it as read.
  expect(email).toMatchObject({ is_read: 0, remote_image_count: 2, body_text: "正文" });
  const stranger = server.enter("bob");
  // Goes to the app directly, because a picture comes back as bytes with a content type and not as
  // JSON.
  async function load({ token }: { token: string }, mailId: number, picture: object) {
    const init = {
      method: "POST",
      headers: { Authorization: `Bearer ${token}` },
      body: JSON.stringify(picture),
    };
    const response = await server.app.request(`/api/mail/emails/${mailId}/remote-image`, init);
    return response.ok ? response.headers.get("Content-Type") : response.status;
  }
  const [picture, inward] = email.remote_images;
  // In order: the owner's picture is served, the loopback address is refused, a token does not
  // work for another mail, and a stranger does not reach the mail at all.
  expect(
    await Promise.all([
      load(me, id, picture),
      load(me, id, inward),
      load(me, plain.id, picture),
      load(stranger, id, picture),
    ]),
  ).toEqual(["image/png", 400, 404, 404]);

  // One body that suits all the routes below, since the schemas drop keys they do not know. A 404
  // then comes from the ownership check and not from bad input.
  const body = { read: true, starred: true, content: "x", account_id: account, to: at("ann").address };
  for (const route of [
    ...["GET @", "DELETE @", "PUT @/read", "PUT @/star", "PUT @/reply-draft"].map((call) =>
      call.replace("@", `/mail/emails/${id}`),
    ),
    `POST /mail/ai/reply/${id}`,
    `POST /mail/ai/translate/${id}`,
    "POST /mail/emails/send",
    `POST /mail/sync/${account}`,
    `POST /mail/accounts/${account}/test`,
    `DELETE /mail/accounts/${account}`,
  ]) {
    expect((await stranger(route, route.startsWith("GET") ? undefined : body)).status, route).toBe(404);
  }
  // A list filtered by a foreign account is empty instead of refused.
  expect((await stranger(`GET /mail/emails?account_id=${account}`)).body).toEqual([]);
});

test("a reply goes into its thread and takes the draft; one that fails leaves it", async () => {
  const { me, account, receive, sent } = await start();
  const { id, from_address } = await receive({ messageId: "<first@x>" });
  const draftOf = async () => (await me(`GET /mail/emails/${id}`)).body.draft;
  const write = (content: string, replaces?: string[]) =>
    me(`PUT /mail/emails/${id}/reply-draft`, { content, replaces });
  // The list names the text that the writer believes to be replacing, here an empty draft. The
  // next write believes the same, but by then the draft has changed, so it gets the current text
  // back.
  await write("好的 <b>", [""]);
  expect((await write("别处写的", [""])).body).toMatchObject({ current: "好的 <b>" });
  const reply = { account_id: account, subject: "Re: 你好", body: "好的 <b>", source_email_id: id };
  // The first two fail in the input schema. The third is well formed and is refused only later, so
  // the draft has to survive both kinds of failure.
  for (const [to, words] of [
    ["老王", "邮箱地址有误：老王"],
    [" ", "请填写收件人"],
    ["real@example.com", "演示"],
  ]) {
    expect((await me("POST /mail/emails/send", { ...reply, to })).body.error).toContain(words);
  }
  expect(await draftOf()).toEqual({ draft_content: "好的 <b>" });

  expect((await me("POST /mail/emails/send", { ...reply, to: from_address })).status).toBe(200);
  // `inReplyTo` comes from the message id of the mail answered, and "<b>" stays plain text with no
  // HTML part.
  expect(await sent()).toMatchObject([
    { text: "好的 <b>", html: "", inReplyTo: "<first@x>", isAutomatic: false },
  ]);
  expect(await draftOf()).toBeUndefined();
});

test("a mail tells where answers are wanted, if not where it came from", async () => {
  const { me, receive } = await start();
  // A different address is kept with its name, the sender's own is dropped even in capitals, and a
  // word that is no address is ignored.
  for (const [written, expected] of [
    [`客户 <${at("li").address}>`, `客户 <${at("li").address}>`],
    [at("ANN").address, undefined],
    ["none", undefined],
  ]) {
    const { id } = await receive({ headers: { "Reply-To": written ?? "" } });
    expect((await me(`GET /mail/emails/${id}`)).body.reply_to, written).toBe(expected);
  }
});

test("a sending that outlasts the client's patience is told as undecided, not as failed", async () => {
  const { me, mail, account } = await start();
  // Only these two are faked, so promises and other timers keep running.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  // The stubbed sending never settles. Being called moves the clock on by 14 seconds, which must
  // exceed ANSWER_WITHIN_MS for the time-out to fire.
  vi.spyOn(mail, "send").mockImplementation(() => new Promise(() => vi.advanceTimersByTimeAsync(14_000)));
  const { status, body } = await me("POST /mail/emails/send", { account_id: account, to: at("ann").address });
  expect([status, body.error]).toEqual([502, expect.stringContaining("可能仍会发出")]);
});
