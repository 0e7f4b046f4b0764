/*
 * Runs the webmail procedures against a server from startWebmail, with me.rpc as the client and
 * server.mail.demo.troubles to make the mail server fail or stall. Each test enters a server of
 * its own, and the steps inside a test build on those before them, so their order matters.
 */
import { defaultAiSettings } from "common/webmail-settings";
import { expect, onTestFinished, test, vi } from "vitest";
import { startWebmail } from "../testing";

test("the mailbox is the input's, else the header's, else the default, which another takes over", async () => {
  const me = await startWebmail().enter();
  const { connections, mail } = me.rpc;
  expect(await connections.getDefault.query()).toBeNull();
  const [first, second] = [await me.connect("first"), await me.connect("second")];
  const address = async (connectionId?: string) =>
    (await mail.getEmailAliases.query({ connectionId }))[0]?.email;

  expect(await address()).toMatch(/^first@/);
  await connections.setDefault.mutate({ connectionId: second });
  expect(await address()).toMatch(/^second@/);
  // The header now outranks the default, which is still second, but not an input that names a
  // mailbox.
  me.headers["X-Ferrow-Connection"] = first;
  expect([await address(), await address(second)]).toEqual([
    expect.stringMatching(/^first@/),
    expect.stringMatching(/^second@/),
  ]);
  await connections.delete.mutate({ connectionId: second });
  expect((await connections.getDefault.query())?.id).toBe(first);
});

test("the unified list pages by time over mailboxes, also while mail arrives and one mailbox fails", async () => {
  const server = startWebmail();
  const me = await server.enter();
  const [demo, second] = [await me.connect("demo"), await me.connect("second")];
  // Second gets the older mails and demo the 51 newer ones, so a first page of 50 leaves one
  // thread of demo before the three of second.
  for (let count = 0; count < 3; count += 1) await me.receive({}, second);
  for (let count = 0; count < 51; count += 1) await me.receive({}, demo);
  const page = (cursor: string) => me.rpc.mail.listUnifiedInbox.query({ cursor });
  const first = await page("");
  // Arrives between two pages: a cursor that counted places would now shift and show a thread
  // twice.
  await me.receive({}, second);
  // Set for the user, so both mailboxes fail, as the last assertion shows.
  server.mail.demo.troubles.set(me.main.userId, { failure: "unreachable" });
  await expect(me.rpc.mail.retryMailboxSync.mutate({ connectionId: second })).rejects.toThrow("无法连接");

  const next = await page(first.nextPageToken);
  expect(next.threads.slice(0, 4).map(({ connectionId }) => connectionId)).toEqual([
    demo,
    second,
    second,
    second,
  ]);
  expect(first.threads.filter(({ id }) => next.threads.some((other) => other.id === id))).toEqual([]);
  expect(next.failedConnectionIds).toContain(second);
  expect(next.pendingConnectionIds).toEqual([]);
  expect(await me.rpc.mail.retryMailboxSync.mutate({ allAccounts: true })).toEqual({
    failedConnectionIds: [demo, second],
  });
});

test("a sync that somebody asks for signs in again where that was refused", async () => {
  const server = startWebmail();
  const me = await server.enter();
  const ids = [await me.connect("first"), await me.connect("second")];
  const sync = me.rpc.mail.retryMailboxSync;
  server.mail.demo.troubles.set(me.main.userId, { failure: "password" });
  // Alone, a refused mailbox rejects the call; with allAccounts the ids come back as data.
  await expect(sync.mutate({ connectionId: ids[0] })).rejects.toThrow("拒绝了登录");
  expect(await sync.mutate({ allAccounts: true })).toEqual({ failedConnectionIds: ids });
  // Clearing the trouble signs nobody in. The calls below have to try again themselves, so a
  // refusal that was kept for good would fail the test.
  server.mail.demo.troubles.clear();
  await sync.mutate({ connectionId: ids[0] });
  expect(await sync.mutate({ allAccounts: true })).toEqual({ failedConnectionIds: [] });
});

test("a mailbox whose server gives no answer is not called synced", async () => {
  const server = startWebmail();
  const me = await server.enter();
  const id = await me.connect();
  server.mail.demo.troubles.set(me.main.userId, { delay: 60_000 });
  const start = setTimeout;
  // Waits above ten seconds end after 1 ms, so the test does not sit through them, and shorter
  // ones stay as they are. start is the real function, taken before the stub, which would
  // otherwise call itself.
  vi.stubGlobal("setTimeout", (run: () => void, wait: number) => start(run, wait > 10_000 ? 1 : wait));
  onTestFinished(() => void vi.unstubAllGlobals());
  const sync = me.rpc.mail.retryMailboxSync;
  await expect(sync.mutate({ connectionId: id })).rejects.toThrow("后台继续");
  expect(await sync.mutate({ allAccounts: true })).toEqual({ failedConnectionIds: [id] });
  // The plain HTTP route reports the same failure, as a 502.
  expect(await me.main(`POST /mail/sync/${id}`, {})).toMatchObject({
    status: 502,
    body: { error: expect.stringContaining("后台继续") },
  });
});

test("each action sets a state, can be repeated, and shows in lists and counts at once", async () => {
  const me = await startWebmail().enter();
  await me.connect();
  const { mail } = me.rpc;
  const ids = [(await me.receive()).threadId];
  const label = (await me.rpc.labels.create.mutate({ name: "工作" })).id;
  // Pairs an action with the labels that then have a count above zero, in the order of mail.count.
  // Reading empties the counts and marking as unread brings them back.
  const steps: [() => Promise<unknown>, string][] = [
    [() => mail.modifyLabels.mutate({ threadId: ids, addLabels: [label] }), "inbox 工作"],
    [() => mail.markAsRead.mutate({ ids }), ""],
    [() => mail.markAsUnread.mutate({ ids }), "inbox 工作"],
    [() => mail.snoozeThreads.mutate({ ids, wakeAt: "2030-01-01T00:00:00.000Z" }), "snoozed 工作"],
    [() => mail.unsnoozeThreads.mutate({ ids }), "inbox 工作"],
    [() => mail.modifyLabels.mutate({ threadId: ids, removeLabels: ["INBOX"] }), "archive 工作"],
    [() => mail.bulkDelete.mutate({ ids }), "trash"],
    [() => mail.delete.mutate({ id: ids[0] ?? "" }), ""],
  ];
  for (const [act, counted] of steps) {
    // Done twice, since a repeated action must end in the same state.
    await act();
    await act();
    const counts = (await mail.count.query()).filter(({ count }) => count > 0);
    expect(counts.map(({ label }) => label).join(" ")).toBe(counted);
    // Filtered by label, the list shows the thread just while it is in the inbox: once after
    // "inbox 工作", not after "snoozed 工作". Where no count is expected, the list is not asked.
    if (counted) expect(await me.list({ labelIds: [label] })).toHaveLength(counted.includes("inbox") ? 1 : 0);
  }
});

test("a body comes as HTML, and remote pictures are held back until they are wanted", async () => {
  const me = await startWebmail().enter();
  await me.connect();
  // \x01 has to vanish and \v to become a line break, while the tags come out escaped. The ESMTPS
  // in the Received header is there for the tls flag.
  const { threadId } = await me.receive({
    text: "<b>\x011\v2</b>",
    headers: { Received: "from a\r\n by b with ESMTPS id 1" },
  });
  const { latest } = await me.rpc.mail.get.query({ id: threadId });
  expect(latest).toMatchObject({ decodedBody: expect.stringContaining("&lt;b&gt;1\n2&lt;"), tls: true });

  // Two ways to a remote picture, an img and a CSS background, and a script handler that the first
  // check wants gone.
  const html =
    '<img src="https://spy.example/a.png" onerror="x()"><p style="background:url(https://spy.example/b)">字</p>';
  const processed = (shouldLoadImages: boolean) =>
    me.rpc.mail.processEmailContent.mutate({ html, shouldLoadImages });
  expect(await processed(false)).toEqual({
    processedHtml: expect.not.stringMatching(/spy|onerror/),
    hasBlockedImages: true,
  });
  expect(await processed(true)).toEqual({
    processedHtml: expect.stringMatching(/a\.png.*\/b/),
    hasBlockedImages: false,
  });
});

test("notes are listed pinned first and newest first, until they are reordered", async () => {
  const me = await startWebmail().enter();
  await me.connect();
  const { notes } = me.rpc;
  const { threadId } = await me.receive();
  const add = async (content: string) => (await notes.create.mutate({ threadId, content })).note.id;
  const shown = async () =>
    (await notes.list.query({ threadId })).notes.map(({ content }) => content).join("");
  const [a, b, c] = [await add("a"), await add("b"), await add("c")];
  expect(await shown()).toBe("cba");
  await notes.update.mutate({ noteId: a, data: { isPinned: true } });
  // Sends no isPinned, so the pin must survive.
  await notes.update.mutate({ noteId: a, data: { content: "A" } });
  // b, c and a get 0, 1 and 2, so d is put at -1. Pinned, A still leads despite its 2, and without
  // c the rest reads d, b.
  await notes.reorder.mutate({ notes: [b, c, a].map((id, order) => ({ id, order })) });
  await add("d");
  await notes.delete.mutate({ noteId: c });
  expect(await shown()).toBe("Adb");
});

test("a template that comes again under its key is one, as it was sent last", async () => {
  const me = await startWebmail().enter();
  const { templates } = me.rpc;
  for (const name of ["周报", "周报模板"]) await templates.create.mutate({ name, key: "k" });
  expect(await templates.list.query()).toMatchObject({ templates: [{ name: "周报模板" }] });
});

test("a text gives way only to an editor that has read it or sent it, and a note that comes again is one", async () => {
  const server = startWebmail();
  const me = await server.enter();
  await me.connect();
  const { notes, brain } = me.rpc;
  const { threadId } = await me.receive();
  const read = async () => (await notes.list.query({ threadId })).notes.map(({ content }) => content);
  const add = (content: string) => notes.create.mutate({ threadId, content, key: "k" });
  await add("旧");
  const noteId = (await add("旧的")).note.id;
  expect(await read()).toEqual(["旧的"]);
  // Lets the next update differ in time from the creation; otherwise the note would still count as
  // unedited and the last add would overwrite it.
  server.passTime(1000);

  const write = {
    note: (content: string, replaces: string[]) =>
      notes.update.mutate({ noteId, data: { content }, replaces }),
    prompt: (content: string, replaces: string[]) =>
      brain.updatePrompt.mutate({ promptType: "Chat", content, replaces }),
  };
  await write.prompt("旧的", [""]);
  for (const change of Object.values(write)) {
    await change("手机上写的", ["旧的"]);
    // The stored text is now the phone's, which this editor neither lists nor sends.
    await expect(change("电脑上写的", ["旧的"])).rejects.toThrow("别处");
    // As after an answer that was lost.
    await change("手机上写的", ["旧的"]);
    await change("手机上写的，续", ["旧的", "手机上写的"]);
  }
  // The note was edited since, so the same key now makes a new one, listed on top.
  await add("另一条");
  expect(await read()).toEqual(["另一条", "手机上写的，续"]);
  expect((await brain.getPrompts.query()).Chat).toBe("手机上写的，续");
});

test("a save replaces the fields that it sends, whole, and no others", async () => {
  // Before anything is saved, the settings show the server's time zone, which is fixed here.
  vi.stubEnv("TZ", "Asia/Urumqi");
  onTestFinished(() => void vi.unstubAllEnvs());
  const { settings } = (await startWebmail().enter()).rpc;
  const stored = async () => (await settings.get.query()).settings;
  expect(await stored()).toMatchObject({ language: "zh_CN", timezone: "Asia/Urumqi" });
  await settings.save.mutate({
    ...(await stored()),
    autoRead: false,
    ai: { ...defaultAiSettings, labels: [{ name: "a", usecase: "" }] },
  });
  // ai goes in whole, so the label saved before is gone, while autoRead, which is not sent, stays
  // false.
  await settings.save.mutate({ ai: { ...defaultAiSettings, summaries: false } });
  await expect(settings.save.mutate({ categories: [] })).rejects.toThrow("categories");
  expect((await stored()).ai).toEqual({ ...defaultAiSettings, summaries: false });
  expect(await stored()).toMatchObject({ autoRead: false, language: "zh_CN" });
});
