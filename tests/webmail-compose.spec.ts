/*
 * Follows mail from the first key pressed in the composer to what the backend has recorded as
 * sent. Tests connect a mailbox, open the client by itself or in a frame, write, and then
 * interrupt the work with reloads, lost networks, second windows or a crash. A new mail is
 * expected to be sent by the time its composer closes, so sentMail is read at once; a reply can be
 * undone for five seconds, so its tests hold and release that timer, leave the page, or poll.
 * Windows of one browser context share their storage, which the tests about drafts rely on.
 */
import type { FrameLocator, Locator, Page, Route } from "@playwright/test";
import { handsOfRunner } from "./engines/hands";
import { slip } from "./engines/test";
import type { Account, Backend } from "./support/backend";
import { compose } from "./support/compose";
import { expect, test } from "./support/test";
import { tryAgain } from "./support/tryAgain";
import { callsOf, connectMailbox, openMailClient, openMailFrame, threadRows } from "./support/webmail";

/**
 * Both have the locator methods that the helpers need. A frame has no keyboard, so tests in a
 * frame still type through the page around it.
 */
type Client = Page | FrameLocator;

const GIF = Buffer.from("R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7", "base64");
/**
 * The two signs take six bytes in UTF-8 and are repeated until exactly 200,000 bytes are filled,
 * the last repetition being cut off. Tests compare this size with that of the attachment sent; the
 * content is no real PDF.
 */
const LARGE_FILE = { name: "预算.pdf", mimeType: "application/pdf", buffer: Buffer.alloc(200_000, "预算") };

const composerOf = (client: Client) => client.locator("[data-composer]");
const textOf = (client: Client) => client.getByRole("textbox", { name: "正文" });
/**
 * Bound to one field, so that a count for "to" does not include the chips of "bcc".
 */
const chipsOf = (client: Client, field: string) => client.locator(`[data-field=${field}] [data-recipient]`);
/**
 * The exact name matters: "Send" would otherwise match "Send again" and "Don't send" too. For a
 * regular expression the option has no effect.
 */
const press = (within: Client | Locator, name: string | RegExp) =>
  within.getByRole("button", { name, exact: true }).click();

/**
 * Reads the list once and does not wait. Where sending may still be under way, callers have to
 * poll it.
 */
const sentMail = (backend: Backend, account: Account) =>
  backend.lever<object[]>("mail/sent", { user: account.user.id });

/** Keeps timers of five seconds, and the toasts, waiting until the function that it gives is called. */
async function holdFiveSeconds(page: Page) {
  // The handle refers to the array in the page itself, so callbacks added after this call are seen
  // later. It is lost when the page navigates, so the release must come before that.
  const held = await page.evaluateHandle(() => {
    const [start, waiting] = [window.setTimeout, [] as (() => void)[]];
    // Changes what the property reads and sends no visibilitychange event. The new value reaches
    // code that looks at document.hidden from now on.
    Object.defineProperty(document, "hidden", { value: true });
    // push returns the new length, so held timers get the ids -1, -2 and so on, which no real
    // timer has. clearTimeout does nothing with them: a timer that the page cancels stays in the
    // list and is run all the same. A wait of any other length than exactly 5000 goes to the
    // browser as before.
    const setTimeout = (run: (...given: unknown[]) => void, wait: number, ...given: unknown[]) =>
      wait === 5000 ? -waiting.push(() => run(...given)) : start(run, wait, ...given);
    Object.assign(window, { setTimeout });
    return waiting;
  });
  return () => held.evaluate((waiting) => waiting.map((run) => run()));
}

/**
 * The focus in To shows that the composer is ready. The address is given without a blank or Enter
 * behind it; going on to the subject is what ends it. The text is left empty.
 */
async function beginMail(client: Client, subject: string) {
  await press(client, "写邮件");
  await expect(client.getByLabel("To:")).toBeFocused();
  await client.getByLabel("To:").fill("李安 <ann@demo.quorvane.test>");
  await client.getByLabel("Subject:").fill(subject);
}

/** A mail to two people, with a file. */
async function receive(backend: Backend, account: Account, alias?: string) {
  // Connects the mailbox "writer" too, so a test that calls this needs no mailbox of its own. With
  // an alias the mail is addressed to that instead, and the returned address is the one in its To
  // line. Replies and drafts refer to the fixed Message-ID.
  const mailbox = await connectMailbox(backend, account, "writer");
  const address = alias ?? mailbox.address;
  // The parts are joined with single line feeds, and only then does each become the CRLF that mail
  // requires. An empty line separates headers from content, so the places of the doubled line
  // feeds matter.
  const raw = [
    `From: Zhang San <zhang@demo.quorvane.test>\nTo: ${address}\nCc: li@demo.quorvane.test\nSubject: Plan\nMessage-ID: <plan@example.com>`,
    "Content-Type: multipart/mixed; boundary=b\n\n--b\nContent-Type: text/plain\n\nWhat do you think?\n--b",
    'Content-Type: application/pdf\nContent-Disposition: attachment; filename="plan.pdf"\n\nplan\n--b--\n',
  ];
  await backend.lever("mail/deliver", {
    user: account.user.id,
    raw: raw.join("\n").replaceAll("\n", "\r\n"),
  });
  return address;
}

async function beginReply(client: Client) {
  await threadRows(client).filter({ hasText: "Plan" }).click();
  await client.locator("#mail-reader").getByRole("button", { name: "全部回复" }).first().click();
  // Text typed through the page's keyboard goes wherever the focus is, so callers may type only
  // after this.
  await expect(textOf(client)).toBeFocused();
}

/** Sends, and lets the seconds pass in which that could be undone. */
async function sendForGood(page: Page) {
  // The timers must be replaced before Send is pressed, since one that has already started cannot
  // be caught. Running them afterwards ends the time for Undo without waiting for it.
  const passFiveSeconds = await holdFiveSeconds(page);
  await press(page, "Send");
  await expect(composerOf(page)).toBeHidden();
  await passFiveSeconds();
}

/** Goes on with a reply that another program has begun. */
async function continueReply(page: Page, backend: Backend, account: Account, address: string, html: string) {
  // In-Reply-To names the mail that receive delivers, so receive has to come first: the draft then
  // belongs to that thread and is found under "Plan". The client is opened after the delivery.
  const head = `From: ${address}\r\nTo: zhang@demo.quorvane.test\r\nSubject: Re: Plan\r\nIn-Reply-To: <plan@example.com>`;
  const raw = `${head}\r\nContent-Type: text/html\r\n\r\n${html}`;
  await backend.lever("mail/deliver", { user: account.user.id, folder: "drafts", raw });
  await openMailClient(page, backend, account);
  await threadRows(page).filter({ hasText: "Plan" }).click();
  await press(page.locator("#mail-reader"), "Continue");
}

test("a mail that is left in the middle of a sentence is one whole draft, and goes out from there", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  const frame = await openMailFrame(page);
  await beginMail(frame, "周报");
  await composerOf(frame)
    .locator("[type=file]")
    .setInputFiles([LARGE_FILE, { name: "动图.gif", mimeType: "image/gif", buffer: GIF }]);
  // More than a page that is leaving can send by itself.
  await textOf(frame).fill(`${"长".repeat(21_000)}本周完成`);
  // Two steps to the left put the caret before 完成. The words inserted after the first save must
  // land there and give 本周已经完成; a caret moved by the save would put them elsewhere.
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.press("ArrowLeft");
  await expect(composerOf(frame)).toContainText("Draft saved");

  // The first save has moved neither the focus nor the caret.
  await page.keyboard.insertText("已经");
  // Begins to listen before the page is left, and looks for the inserted word in the request, so
  // the answer to an earlier save is not taken for the last one.
  const lastSave = page.waitForResponse((answer) => Boolean(answer.request().postData()?.includes("已经")));
  await page.getByRole("link", { name: "待办" }).first().click();
  await lastSave;

  await openMailClient(page, backend, account, "/mail/draft");
  // The first save and the one made on leaving have to end in one draft, not in two.
  await expect(page.locator("#mail-list").getByRole("button", { name: /周报/ })).toHaveCount(1);
  await page.locator("#mail-list").getByRole("button", { name: /周报/ }).click();
  await expect(textOf(page)).toContainText("本周已经完成");
  await textOf(page).press("ControlOrMeta+Enter");
  await expect(composerOf(page)).toBeHidden();
  // The object names only what matters, but the arrays must agree in length, so a second mail or a
  // third attachment would fail. The pattern wants the whole long text in one paragraph, with the
  // signature in a paragraph after it.
  expect(await sentMail(backend, account)).toMatchObject([
    {
      subject: "周报",
      to: [{ name: "李安", address: "ann@demo.quorvane.test" }],
      html: expect.stringMatching(/^<p>长+本周已经完成<\/p><p style.*Sent via/),
      attachments: [
        { filename: "预算.pdf", size: 200_000 },
        { filename: "动图.gif", size: GIF.length },
      ],
    },
  ]);
  await expect(page.locator("#mail-list").getByRole("button", { name: /周报/ })).toHaveCount(0);
});

test("a file that is still on its way when the frame goes is in the draft all the same", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  const frame = await openMailFrame(page);
  await beginMail(frame, "扫描");
  // More than a page that is leaving can send by itself: the answer to what the page around it sends can be seen.
  await textOf(frame).fill("长".repeat(21_000));
  const network = await page.context().newCDPSession(page);
  // The value -1 sets no limit. At 500,000 bytes a second the scan of 1,500,000 bytes needs about
  // three seconds, enough to leave while it is on its way.
  const slowly = { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: 500_000 };
  await network.send("Network.emulateNetworkConditions", slowly);
  const uploading = page.waitForRequest(/\/uploads\//);
  const scan = { ...LARGE_FILE, buffer: Buffer.alloc(1_500_000, "扫描") };
  await composerOf(frame).locator("[type=file]").setInputFiles(scan);
  // Leaving before the upload has begun would test something else, so its request is awaited
  // first.
  await uploading;
  // Waits for a request that names the file, which is the save that adds it to the draft after the
  // frame has gone.
  const lastSave = page.waitForResponse((answer) =>
    Boolean(answer.request().postData()?.includes("预算.pdf")),
  );
  await page.getByRole("link", { name: "待办" }).first().click();
  await lastSave;

  await openMailClient(page, backend, account, "/mail/draft");
  await page.locator("#mail-list").getByRole("button", { name: /扫描/ }).click();
  await composerOf(page).getByRole("button", { name: "View 1 attached file" }).click();
  // Name and size stand in neighbouring elements, so their texts run together. The size is
  // 1,500,000 divided by 1,048,576, which is 1.43.
  await expect(page.getByRole("dialog", { name: "Attachments" })).toContainText("预算.pdf1.43 MB");
});

test("what waits for an upload says so and can be given up, and a reload names the file that it cut off", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  await openMailClient(page, backend, account);
  await beginMail(page, "扫描");
  await textOf(page).fill("见附件");
  // A request would fail when the page goes, and be made once more behind the test's back.
  await page.evaluate(() => {
    // Uploads get a promise that never settles, so the file stays on its way; other requests use
    // the original function. The template turns an address given as a URL object into text as
    // well. The replacement lives in this document and is gone after the reload.
    const { fetch } = window;
    window.fetch = (address, init) =>
      `${address}`.includes("/uploads/") ? new Promise(() => {}) : fetch(address, init);
  });
  await composerOf(page).locator("[type=file]").setInputFiles(LARGE_FILE);
  await composerOf(page).getByRole("button", { name: "View 1 attached file" }).click();
  await expect(page.getByRole("dialog", { name: "Attachments" })).toContainText("Uploading…");
  // Closes the list of attachments alone; the composer has to stay open for the next step.
  await page.keyboard.press("Escape");

  await press(page, "Send");
  await expect(composerOf(page)).toContainText("Sends after the upload of 预算.pdf");
  await press(page, "Don't send yet");
  // Giving up the sending makes the fields editable again.
  await expect(page.getByLabel("Subject:")).toBeEnabled();
  await textOf(page).press("Escape");
  await expect(composerOf(page)).toContainText("Closes after the upload of 预算.pdf");
  // Nothing holds uploads after this, but the file existed only in the old document. The text
  // returns from what was kept, and the file can only be named as missing.
  await page.reload();
  await expect(textOf(page)).toHaveText("见附件");
  const missing = page.getByText("预算.pdf didn't reach your draft");
  await expect(missing).toBeVisible();
  await press(page, "OK");
  await expect(missing).toBeHidden();

  const uploads: Route[] = [];
  // The requests are collected and left unanswered, which keeps the upload pending. void discards
  // the number that push returns.
  await page.route("**/uploads/*", (route) => void uploads.push(route));
  await composerOf(page).locator("[type=file]").setInputFiles(LARGE_FILE);
  await textOf(page).press("Escape");
  await press(page, "Close now");
  await expect(composerOf(page)).toBeHidden();
  // The route registered last is asked first, so an upload that is tried again fails at once. It
  // has to be there before the held request is aborted, or a new attempt would be held in its
  // turn.
  await page.route("**/uploads/*", (route) => route.abort());
  await uploads.at(-1)?.abort();
  await expect(missing).toBeVisible();
  // Send was pressed once and then taken back; closing the mail must not have sent it either.
  expect(await sentMail(backend, account)).toEqual([]);
});

test("a reload just when a file has arrived goes on with the mail and its file", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  await openMailClient(page, backend, account);
  await beginMail(page, "扫描");
  await textOf(page).fill("见附件");
  // The page never hears of it.
  const arrived = new Promise((resolve) =>
    page.route("**/uploads/*", (route) => route.fetch().then(resolve)),
  );
  await composerOf(page).locator("[type=file]").setInputFiles(LARGE_FILE);
  // route.fetch hands the file to the server, but the route is never fulfilled, so the page still
  // waits when it is reloaded. The file in the reopened mail shows that the draft goes by what the
  // server has received.
  await arrived;
  await page.reload();
  await expect(textOf(page)).toHaveText("见附件");
  await composerOf(page).getByRole("button", { name: "View 1 attached file" }).click();
  await expect(page.getByRole("dialog", { name: "Attachments" })).toContainText("预算.pdf");
});

test("a window that is reloaded over an empty mail takes no other one's", async ({
  page,
  context,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  // A second page in the same context, so both windows see the same local storage.
  const other = await context.newPage();
  await openMailClient(other, backend, account);
  // What it has stored by itself is not left for another window.
  await other.route("**/drafts.create", (route) => route.abort());
  await beginMail(other, "扫描");
  await textOf(other).fill("见附件");
  // The server has refused the draft by now, so the text exists only in what this window has kept
  // in the browser.
  await expect(other.getByText("Failed to save draft")).toBeVisible();
  await openMailClient(page, backend, account);
  await press(page, "写邮件");
  // From here no window owns the text that was kept. The reload of the first window finds it, but
  // has an empty mail of its own to go on with: the text must go to the drafts, and the subject
  // must stay empty.
  await other.close();
  await page.reload();
  await expect(page.getByText("The message you were writing is in your drafts.")).toBeVisible();
  await expect(page.getByLabel("Subject:")).toHaveValue("");
});

test("a mail that was sent in one window goes again from another only when its user says so", async ({
  page,
  context,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  await openMailClient(page, backend, account);
  await beginMail(page, "周报");
  await textOf(page).fill("本周完成");
  await expect(composerOf(page)).toContainText("Draft saved");
  // The draft is saved before the second window opens, since that window takes it from the list.
  // Both then hold the same mail.
  const other = await context.newPage();
  await openMailClient(other, backend, account, "/mail/draft");
  await other.locator("#mail-list").getByRole("button", { name: /周报/ }).click();
  await expect(textOf(other)).toHaveText("本周完成");

  await press(page, "Send");
  await expect(composerOf(page)).toBeHidden();
  // Nothing is done in the second window before this, so it has to learn of the sending by itself.
  await expect(composerOf(other)).toContainText("This message has already been sent.");
  await textOf(other).fill("本周完成，下周评审");
  await press(other, "Send");
  const question = other.getByRole("alertdialog", { name: "Already sent" });
  await press(question, "Don't send");
  // Refusing the question leaves the one mail that the first window has sent.
  expect(await sentMail(backend, account)).toHaveLength(1);
  // What was written on is there, and known as sent, also after a reload.
  await other.reload();
  await expect(textOf(other)).toHaveText("本周完成，下周评审");
  await expect(composerOf(other)).toContainText("This message has already been sent.");
  await press(other, "Send");
  await press(question, "Send again");
  await expect(composerOf(other)).toBeHidden();
  // The tag right after 本周完成 shows that the first mail ends there, without the words added in the
  // other window. The second mail carries those words.
  expect(await sentMail(backend, account)).toMatchObject([
    { html: expect.stringContaining("本周完成<") },
    { html: expect.stringContaining("下周评审") },
  ]);
});

test("half a mail outlasts a crash of its tab, and no other tab takes it while it is written", async ({
  page,
  context,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  await openMailClient(page, backend, account);
  await press(page, "写邮件");
  await textOf(page).fill("先写正文");
  // Stored entries are properties of localStorage, so stringify covers them without the test
  // knowing their keys. The signs of the text are not escaped, even where a value is itself JSON.
  const kept = () => page.evaluate(() => JSON.stringify(localStorage).includes("先写正文"));
  await expect.poll(kept).toBe(true);

  const other = await context.newPage();
  await openMailClient(other, backend, account, "/mail/draft");
  // The first tab is still alive, so its unfinished text must not turn up as a draft here, and it
  // must still be in storage afterwards.
  await expect(other.locator("#mail-list")).toContainText("暂无邮件");
  expect(await kept()).toBe(true);
  const crash = page.waitForEvent("crash");
  // The command may never be answered, because the page that should answer is gone. It is
  // therefore not awaited, a rejection is swallowed, and the crash event tells when to go on.
  (await context.newCDPSession(page)).send("Page.crash").catch(() => {});
  await crash;
  await other.reload();
  await expect(other.getByText("The message you were writing is in your drafts.")).toBeVisible();
  await tryAgain(async (patience) => {
    await other.locator("#mail-list button").last().click();
    await expect(textOf(other)).toHaveText("先写正文", patience);
  });
});

test("a mail that is left without a network is a draft at the next visit, and stays in its mailbox", async ({
  page,
  backend,
  account,
}) => {
  const { address } = await connectMailbox(backend, account, "writer");
  const other = await connectMailbox(backend, account, "other");
  const frame = await openMailFrame(page);
  await beginMail(frame, "周报");
  // Goes offline before the text is typed, so no save of it can reach the server while the frame
  // exists.
  await page.context().setOffline(true);
  await textOf(frame).fill("断网时写的");
  // As going to another module does, whose code could not arrive now.
  await page.getByTitle("邮箱功能").evaluate((element) => element.remove());
  // The frame has been removed by now, and the network returns only afterwards. What was typed
  // must come from the browser's own storage at the next visit.
  await page.context().setOffline(false);

  await openMailClient(page, backend, account, "/mail/draft");
  await page.locator("#mail-list").getByRole("button", { name: /周报/ }).click();
  await expect(textOf(page)).toHaveText("断网时写的");

  // As another window does when it opens a mail of that mailbox.
  const data = { json: { connectionId: String(other.id) } };
  // page.request shares its cookies with the page, so this is done as the same user, but the page
  // itself has no part in it.
  await page.request.post("/ferrow/api/trpc/connections.setDefault", { data });
  // The blank at the end finishes the address, so the mail has a recipient before Send is pressed.
  await page.keyboard.type("bob@demo.quorvane.test ");
  await expect(
    page.locator("#mail-list [data-thread-id], #mail-list button", { hasText: "周报" }),
  ).toHaveCount(0);
  await press(page, "Send");
  await expect(composerOf(page)).toBeHidden();
  // The default is now the other mailbox. The sender has to be the one in which the mail was
  // begun.
  expect(await sentMail(backend, account)).toMatchObject([{ from: { address } }]);
});

test("an input method's keys are its own, a reload goes on, and with the server down every way out asks", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  await openMailClient(page, backend, account);
  await press(page, "写邮件");
  const to = page.getByLabel("To:");
  await expect(to).toBeFocused();
  // insertText sends no key events, so the address grows without any key that could end it.
  await page.keyboard.insertText("ann@example.");
  const commit = await compose(page, "co");
  // While text is being composed these keys belong to the input method: Enter and the blank must
  // not finish the address, and Escape must not close the mail.
  for (const key of ["Enter", " ", "Escape"]) await to.dispatchEvent("keydown", { key, isComposing: true });
  await commit();
  await page.keyboard.type("m ");
  await expect(chipsOf(page, "to")).toHaveText(["Aann@example.com"]);

  await textOf(page).fill("不能丢");
  await page.reload();
  await expect(textOf(page)).toHaveText("不能丢");
  // From here saving a draft fails. Both Escape and the button have to ask before the mail is
  // closed, and keeping it must lead back to the text.
  await page.route("**/drafts.create", (route) => route.abort());
  await page.getByLabel("Subject:").fill("周报");
  const question = page.getByRole("alertdialog", { name: "Close without saving?" });
  await page.keyboard.press("Escape");
  await press(question, "Keep writing");
  await press(page, "esc");
  await press(question, "Keep writing");
  await expect(textOf(page)).toBeFocused();

  // Nothing is typed after this, so the draft has to be saved by a new attempt of the client's
  // own.
  await page.unroute("**/drafts.create");
  await expect(composerOf(page)).toContainText("Draft saved");
  await press(page, "Discard draft");
  await press(page.getByRole("alertdialog"), "Discard");
  await expect(page.getByText("Draft discarded")).toBeVisible();
  await expect(composerOf(page)).toBeHidden();
});

test("a reply becomes a forward and back, and Undo returns all of it to its mailbox", async ({
  page,
  backend,
  account,
}) => {
  const address = await receive(backend, account);
  const other = await connectMailbox(backend, account, "other");
  await backend.lever("mail/deliver", {
    user: account.user.id,
    mailbox: other.id,
    subject: "别处的信",
    text: "你好",
  });
  // Begins to record before the client is opened. The list must still be empty after Undo, which
  // shows that the first press of Send never led to a request.
  const sends = callsOf(page, "mail.send");
  await openMailClient(page, backend, account);
  await beginReply(page);
  await page.keyboard.insertText("同意");
  await composerOf(page).locator("[type=file]").setInputFiles(LARGE_FILE);

  async function changeTo(name: string) {
    await press(page, /Change reply type/);
    // The exact name is needed, since "Reply" is also part of "Reply all".
    await page.getByRole("menuitem", { name, exact: true }).click();
  }
  await changeTo("Forward");
  await expect(page.getByLabel("Subject:")).toHaveValue("Fwd: Plan");
  // A forward starts without recipients but takes the original's attachment along. The text and
  // the file that was added belong to both kinds of answer.
  await expect(composerOf(page).locator("[data-recipient]")).toHaveCount(0);
  await expect(composerOf(page)).toContainText("Forwarding:plan.pdf");
  await page.getByLabel("Subject:").fill("请财务看");
  await page.getByLabel("To:").fill("boss@demo.quorvane.test");
  await changeTo("Reply");
  // Forward and reply keep their own heads: the sender of the original is back here, and the next
  // change to Forward brings back the subject and recipient typed for it.
  await expect(chipsOf(page, "to")).toHaveText([/Zhang San/]);
  await changeTo("Forward");
  await expect(page.getByLabel("Subject:")).toHaveValue("请财务看");
  await expect(chipsOf(page, "to")).toHaveText([/boss/]);
  await changeTo("Reply all");
  await expect(composerOf(page)).not.toContainText("Forwarding:");
  await press(page, "Bcc");
  await page.getByLabel("Bcc:").fill("boss@demo.quorvane.test");
  // Cuts the address, types a shorter one and pastes the first over it. One chip with the first
  // address shows that both keys work on the field's own text.
  for (const key of ["a", "x"]) await page.keyboard.press(`ControlOrMeta+${key}`);
  await page.keyboard.type("bos@demo.quorvane.test");
  for (const key of ["a", "v"]) await page.keyboard.press(`ControlOrMeta+${key}`);
  await page.keyboard.press("Enter");
  await expect(chipsOf(page, "bcc")).toHaveText([/boss/]);
  // As a spreadsheet copies a column.
  await page.getByLabel("Bcc:").evaluate((element) => {
    // The browser inserts nothing for an event made by a script, so the addresses can only come
    // from the client's own handling of the paste. The first line repeats a recipient that is
    // already there and must not give a second chip.
    const clipboardData = new DataTransfer();
    clipboardData.setData("text", "boss@demo.quorvane.test\nann@demo.quorvane.test\n");
    element.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  });
  await expect(chipsOf(page, "bcc")).toHaveText([/boss/, /ann/]);

  await page.getByLabel("From:").click();
  // The list opens with its first entry focused, and Escape closes only the list, giving the focus
  // back to the field.
  await expect(page.getByRole("option").first()).toBeFocused();
  await page.keyboard.press("Escape");
  await expect(page.getByLabel("From:")).toBeFocused();
  // The index counts from zero, so this is the third entry. The check below makes sure that it is
  // not the mailbox's main address.
  await page.getByLabel("From:").selectOption({ index: 2 });
  const alias = await page.getByLabel("From:").inputValue();
  expect(alias).not.toBe(address);

  const passFiveSeconds = await holdFiveSeconds(page);
  await press(page, "Send");
  await expect(composerOf(page)).toBeHidden();
  await expect(page.locator("[data-thread-draft]")).toHaveCount(0);
  // Opens a mail of the other mailbox while the reply still waits, so Undo has to find the way
  // back to the reply's own mailbox and thread.
  await threadRows(page).filter({ hasText: "别处的信" }).click();
  await expect(page.locator("#mail-reader")).toContainText("别处的信");
  await press(page, "Undo");

  await expect(textOf(page)).toHaveText("同意");
  await expect(composerOf(page).locator("[data-recipient]")).toContainText([
    "Zhang San",
    "li@demo.quorvane.test",
    "boss@demo.quorvane.test",
    "ann@demo.quorvane.test",
  ]);
  expect(sends).toEqual([]);
  await press(page, "Send");
  await expect(composerOf(page)).toBeHidden();
  // Runs what was held for both presses of Send. A timer cancelled by Undo is still in that list,
  // so exactly one mail also shows that an undone sending does nothing when its time comes.
  await passFiveSeconds();
  await expect(page.getByText("邮件已发送")).toBeVisible();
  // The recipients include those in Bcc. The flag s lets the pattern run across lines from the new
  // text to the quoted original. One attachment is allowed, so the file that came with the forward
  // must be gone after the change back.
  expect(await sentMail(backend, account)).toMatchObject([
    {
      from: { address: alias },
      subject: "Re: Plan",
      inReplyTo: "<plan@example.com>",
      recipients: ["zhang", "li", "boss", "ann"].map((name) => `${name}@demo.quorvane.test`),
      html: expect.stringMatching(/^<p>同意<\/p>.*What do you think/s),
      attachments: [{ filename: "预算.pdf" }],
    },
  ]);
});

test("a failed send is told until the next edit, also beside the saved draft and in a reopened reply", async ({
  page,
  backend,
  account,
}) => {
  await receive(backend, account);
  await openMailClient(page, backend, account);
  // Refuses mails of this user from now on, for the new mail and for the reply below.
  await backend.lever("mail/trouble", { user: account.user.id, failure: "refused" });
  await beginMail(page, "周报");
  await textOf(page).fill("本周完成");
  await press(page, "Send");
  // A new mail that fails stays open with its message. The draft is saved beside it, and that
  // notice must not push the failure out; the first edit does.
  await expect(composerOf(page)).toContainText("This message was not sent.");
  await expect(composerOf(page)).toContainText("Draft saved");
  await textOf(page).press("!");
  await expect(composerOf(page)).not.toContainText("This message was not sent.");
  await press(page, "esc");
  await expect(composerOf(page)).toBeHidden();

  await beginReply(page);
  await textOf(page).fill("同意");
  await sendForGood(page);
  // A reply closes before the sending is decided, so its failure arrives with the composer gone.
  // Reopening has to bring back both the text and the reason.
  await press(page, "Reopen");
  await expect(textOf(page)).toHaveText("同意");
  await expect(composerOf(page)).toContainText("This message was not sent.");
});

test("a closed reply goes on where it stopped, and one that waits is sent when the frame goes", async ({
  page,
  backend,
  account,
}) => {
  await receive(backend, account);
  const frame = await openMailFrame(page);
  await beginReply(frame);
  await composerOf(frame).locator("[type=file]").setInputFiles(LARGE_FILE);
  await textOf(frame).click();
  for (const text of ["第一句", "第一句第二句"]) {
    // The last three signs are the sentence that is new in each round: 第一句, then 第二句. The second
    // lands behind the first only if the reopened reply has its caret at the end.
    await page.keyboard.insertText(text.slice(-3));
    await page.keyboard.press("Escape");
    await expect(composerOf(frame)).toBeHidden();
    // The same button that begins a reply has to continue the one that was closed, not start an
    // empty one.
    await frame.locator("#mail-reader").getByRole("button", { name: "全部回复" }).first().click();
    await expect(textOf(frame)).toHaveText(text);
    await expect(textOf(frame)).toBeFocused();
  }
  await press(frame, "Send");
  await expect(composerOf(frame)).toBeHidden();
  // Leaves while the mail can still be undone, with real timers and no hold. The mail has to go
  // out because the frame goes, so the result is polled for.
  await page.getByRole("link", { name: "待办" }).first().click();
  await expect
    .poll(() => sentMail(backend, account))
    .toMatchObject([
      {
        html: expect.stringContaining("第一句第二句"),
        attachments: [{ filename: "预算.pdf", size: 200_000 }],
      },
    ]);
});

// Two cases in one test body. answered lists who is in To before anything is typed: nobody for a
// forward, the sender of the original for a reply. The addresses in halfTyped have no complete
// domain, once bare and once behind a name with an open bracket.
for (const { answer, subject, halfTyped, answered, attachments } of [
  {
    answer: "转发",
    subject: "Fwd: Plan",
    halfTyped: "li@demo",
    answered: [],
    attachments: [{ filename: "plan.pdf" }],
  },
  {
    answer: "回复",
    subject: "Re: Plan",
    halfTyped: "李雷 <li@demo",
    answered: [{ name: "Zhang San", address: "zhang@demo.quorvane.test" }],
    attachments: [],
  },
])
  test(`"${subject}" that is continued from the drafts has its original, names and a half typed address`, async ({
    page,
    backend,
    account,
  }) => {
    await receive(backend, account);
    const frame = await openMailFrame(page);
    await threadRows(frame).filter({ hasText: "Plan" }).click();
    // Restricted to a message in the reader, because a click needs exactly one match and buttons
    // of the same name can stand elsewhere.
    await press(frame.locator("#mail-reader [id^=mail-]"), answer);
    await frame.getByLabel("To:").fill("王敏 <wang@demo.quorvane.test>");
    // Enter ends this address and makes it a chip. The next one is left unfinished in the field.
    await page.keyboard.press("Enter");
    await frame.getByLabel("To:").fill(halfTyped);
    await textOf(frame).fill("请看");
    await page.keyboard.press("Escape");
    await expect(composerOf(frame)).toBeHidden();

    await frame.getByText("所有草稿箱").click();
    await frame.getByText(subject).click();
    await expect(textOf(frame)).toHaveText("请看");
    // The unfinished address must come back as text in the field, with its name and open bracket,
    // so that it can be completed or replaced.
    await expect(frame.getByLabel("To:")).toHaveValue(halfTyped);
    await frame.getByLabel("To:").fill("li@demo.quorvane.test");
    await press(frame, "Send");
    await expect(composerOf(frame)).toBeHidden();
    await page.getByRole("link", { name: "待办" }).first().click();
    // The sequence in To is that of entry: the answered sender, the finished address with its
    // name, and the one that replaced the half. An empty attachments array demands that the reply
    // carries none.
    await expect
      .poll(() => sentMail(backend, account))
      .toMatchObject([
        {
          html: expect.stringMatching(/请看.*What do you think/s),
          to: [
            ...answered,
            { name: "王敏", address: "wang@demo.quorvane.test" },
            { name: "", address: "li@demo.quorvane.test" },
          ],
          attachments,
        },
      ]);
  });

test("a reply is not disturbed by new mail in its thread, nor by another window's mailbox", async ({
  page,
  backend,
  account,
}) => {
  const address = await receive(backend, account, "writer+work@demo.quorvane.test");
  const other = await connectMailbox(backend, account, "other");
  await openMailClient(page, backend, account);
  // Holds the answer about the aliases until the test gives it. The resolver is set at once by the
  // promise, and requests after the release are no longer delayed.
  let giveAliases = () => {};
  const given = new Promise<void>((resolve) => {
    giveAliases = resolve;
  });
  await page.route("**/mail.getEmailAliases", (route) => given.then(() => route.continue()));
  await beginReply(page);
  // While the aliases are unknown, the address that the mail was sent to counts as another
  // person's and gets a chip. Once they arrive it is recognised as the user's own and has to go.
  await expect(chipsOf(page, "to")).toHaveText([/Zhang San/, /writer\+work/]);
  giveAliases();
  await expect(chipsOf(page, "to")).toHaveText([/Zhang San/]);
  await page.keyboard.insertText("我同意");
  // Puts the caret behind 我. The sign typed after the new mail has arrived must stand there, which
  // gives 我不同意 and shows that neither focus nor caret has moved.
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.press("ArrowLeft");

  const data = { json: { connectionId: String(other.id) } };
  await page.request.post("/ferrow/api/trpc/connections.setDefault", { data });
  const raw =
    "From: li@demo.quorvane.test\r\nSubject: Re: Plan\r\nIn-Reply-To: <plan@example.com>\r\n\r\nMe too";
  await backend.lever("mail/deliver", { user: account.user.id, raw });
  // The new mail must be visible in the thread before the typing goes on, or it could arrive too
  // late to disturb anything.
  await expect(page.locator("#mail-reader")).toContainText("Me too");
  await page.keyboard.insertText("不");
  await expect(textOf(page)).toHaveText("我不同意");

  await sendForGood(page);
  // The sender is the alias and not the new default mailbox, and the mail answers the first
  // message although a later one stands in the thread.
  await expect
    .poll(() => sentMail(backend, account))
    .toMatchObject([{ from: { address }, inReplyTo: "<plan@example.com>" }]);
});

test("an address that is typed before the new mail has opened keeps its first letters", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  // Resolves with the route itself, so the test decides when the composer's code arrives. It
  // applies to one request; later loads, such as that of the reload, are not held.
  const code = new Promise<Route>((resolve) => page.route("**/CreateEmail*", resolve, { times: 1 }));
  await openMailClient(page, backend, account);
  // The one row shows that the list is there and the client is ready to hear the key.
  await expect(threadRows(page)).toHaveCount(1);
  await page.keyboard.press("c");
  // Typed while the code for the composer is still held. The letters have to be kept and handed to
  // the field once it exists: one finished address and one half.
  await page.keyboard.type("ann@demo.quorvane.test bob@demo");
  await (await code).continue();
  await expect(chipsOf(page, "to")).toHaveText(["Aann@demo.quorvane.test"]);
  // Goes on where the kept letters end, and the blank finishes the second address.
  await page.keyboard.type(".quorvane.test ");
  await expect(chipsOf(page, "to")).toHaveText([/ann@/, "Bbob@demo.quorvane.test"]);

  // A head alone is a draft too, down to the half of an address.
  await page.keyboard.type("li@demo");
  await page.reload();
  await expect(page.getByLabel("To:")).toHaveValue("li@demo");
  await expect(chipsOf(page, "to")).toHaveCount(2);
});

/** Each has signs that an editor could take for emoji, formatting or a list. */
const ORDINARY_LINES = [
  "Windows XP 3",
  "8) eight",
  "on D: drive",
  "80 km :/ h",
  "库存 <3 件",
  "10:30:15 到 1:100:2",
  "fe80::1:ab:cd 的 key:id:3",
  "2 * 3 * 4 = 24",
  "a == b && c == d",
  "好的 ~~谢谢~~ 再见",
  "尾号 **88 和 **99 的卡",
  "def __init__ and _id_ 。",
  "2024. 12. 5 见",
  "+ 5 元",
  "------ 原始邮件 ------",
  "readme.md 和 main.py 。",
];

test("a press that leaves a half-typed address for the text writes where it was aimed", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  // On a window this narrow the two long addresses take a line more as chips, which moves the
  // text.
  await page.setViewportSize({ width: 390, height: 844 });
  await openMailClient(page, backend, account, "/mail/inbox?isComposeOpen=true");
  await textOf(page).click();
  // Enter is a real key press and starts a paragraph; the signs are inserted without key events.
  // The result is three paragraphs, the second of which is aimed at below.
  for (const key of ["甲", "Enter", "乙", "Enter", "丙"])
    await (key === "Enter" ? page.keyboard.press(key) : page.keyboard.insertText(key));
  await page.getByLabel("To:").click();
  // As chips they need a line more, and the text moves under the press.
  await page.keyboard.type("yi.with.a.long.name@example.com er.with.a.long.name@example.com");
  // Aims at the second paragraph while the two addresses are still plain text in the field. Their
  // change into chips moves the paragraph away from where the press began, and the caret has to
  // end up in it nevertheless.
  await slip(handsOfRunner(page), ".composer-text > :nth-child(2)");
  await page.keyboard.type("x");
  await expect(textOf(page).locator("p")).toHaveText(["甲", "乙x", "丙"]);
});

test("ordinary text stays as it is typed, and a link is no longer than its address", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  await openMailClient(page, backend, account);
  await beginMail(page, "");
  const text = textOf(page);
  // From here on the table of emoji is there, and nothing is replaced late.
  await text.pressSequentially(":) ");
  await expect(text).toHaveText("🙂 ");
  // The line feed in front leaves the paragraph with the emoji, and each further one starts a new
  // paragraph, so every line has to be found again as a paragraph of its own.
  await text.pressSequentially(`\n${ORDINARY_LINES.join("\n")}`);
  await expect(text.locator("p")).toHaveText(["🙂 ", ...ORDINARY_LINES]);
  // Nothing but paragraphs may be there: no list from "8) ", no bold text from "**" and no link
  // from readme.md or main.py, whose endings are also country domains.
  await expect(text.locator("*:not(p)")).toHaveCount(0);
  // The subject replaces :wave: but must leave :100: and :id: alone, although they stand between
  // colons too.
  await page.getByLabel("Subject:").pressSequentially("1:100:2 key:id:3 :wave: ");
  await expect(page.getByLabel("Subject:")).toHaveValue("1:100:2 key:id:3 👋 ");

  await text.press("ControlOrMeta+End");
  await text.pressSequentially(
    "\n见 https://example.com/a。访问example.com或www.example.dev，或写信给ann@example.com。",
  );
  const links = () =>
    text.locator("a").evaluateAll((all) => all.map((link) => [link.textContent, link.getAttribute("href")]));
  expect(await links()).toEqual([
    ["https://example.com/a", "https://example.com/a"],
    ["example.com", "http://example.com"],
    ["www.example.dev", "http://www.example.dev"],
    ["ann@example.com", "mailto:ann@example.com"],
  ]);
  // Behind a finished one goes the sentence on, also while an input method still shows Latin letters.
  await text.press("ControlOrMeta+End");
  await text.pressSequentially("https://example.com/b ");
  // Takes the blank away again, so the caret stands directly at the end of the finished link,
  // where new letters could be drawn into it.
  await text.press("Backspace");
  await compose(page, "qingkan");
  // Replaces the Latin letters of the running composition and then calls the returned function,
  // which commits them.
  await (await compose(page, "请看"))();
  await text.pressSequentially(" 好");
  expect((await links()).at(-1)).toEqual(["https://example.com/b", "https://example.com/b"]);
  // A link that is written anew leads where it says.
  await text.locator("a").first().click();
  await text.press("Home");
  for (const _ of "见 https://") await text.press("ArrowRight");
  await text.pressSequentially("www.");
  await text.press("End");
  await text.pressSequentially(" 好");
  // The visible text has changed, so the old target may no longer be in any link.
  expect((await links()).map(([, address]) => address)).not.toContain("https://example.com/a");
});

test("what is typed comes back from the draft and reaches its reader whole, with HTML and without", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  await openMailClient(page, backend, account);
  await beginMail(page, "周报");
  const text = textOf(page);
  // "1. " begins a numbered list and "[] " a list with boxes. A single line feed gives the next
  // entry without its sign being typed, and an empty entry leaves the list.
  await text.pressSequentially("张总：\n\n  本周  如下\n1. 报价\n合同\n\n[] 发票\n回款\n\n");
  await text.getByRole("checkbox").last().check();
  await text.press("ControlOrMeta+End");
  await text.pressSequentially("**谢谢**\n\n");
  // An editor may keep doubled blanks as no-break spaces. They are made equal here, so that the
  // texts before and after the reload can be compared.
  const shown = async () =>
    (await text.locator("p").allTextContents()).map((line) => line.replaceAll("\u00a0", " "));
  const typed = await shown();
  await page.reload();
  await expect(text.getByRole("checkbox")).toHaveCount(2);
  expect(await shown()).toEqual(typed);
  await expect(text.getByRole("checkbox").last()).toBeChecked();

  // Catches the one sending and keeps it waiting, so the state of the composer during it can be
  // looked at.
  const sending = new Promise<Route>((resolve) => page.route("**/mail.send", resolve, { times: 1 }));
  await press(page, "Send");
  const request = await sending;
  // What is typed now would not be in it.
  await expect(page.getByLabel("Subject:")).toBeDisabled();
  await request.continue();
  await expect(composerOf(page)).toBeHidden();
  const [sent] = (await sentMail(backend, account)) as { html: string; text: string }[];
  // The version without HTML has to keep the doubled blanks, number the entries and show each box
  // as a sign, checked or not. The asterisks around the last word must not be left over.
  expect(sent?.text).toMatch(
    /^张总：\n\n {2}本周 {2}如下\n1\. 报价\n2\. 合同\n☐ 发票\n☑ 回款\n\n谢谢\n\n\nSent via/,
  );
  const reader = page.locator("#mail-reader");
  await page.getByRole("button", { name: "所有已发送", exact: true }).click();
  await threadRows(page).first().click();
  await expect(reader.locator("li")).toHaveText(["报价", "合同", "☐ 发票", "☑ 回款"]);
  const blankLine = reader.getByText("张总：").locator("xpath=following-sibling::p[1]");
  // A paragraph without content collapses to no height in a browser. More than ten pixels means
  // that the empty line is still seen by the reader.
  expect((await blankLine.boundingBox())?.height).toBeGreaterThan(10);
});

test("a draft of another program that nobody touches goes out as it was written there", async ({
  page,
  backend,
  account,
}) => {
  const { address } = await connectMailbox(backend, account, "writer");
  const html =
    '<div>Hello</div><div><br></div><table><tr><td style="color:red">1</td><td>2</td></tr></table>';
  // The second address is written with mailto: inside its brackets, as some programs do. The mail
  // that goes out must have the bare address and the name.
  const to = "li@demo.quorvane.test, Han Mei <mailto:han@demo.quorvane.test>";
  const head = `From: ${address}\r\nTo: ${to}\r\nSubject: Plan\r\nContent-Type: text/html`;
  const raw = `${head}\r\n\r\n${html}`;
  await backend.lever("mail/deliver", { user: account.user.id, folder: "drafts", raw });
  await openMailClient(page, backend, account, "/mail/draft");
  await page.locator("#mail-list").getByRole("button", { name: /Plan/ }).click();
  // The editor shows the table as one line of text. The check on the sent mail below wants the
  // original HTML with its table and colour, so merely opening and sending must not write the
  // editor's version.
  await expect(textOf(page).locator("p")).toHaveText(["Hello", "", /^1\s2$/]);
  await press(page, "Send");
  await expect(composerOf(page)).toBeHidden();
  expect(await sentMail(backend, account)).toMatchObject([
    {
      html: expect.stringContaining(html),
      to: [{ address: "li@demo.quorvane.test" }, { name: "Han Mei", address: "han@demo.quorvane.test" }],
    },
  ]);
});

test("of a reply that was begun in another program the quote is left out, but not the answers written into it", async ({
  page,
  backend,
  account,
}) => {
  const address = await receive(backend, account);
  const quote = (text: string) => `<blockquote class="gmail_quote">${text}</blockquote>`;
  const heading = '<div class="gmail_attr">Zhang San wrote:</div>';
  // In the first case the whole quote is hidden. In the second an answer stands between two
  // quotes, so hiding them would tear it from what it answers, and everything is shown.
  for (const [quoted, shown] of [
    [quote("What do you<br>think?"), /^Hello$/],
    [`${quote("What do")}<div>We think</div>${quote("you think?")}`, /^Hello.*We think.*you think\?$/],
  ] as const) {
    const html = `<div>Hello</div><div class="gmail_quote">${heading}${quoted}</div>`;
    await continueReply(page, backend, account, address, html);
    await expect(textOf(page)).toHaveText(shown);
    // Each round delivers a draft of its own into the same thread, so the last one has to be gone
    // before the next is opened.
    await press(page, "Discard draft");
    await press(page.getByRole("alertdialog"), "Discard");
    await expect(composerOf(page)).toBeHidden();
  }
});

test("a reply that another program began, and that nobody touches, goes out as it was written there", async ({
  page,
  backend,
  account,
}) => {
  const address = await receive(backend, account);
  const html = '<div style="color:red">Hello</div><ul><li>one</li></ul>';
  await continueReply(page, backend, account, address, html);
  // Having the focus does not count as touching: the list and the colour still have to go out
  // unchanged.
  await expect(textOf(page)).toBeFocused();
  await sendForGood(page);
  await expect
    .poll(() => sentMail(backend, account))
    .toMatchObject([{ html: expect.stringContaining(html) }]);
});

test.describe("on Android", () => {
  // Changes only what the browser says of itself, which is enough for code that decides by this
  // text; the engine stays the same.
  test.use({ userAgent: "Mozilla/5.0 (Linux; Android 16) Chrome/140.0.0.0 Mobile Safari/537.36" });
  // Each pair has the end of the other program's draft and the HTML that must be there after
  // typing. The text has to go on in the last paragraph or list entry, or into a new paragraph
  // behind a picture.
  for (const [end, written] of [
    ["<p>one</p>", "<p>one more</p>"],
    ["<ul><li>one</li></ul>", "<li><p>one more</p></li>"],
    [`<img src="data:image/gif;base64,${GIF.toString("base64")}">`, "<p> more</p>"],
  ] as const)
    test(`a reply that another program ended with ${end.slice(0, 4)} can be written on`, async ({
      page,
      backend,
      account,
    }) => {
      const address = await receive(backend, account);
      await continueReply(page, backend, account, address, `<p>Hello</p>${end}`);
      await expect(textOf(page)).toBeFocused();
      // Typed without a click, so the caret has to stand at the end of the draft from the start.
      await page.keyboard.type(" more");
      await expect.poll(() => textOf(page).innerHTML()).toContain(written);
      // ProseMirror places helper images of its own beside some content, and these are not
      // counted. The picture of the draft must be there exactly once.
      await expect(textOf(page).locator("img:not(.ProseMirror-separator)")).toHaveCount(
        end.startsWith("<img") ? 1 : 0,
      );
    });
});

test("copied pictures of one's own go with the mail, and what is typed on stands below them", async ({
  page,
  backend,
  account,
}) => {
  const { address } = await connectMailbox(backend, account, "writer");
  const raw = [
    `From: zhang@demo.quorvane.test\nTo: ${address}\nSubject: Plan\nMessage-ID: <plan@example.com>`,
    'Content-Type: multipart/related; boundary=b\n\n--b\nContent-Type: text/html\n\n<img src="cid:plan@x" alt="plan">',
    // A stranger names a picture that only this reader has.
    `<img src="${backend.origin}/ferrow/api/pictures/1/plan%40x" alt="private">\n--b`,
    `Content-Type: image/gif\nContent-ID: <plan@x>\nContent-Transfer-Encoding: base64\n\n${GIF.toString("base64")}\n--b--\n`,
  ].join("\n");
  // The message was put together with plain line feeds and gets its CRLF here, in one place.
  await backend.lever("mail/deliver", { user: account.user.id, raw: raw.replaceAll("\n", "\r\n") });
  await openMailClient(page, backend, account, "/mail/inbox");
  await threadRows(page).filter({ hasText: "Plan" }).click();
  const shown = await page.locator("#mail-reader").getByAltText("plan").getAttribute("src");
  // The address in the mail points at the server that holds the reader's own pictures. It has to
  // lose its src, while the picture that the mail itself carries is shown.
  await expect(page.locator("#mail-reader").getByAltText("private")).not.toHaveAttribute("src");
  await page.locator("#mail-reader").getByRole("button", { name: "回复", exact: true }).first().click();
  const text = textOf(page);
  const paste = (html: string, file?: string) =>
    text.evaluate(
      (element, { html, file }) => {
        const clipboardData = new DataTransfer();
        if (html) clipboardData.setData("text/html", html);
        // atob gives a string with one sign per byte, which is turned back into bytes here.
        // Without a file the value stays undefined and only the HTML is pasted.
        const bytes = file && Uint8Array.from(atob(file), (sign) => sign.charCodeAt(0));
        if (bytes) clipboardData.items.add(new File([bytes], "截图.gif", { type: "image/gif" }));
        element.dispatchEvent(
          new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
        );
      },
      { html, file },
    );

  await text.pressSequentially("图");
  // As a browser writes it, and as an editor does.
  await paste(`<p>一<img src="${backend.origin}${shown}"></p>`);
  await page.keyboard.insertText("二");
  // HTML and a file describe the same picture in this paste. It must be inserted once, which the
  // count of three after three pastes confirms.
  await paste(`<img src="${shown}">`, GIF.toString("base64"));
  await page.keyboard.insertText("三");
  await paste("", GIF.toString("base64"));
  await expect(text.locator("img")).toHaveCount(3);
  await page.keyboard.insertText("四");
  // The first picture lies on another site and keeps its address. The other two, one that cannot
  // be found and one without a source, must not be in the mail.
  await paste('<img src="https://elsewhere.test/a.png"><img src="/gone.png"><img alt="">');
  // At once: the mail waits for its pictures.
  await text.press("ControlOrMeta+Enter");
  await expect(composerOf(page)).toBeHidden();
  // Leaves right after the composer has closed. The reply is then sent because the page goes,
  // without waiting for the time of Undo.
  await page.goto("about:blank");
  await expect.poll(() => sentMail(backend, account)).toHaveLength(1);
  const [sent] = (await sentMail(backend, account)) as { html: string }[];
  // Cuts off the quoted original, then removes the signature and every tag except pictures, so
  // that text and pictures remain in sequence.
  const written = sent?.html.split("<br><div")[0]?.replace(/<(?!img)[^>]*>|Sent via.*/g, "");
  // Shortens a carried picture to [cid:], since its id cannot be foreseen, and one from another
  // site to its address. A picture with any other source keeps its whole tag and makes the
  // comparison fail.
  expect(written?.replace(/<img src="(cid:|https:..[^"]*)[^>]*>/g, "[$1]")).toBe(
    "图一[cid:]二[cid:]三[cid:]四[https://elsewhere.test/a.png]",
  );
});

test("a new mail says from which mailbox it leaves, and goes along with its draft to another", async ({
  page,
  backend,
  account,
}) => {
  const own = await connectMailbox(backend, account, "private");
  const company = await connectMailbox(backend, account, "company");
  await openMailClient(page, backend, account);
  await beginMail(page, "报价");
  const from = page.getByLabel("From:");
  // The composer has to name a sender before one is chosen.
  await expect(from).not.toHaveValue("");
  await from.selectOption(own.address);
  await page.getByLabel("Subject:").press("Tab");
  await page.keyboard.insertText("请看附件里的报价");
  await composerOf(page).locator("[type=file]").setInputFiles(LARGE_FILE);
  await expect(composerOf(page)).toContainText("Draft saved");
  // Changes the mailbox of a draft that is already saved, with a text and a file. After the reload
  // both the choice and the text have to be there.
  await from.selectOption(company.address);
  await expect(composerOf(page)).toContainText("Draft saved");
  await page.reload();
  await expect(from).toHaveValue(company.address);
  await expect(textOf(page)).toHaveText("请看附件里的报价");
  // Also before the choice is saved.
  for (const { address } of [own, company]) {
    // Reloads directly after the choice, without waiting for a save, once in each direction.
    await from.selectOption(address);
    await page.reload();
    await expect(from).toHaveValue(address);
    await expect(textOf(page)).toHaveText("请看附件里的报价");
  }
  // From anywhere in the composer, and once however long they are held.
  await page.getByLabel("Subject:").focus();
  await page.keyboard.down("ControlOrMeta");
  // Pressed again without being released, as a key that is held repeats itself. One mail may come
  // of it, which the array with a single entry checks.
  for (const _ of [1, 2, 3]) await page.keyboard.down("Enter");
  await expect(composerOf(page)).toBeHidden();
  expect(await sentMail(backend, account)).toMatchObject([
    { from: { address: company.address }, subject: "报价", attachments: [{ filename: "预算.pdf" }] },
  ]);
  await openMailClient(page, backend, account, "/mail/draft");
  // An empty count would also be true of a page that has not loaded, so the list itself is awaited
  // first.
  await expect(page.locator("#mail-list")).toBeVisible();
  await expect(threadRows(page)).toHaveCount(0);
});

test("who presses the list of senders types on in the text, and who comes by keys stays in it", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "private");
  const company = await connectMailbox(backend, account, "company");
  await openMailClient(page, backend, account);
  await beginMail(page, "报价");
  const from = page.getByLabel("From:");
  // Opens the list by mouse, moves in it by keys and takes the entry with Enter. Called without
  // keys it takes the entry that is already chosen.
  async function choose(...keys: string[]) {
    await from.click();
    for (const key of [...keys, "Enter"]) await page.keyboard.press(key);
  }
  await choose("ArrowDown", "ArrowDown");
  await expect(from).toHaveValue(company.address);
  await page.keyboard.press("Tab");
  await page.keyboard.type(" Hi");
  await choose("ArrowDown");
  // Undoes the step before, so the sender is the company again. The letters typed next have to go
  // straight into the text behind " Hi", with no click or Tab between.
  await choose("ArrowUp");
  await page.keyboard.type(", Ann");
  await expect(textOf(page)).toHaveText(" Hi, Ann");
  await choose();
  // Browsers report keys that an input method handles in this way. The list of senders must not
  // react, neither by taking the focus nor by changing its value.
  await from.dispatchEvent("keydown", { key: "Process", keyCode: 229 });
  await expect(textOf(page)).toBeFocused();
  await expect(from).toHaveValue(company.address);

  // The button that would write the subject anew is passed over, but for who goes back to it.
  await page.getByLabel("Subject:").click();
  await page.keyboard.press("Tab");
  await expect(textOf(page)).toBeFocused();
  await page.keyboard.press("Shift+Tab");
  await expect(page.getByRole("button", { name: "Generate subject" })).toBeFocused();

  const remove = page.getByRole("button", { name: "Remove 李安" });
  await remove.focus();
  await page.keyboard.press("Shift+Tab");
  // The field was reached with Shift+Tab this time, so a letter must leave the focus in it. With
  // no field focused, the same key opens a new mail.
  await page.keyboard.press("c");
  await expect(from).toBeFocused();
  await page.keyboard.press("Tab");
  await expect(remove).toBeFocused();
});

const listedDraft = (page: Page) => page.locator("#mail-list").getByRole("button", { name: /报价/ });

/** A draft that is being written in one window, and open in a second one. */
async function openInTwoWindows(page: Page, backend: Backend, account: Account) {
  await connectMailbox(backend, account, "writer");
  await openMailClient(page, backend, account, "/mail/draft");
  await beginMail(page, "报价");
  await textOf(page).fill("报价如下");
  // The second window finds the draft in its list, so it has to be saved before that window opens.
  await expect(composerOf(page)).toContainText("Draft saved");
  const other = await page.context().newPage();
  await openMailClient(other, backend, account, "/mail/draft");
  await listedDraft(other).click();
  await expect(textOf(other)).toHaveText("报价如下");
  return other;
}

test("a reload goes on with its own text, and not with what another window has left of the same draft", async ({
  page,
  backend,
  account,
}) => {
  const other = await openInTwoWindows(page, backend, account);

  // Listens before the text is changed, or a quick answer could be missed.
  const saved = page.waitForResponse(/drafts\.create/);
  await textOf(page).fill("报价如下，含税");
  await saved;
  // This window still builds on the draft as it was before the first one saved. Its text must not
  // overwrite the newer one, so two entries are expected in the list after it has closed.
  await textOf(other).fill("报价如下，不含税");
  await other.close();
  await expect(page.locator("#mail-list").getByText("报价")).toHaveCount(2);
  await page.reload();
  await expect(textOf(page)).toHaveText("报价如下，含税");
});

test("who discards a draft keeps what another window has written into it since", async ({
  page,
  backend,
  account,
}) => {
  const other = await openInTwoWindows(page, backend, account);
  const saved = other.waitForResponse(/drafts\.create/);
  await textOf(other).fill("报价如下，含税");
  // The other window's text has reached the server before it closes, so the draft there is newer
  // than what the first window shows.
  await saved;
  await other.close();

  async function discard() {
    await press(composerOf(page), "Discard draft");
    await press(page.getByRole("alertdialog"), "Discard");
    await expect(composerOf(page)).toBeHidden();
  }
  await discard();
  // Discarding applies to the version that this window knows. The newer one stays and is opened
  // from the list; discarded from there, with its content seen, it goes for good.
  await expect(page.getByText("That version is kept.")).toBeVisible();
  await listedDraft(page).click();
  await expect(textOf(page)).toHaveText("报价如下，含税");
  await discard();
  await expect(listedDraft(page)).toHaveCount(0);
});

test("the keys send with an address that is still being typed, and after a file was attached", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  await openMailClient(page, backend, account);
  await press(page, "写邮件");
  await page.getByLabel("Subject:").fill("报价");
  // The chooser can open as soon as the button is pressed, so the wait for it begins first.
  const choosing = page.waitForEvent("filechooser");
  await press(page, "Attach files");
  await (await choosing).setFiles(LARGE_FILE);
  // The keys have to work right after the file was chosen, without a click into a field. The
  // missing recipient in the answer shows that they reached the composer.
  await page.keyboard.press("ControlOrMeta+Enter");
  await expect(page.getByText("Add at least one recipient")).toBeVisible();
  await page.getByLabel("To:").fill("ann@demo.quorvane.test");
  // The address has no blank or Enter behind it. Sending has to take it over as a recipient by
  // itself.
  await page.getByLabel("To:").press("ControlOrMeta+Enter");
  await expect(composerOf(page)).toBeHidden();
  expect(await sentMail(backend, account)).toHaveLength(1);
});

test("a photo that was attached in its original size keeps it when its draft is continued", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  await openMailClient(page, backend, account);
  await beginMail(page, "照片");
  await textOf(page).fill("见图");
  const attach = async (name: string, mimeType: string, buffer: Buffer) =>
    composerOf(page).locator("[type=file]").setInputFiles({ name, mimeType, buffer });
  // The browser would write it in other bytes.
  const photo = Buffer.from(
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
    "base64",
  );
  await attach("照片.png", "image/png", photo);
  await press(page, "View 1 attached file");
  await page.getByRole("radio", { name: "原始" }).check();
  // The first press closes the attachments and the second the composer.
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await expect(composerOf(page)).toBeHidden();

  // Loads the client anew, so the choice of the original size can come only from the stored draft.
  await page.goto("/ferrow/mail/draft");
  await page.locator("#mail-list").getByRole("button", { name: /照片/ }).click();
  await attach("动图.gif", "image/gif", GIF);
  await press(page, "View 2 attached files");
  // A second picture has been added since; the choice must still hold for the mail.
  await expect(page.getByRole("radio", { name: "原始" })).toBeChecked();
  await page.keyboard.press("Escape");
  await press(page, "Send");
  await expect(composerOf(page)).toBeHidden();
  // An unchanged length means that the picture was not written anew by the browser on its way.
  expect(await sentMail(backend, account)).toMatchObject([
    { attachments: [{ filename: "照片.png", size: photo.length }, { filename: "动图.gif" }] },
  ]);
});

test("the editor's own keys and drops, a template, and the AI's suggestion", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "writer");
  await openMailClient(page, backend, account);
  await beginMail(page, "你好 :wave:");
  await expect(page.getByLabel("Subject:")).toHaveValue("你好 👋");
  const text = textOf(page);
  // "best r" is completed to "best regards," by Tab, which therefore does not leave the text here.
  await text.pressSequentially("best r");
  await text.press("Tab");
  await text.pressSequentially("\nexample.com next ==mark== :) ");
  // Paragraphs follow each other without a sign between them in this text, so "example.com" stands
  // directly behind the comma.
  await expect(text).toHaveText("best regards,example.com next mark 🙂 ");
  await expect(text.locator("a, mark")).toHaveText(["example.com", "mark"]);
  await text.press("Enter");
  await text.evaluate((element) => {
    const clipboardData = new DataTransfer();
    // Cells with one line each are joined by blanks into one line per row, whether or not they
    // hold a paragraph. The last row has several paragraphs in a cell, and there each stays by
    // itself.
    const rows = [
      // As a spreadsheet has its cells, and as a word processor.
      "<td>甲</td><td>100</td>",
      "<td>\n<p>乙</p>\n</td><td><p>200</p></td>",
      "<td><span>29日</span> <b>10:00</b></td><td>丙</td>",
      // As a newsletter has its columns.
      "<td><p>文章一</p><p>会议</p></td><td><p>文章二</p><p>周报</p></td>",
    ];
    clipboardData.setData("text/html", `<table>${rows.map((row) => `<tr>${row}</tr>`).join("")}</table>`);
    element.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  });
  // The expected lines have to occur in this sequence among the paragraphs; those written earlier
  // may stand before them.
  await expect(text.locator("p")).toContainText([
    "甲 100",
    "乙 200",
    "29日 10:00 丙",
    "文章一",
    "会议",
    "文章二",
    "周报",
  ]);

  for (const [name, type] of [
    ["图.gif", "image/gif"],
    ["表.pdf", "application/pdf"],
  ] as const) {
    await text.evaluate(
      (element, { name, type, bytes }) => {
        const dataTransfer = new DataTransfer();
        // The bytes arrive as a plain array of numbers, because a Buffer cannot be handed to the
        // page as it is. Both files have the same content and differ in name and type.
        dataTransfer.items.add(new File([new Uint8Array(bytes)], name, { type }));
        // The point of the drop lies a little inside the text, so that a position in the editor
        // can be found for it.
        const { x, y } = element.getBoundingClientRect();
        element.dispatchEvent(
          new DragEvent("drop", {
            dataTransfer,
            clientX: x + 20,
            clientY: y + 20,
            bubbles: true,
            cancelable: true,
          }),
        );
      },
      { name, type, bytes: [...GIF] },
    );
  }
  // The picture goes into the text, and the other file becomes an attachment; the count of one
  // below shows that the picture is not listed as well.
  await expect(text.locator("img[src*='.gif?user=']")).toHaveCount(1);
  await expect(page.getByRole("button", { name: "View 1 attached file" })).toBeVisible();

  // Three ways out of the naming of a template, each of which has to give the focus back to the
  // text. Only the last stores it, and applyTemplate, whose click needs a single match, would fail
  // if the others had done so too.
  for (const way of ["Escape", "Cancel", "Save"]) {
    await press(page, "Templates");
    await page.getByRole("menuitem", { name: "Save current as template" }).click();
    await page.getByPlaceholder("Template name").fill("Greeting");
    await (way === "Escape" ? page.keyboard.press(way) : press(page, way));
    await expect(text).toBeFocused();
  }
  await press(page, "esc");
  await expect(composerOf(page)).toBeHidden();

  async function applyTemplate() {
    await press(page, "Templates");
    await page.getByRole("menuitem", { name: "Use template" }).click();
    // Written in capitals to show that the search does not go by case.
    await page.getByPlaceholder("Search...").fill("GREET");
    await page.getByRole("menuitem", { name: "Greeting", exact: true }).click();
  }
  await press(page, "写邮件");
  // The mail is still empty, so the template is applied without a question and brings its
  // recipient along.
  await applyTemplate();
  await expect(chipsOf(page, "to")).toContainText(["李安"]);
  await text.fill("自己写的");
  // Has to be waiting before the template is applied: the browser's dialog stops the page until it
  // is answered. Dismissing it must leave the user's own text as it is.
  const asked = page.waitForEvent("dialog").then((dialog) => dialog.dismiss());
  await applyTemplate();
  await asked;
  await expect(text).toHaveText("自己写的");
  // On its first button, a blank of whoever goes on writing would press that.
  const suggestion = page.getByRole("dialog", { name: "AI suggestion" });
  for (const way of ["Escape", "Reject"]) {
    await press(page, "Generate");
    await expect(suggestion).toBeFocused();
    await (way === "Escape" ? page.keyboard.press(way) : press(page, way));
    await expect(text).toBeFocused();
  }
  // Keeps the answer back until the user has gone to another field. The suggestion that arrives
  // late may be shown but must not take the focus from the subject.
  const answer = new Promise<Route>((resolve) => page.route("**/ai.compose*", resolve, { times: 1 }));
  await press(page, "Generate");
  await page.getByLabel("Subject:").click();
  await (await answer).continue();
  await expect(suggestion).toContainText("【演示】");
  await expect(page.getByLabel("Subject:")).toBeFocused();
  await press(page, "Accept");
  await expect(text).toContainText("您好");
  // The marker is part of what the suggestion shows, but must not get into the mail when it is
  // accepted.
  await expect(text).not.toContainText("【演示】");
});
