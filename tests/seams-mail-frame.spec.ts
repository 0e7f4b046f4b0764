/*
 * Checks the places where the app and the mail client in its frame meet: keyboard focus, sessions,
 * sign-out, updates, the browser's history and memory. Each test connects a mailbox for its
 * account, opens the frame and then acts on either side, since many of the rules are about what
 * one side must not do to the other. `receive`, `signIn` and `signOut` are the steps from which
 * the tests are built. In the tests with several tabs these share one browser context, and with it
 * cookies and local storage, so what one tab does reaches the others.
 */
import type { Locator, Page } from "@playwright/test";
import type { Account, Backend } from "./support/backend";
import { expect, register, signedInState, test } from "./support/test";
import { tryAgain } from "./support/tryAgain";
import { connectMailbox, openMailFrame, threadRows } from "./support/webmail";

/**
 * The frame is looked up again with each use, so the result still holds after the mail client has
 * been left and opened anew.
 */
const frameOf = (page: Page) => page.getByTitle("邮箱功能").contentFrame();

/**
 * A connected mailbox already holds one mail. After this call the list therefore has two threads,
 * with the new one on top.
 */
async function receive(backend: Backend, account: Account, subject: string) {
  await connectMailbox(backend, account, "own");
  await backend.lever("mail/deliver", { user: account.user.id, subject, text: "请查收" });
}

async function signIn(page: Page, { user, password }: Account, remember = true) {
  await page.getByLabel("用户名").fill(user.username);
  await page.getByLabel("密码").fill(password);
  // The box is set either way and not just ticked, so the outcome does not depend on what the form
  // remembers.
  await page.getByLabel("记住账号").setChecked(remember);
  await page.getByRole("button", { name: "登录" }).click();
  await expect(page.getByRole("complementary", { name: "侧边栏" })).toBeVisible();
}

/**
 * Returns as soon as the button is pressed and does not wait for the end of the session. The
 * callers go on with something that needs the login page.
 */
async function signOut(page: Page, { user }: Account) {
  await page.getByRole("button", { name: user.username }).click();
  page.once("dialog", (dialog) => dialog.accept());
  await page.getByRole("button", { name: "退出登录" }).click();
}

test.describe("on a site that looks for updates", () => {
  const hosted = (backend: Backend) => backend.origin.replace("127.0.0.1", "app.localhost");
  test.use({
    baseURL: async ({ backend }, use) => use(hosted(backend)),
    storageState: async ({ backend, account }, use) => use(signedInState(backend, account, hosted(backend))),
  });
  test.beforeEach(({ backend }) => backend.lever("version", { version: "99.1.0" }));
  // Called without a version, so that the one announced for this test does not stay for the next.
  test.afterEach(({ backend }) => backend.lever("version"));

  test("search, reminders and an update go on around a mail that is being written", async ({
    page,
    backend,
    account,
  }) => {
    await receive(backend, account, "体检报告");
    const frame = await openMailFrame(page);
    await expect(threadRows(frame).first()).toBeVisible();
    await expect(page.getByTitle("邮箱功能")).toBeFocused();

    // The keys belong to the side that has the focus.
    const search = page.getByRole("dialog", { name: "全局搜索" });
    await page.keyboard.press("ControlOrMeta+k");
    // The focus lies in the frame, so the shortcut opens the mail client's own palette and leaves
    // the app's search closed. Once a button of the app has the focus, the same keys open the
    // app's search.
    await expect(frame.getByRole("dialog", { name: "命令面板" })).toBeVisible();
    await expect(search).toBeHidden();
    await page.keyboard.press("ControlOrMeta+k");
    await expect(frame.getByRole("dialog")).toBeHidden();
    await page.getByRole("button", { name: "全局搜索" }).focus();
    await page.keyboard.press("ControlOrMeta+k");
    await expect(search).toBeVisible();
    await page.keyboard.press("Escape");
    await expect(search).toBeHidden();

    // No draft can be saved from here on, so the mail remains unsaved until the update is asked
    // for. The refusal at the end rests on this.
    await page.route("**/trpc/drafts.create", (route) => route.abort());
    await frame.getByRole("button", { name: "写邮件", exact: true }).click();
    await expect(frame.getByLabel("To:")).toBeFocused();
    await frame.getByLabel("To:").fill("ann@example.com");
    await frame.getByLabel("Subject:").fill("周报");
    const text = frame.getByRole("textbox", { name: "正文" });
    await text.fill("还没");
    await backend.lever("followups", { user: account.user.id, title: "续订域名" });
    // Event and expectation are repeated together, because a single event may come before the page
    // is ready to ask for follow-ups.
    await tryAgain(async (patience) => {
      await page.evaluate(() => dispatchEvent(new Event("online")));
      await expect(page.getByRole("article")).toContainText("续订域名", patience);
    });
    // Goes to whatever has the focus. "还没" can only become "还没保存" if the card that appeared took
    // the focus neither from the mail nor from the frame.
    await page.keyboard.insertText("保存");
    await expect(text).toHaveText("还没保存");

    await page.getByRole("button", { name: "可更新" }).click();
    const card = page.getByRole("region", { name: "发现新版本" });
    await card.getByRole("button", { name: "更新并刷新" }).click();
    await expect(card.getByRole("alert")).toHaveText("还有内容未保存或正在同步，请保存成功后再更新。");
    await expect(text).toHaveText("还没保存");
  });
});

test("a mail begun under a session that ends is a draft after signing in again", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "own");
  const frame = await openMailFrame(page);
  await frame.getByRole("button", { name: "写邮件", exact: true }).click();
  await frame.getByRole("textbox", { name: "正文" }).fill("写到一半");
  // Ends the session on the server. The removal of the token with its event then does in the page
  // what a sign-out in another tab would do.
  await backend.call(account, "/auth/logout", {});
  await page.evaluate(() => {
    localStorage.removeItem("token");
    dispatchEvent(new StorageEvent("storage", { key: "token" }));
  });
  // Wakes the stream of events, which ends, so that the frame finds its session gone.
  const noticed = page.waitForResponse(/\/ferrow\/api\/session$/);
  await backend.lever("mail/deliver", { user: account.user.id, subject: "新邮件", text: "请查收" });
  await noticed;
  await page.getByRole("dialog", { name: "登录已失效" }).getByLabel(/密码/).fill(account.password);
  await page.keyboard.press("Enter");
  await frame.getByText("草稿箱", { exact: true }).click();
  // The mail had a text but no subject, so the draft is listed under the name for mails without
  // one.
  await frame.getByText("无主题邮件").click();
  await expect(frame.getByRole("textbox", { name: "正文" })).toContainText("写到一半");
});

test("a password that is changed in another tab leaves a mail that is being written alone", async ({
  page,
  context,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "own");
  const frame = await openMailFrame(page);
  await frame.getByRole("button", { name: "写邮件", exact: true }).click();
  const text = frame.getByRole("textbox", { name: "正文" });
  await text.fill("写到一半");

  const settings = await context.newPage();
  await settings.goto("/#/settings?tab=account");
  // Set up before the form is sent. The answer shows that the mail client's session has been
  // renewed together with the password.
  const renewed = settings.waitForResponse(/\/ferrow\/api\/session$/);
  // The labels have to match as a whole, because "新密码" is also contained in "确认新密码" and would find
  // two fields.
  for (const [label, value] of [
    ["当前密码", account.password],
    ["新密码", "a new password"],
    ["确认新密码", "a new password"],
  ] as const)
    await settings.getByLabel(label, { exact: true }).fill(value);
  await settings.keyboard.press("Enter");
  expect((await renewed).status()).toBe(200);

  // By then the sign-in from before has ended.
  await backend.lever("clock", { now: new Date(Date.now() + 60_000).toISOString() });
  await receive(backend, account, "体检报告");
  // The new mail in the list proves that the frame is still connected after the old sign-in has
  // run out. It need only be in the document, as the list may lie behind the mail being written.
  await expect(threadRows(frame).filter({ hasText: "体检报告" })).toBeAttached();
  await backend.lever("clock");
  await expect(text).toHaveText("写到一半");
});

test("text half typed in the mail client's settings goes with its user's sign-out", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "own");
  const frame = await openMailFrame(page);
  // Run on the frame's body, so `location` is the frame's own and the app around it stays where it
  // is.
  await frame.locator("body").evaluate(() => location.assign("/ferrow/settings/ai"));
  await frame.getByRole("tab", { name: "提示词" }).click();
  await frame.getByRole("textbox", { name: "Chat prompt" }).fill("只用中文回答。");
  // Searches the whole storage, whatever key the text lies under. That it is found before the
  // sign-out gives the later absence its meaning.
  const isKept = () => page.evaluate(() => JSON.stringify(localStorage).includes("只用中文回答。"));
  expect(await isKept()).toBe(true);
  await page.evaluate("location.hash = '/usage-insights'");
  await signOut(page, account);
  await expect(page).toHaveURL(/#\/login$/);
  expect(await isKept()).toBe(false);
});

test("after a sign-out the next user finds nothing of the mail before", async ({
  page,
  context,
  backend,
  account,
}) => {
  const next = await register(backend);
  await receive(backend, account, "体检报告");
  await receive(backend, next, "水电账单");
  const frame = await openMailFrame(page);
  await expect(threadRows(frame)).toHaveCount(2);
  await expect(page.getByTitle("邮箱功能")).toBeFocused();
  // Opens the palette and then its search, and looks for a word. This leaves the trace that the
  // next user must not come across.
  await page.keyboard.press("ControlOrMeta+k");
  await page.keyboard.press("ControlOrMeta+s");
  await page.keyboard.insertText("体检");
  await page.keyboard.press("Enter");
  await expect(frame.getByRole("dialog")).toBeHidden();
  await expect(threadRows(frame)).toHaveText([/体检报告/]);
  // A second tab with the mail open: the sign-out in the first must reach it too.
  const other = await context.newPage();
  await expect(threadRows(await openMailFrame(other)).first()).toBeVisible();

  await signOut(page, account);
  await expect(other).toHaveURL(/#\/login$/);
  await other.close();
  await signIn(page, next);
  await openMailFrame(page);
  await expect(threadRows(frame)).toHaveText([/水电账单/, /./]);
  await expect(page.getByTitle("邮箱功能")).toBeFocused();
  await page.keyboard.press("ControlOrMeta+k");
  await page.keyboard.press("ControlOrMeta+s");
  // Waits until the palette has been filled. On an empty one the search for "体检" would find
  // nothing and prove nothing.
  await expect(frame.getByRole("dialog").getByRole("option").first()).toBeVisible();
  await expect(frame.getByText("体检")).toHaveCount(0);
});

test("beside the mail client the sidebar is widened, and its menu closes by a press into a mail", async ({
  page,
  backend,
  account,
}) => {
  await receive(backend, account, "日程");
  const frame = await openMailFrame(page);
  await expect(threadRows(frame).first()).toBeVisible();
  const handle = page.getByRole("separator", { name: "调整侧边栏宽度" });
  await handle.hover();
  await page.mouse.down();
  // The drag goes on across the frame, which would receive the pointer's moves if the app did not
  // hold on to them. Moving in steps sends several of them on the way.
  await page.mouse.move(260, 400, { steps: 5 });
  await page.mouse.up();
  const width = await handle.getAttribute("aria-valuenow");
  expect(Number(width)).toBeGreaterThan(250);
  // After the button has been let go, further moves must leave the width alone.
  await page.mouse.move(200, 400, { steps: 5 });
  await expect(handle).toHaveAttribute("aria-valuenow", String(width));

  await page.getByRole("button", { name: "收起侧边栏" }).click();
  const tools = page.getByRole("button", { name: "管理工具" });
  const menu = page.getByRole("dialog", { name: "管理工具" });
  await tools.click();
  await expect(menu).toBeVisible();
  // As it does when it has been loaded.
  await page.getByTitle("邮箱功能").focus();
  // A focus that merely moves into the frame must not close the menu; a press inside the frame
  // must, and it opens the mail as well.
  await expect(menu).toBeVisible();
  await tools.click();
  await expect(menu).toBeHidden();
  await tools.click();
  await threadRows(frame).first().click();
  await expect(menu).toBeHidden();
  await expect(frame.locator("#mail-reader")).toContainText("请查收");

  // The keys are the menu's, and after that the reply's again.
  await frame.getByRole("button", { name: "回复", exact: true }).first().click();
  const reply = frame.getByRole("textbox", { name: "正文" });
  await reply.click();
  const unfold = frame.getByRole("button", { name: "展开阅读" });
  const fold = frame.getByRole("button", { name: "返回分栏" });
  // Each round closes the menu in another way: by a key, by its own button, and by a press on a
  // button in the frame. Each time the keys must return to the reply, so three rounds leave
  // "haohaohao" there.
  for (const close of [() => page.keyboard.press("Escape"), () => tools.click(), () => unfold.click()]) {
    await tools.click();
    // The menu must have the focus before it is closed, or Escape would go to the reply.
    await expect(menu).toBeFocused();
    await close();
    await expect(menu).toBeHidden();
    await page.keyboard.type("hao");
  }
  // Who has left the reply does not go back into it.
  await frame.getByText("请查收").last().click();
  await expect(reply).not.toBeFocused();
  await tools.click();
  await expect(menu).toBeVisible();
  // The earlier press on "展开阅读" turned that button into "返回分栏", and this one turns it back. The
  // focus stays on the button, because the reply had been left before the menu opened.
  await fold.click();
  await expect(menu).toBeHidden();
  await expect(unfold).toBeFocused();
  await reply.click();
  await tools.click();
  await expect(menu).toBeFocused();
  // Widening the sidebar closes the menu too, and the keys go back to the reply: "ma" follows the
  // three "hao".
  await page.getByRole("button", { name: "展开侧边栏" }).click();
  await expect(menu).toBeHidden();
  await page.keyboard.type("ma");
  await expect(reply).toHaveText("haohaohaoma");
});

test("a mail client that was left is let go from memory", async ({ page, backend, account }) => {
  await receive(backend, account, "体检报告");
  const frame = await openMailFrame(page);
  await threadRows(frame).first().click();
  // A weak reference does not itself keep the document alive. Any other handle on it would hold
  // the memory that the test wants to see released.
  const client = await page
    .getByTitle("邮箱功能")
    .evaluateHandle((element: HTMLIFrameElement) => new WeakRef(element.contentDocument as Document));
  await page.evaluate("location.hash = '/habits'");
  await expect(page.getByTitle("邮箱功能")).toHaveCount(0);
  const isGone = () => client.evaluate((reference) => reference.deref() === undefined);
  // The collection is asked for anew in each round, as one run need not free everything at once.
  await expect.poll(() => page.requestGC().then(isGone)).toBe(true);
});

test("a browser that translates pages may translate mails, and nothing that is typed", async ({
  page,
  backend,
  account,
}) => {
  await receive(backend, account, "Plain");
  const html = "<p>请查收</p>";
  // Both mails have the same words, one as plain text and one as HTML, since the assistant's
  // preview shows the latter in a frame of its own.
  await backend.lever("mail/deliver", { user: account.user.id, subject: "Styled", html });
  // The property also takes account of what an element inherits from those around it, so it tells
  // what the browser will do with the text wherever the attribute is set.
  const mayTranslate = (text: Locator, may: boolean) => expect(text).toHaveJSProperty("translate", may);

  const frame = await openMailFrame(page);
  await threadRows(frame).filter({ hasText: "Plain" }).click();
  await mayTranslate(frame.locator("[data-mail-body]").getByText("请查收"), true);
  await frame.getByRole("button", { name: "写邮件", exact: true }).click();
  await mayTranslate(frame.getByRole("textbox", { name: "正文" }), false);

  await page.goto("/#/mail/assistant");
  const preview = page.getByTestId("mail-preview-panel");
  await page.locator("[data-mail-id]").filter({ hasText: "Plain" }).click();
  await mayTranslate(preview.getByText("请查收", { exact: true }), true);
  await page.locator("[data-mail-id]").filter({ hasText: "Styled" }).click();
  await mayTranslate(page.getByTitle("邮件正文").contentFrame().getByText("请查收"), true);

  await backend.call(account, "/todos", { title: "复查" });
  await page.goto("/#/todos?view=all");
  await page.locator("[data-task-id]").click();
  await mayTranslate(page.getByRole("textbox", { name: "任务描述" }), false);
});

test("what could still be taken back is done when the user signs out", async ({ page, backend, account }) => {
  await receive(backend, account, "体检报告");
  const frame = await openMailFrame(page);
  await frame.getByRole("button", { name: /^own@.* 收件箱$/ }).click();
  await expect(frame.getByRole("search", { name: "收件箱" })).toBeVisible();
  // The key "d" acts on the mail under the pointer, so the hover has to come first.
  await threadRows(frame).filter({ hasText: "体检报告" }).hover();
  await page.keyboard.press("d");
  await expect(frame.getByText("已移至回收站")).toBeVisible();
  // Follows at once, while the deletion could still be undone. Signing out must carry it out and
  // not drop it.
  await signOut(page, account);
  await signIn(page, account);
  await openMailFrame(page);
  // Of the two mails one is left, so the deleted one has not come back.
  await expect(threadRows(frame)).toHaveCount(1);
});

test.describe("on a phone", () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test("the back gesture closes the mail before it leaves the mailbox", async ({
    page,
    backend,
    account,
  }) => {
    await receive(backend, account, "体检报告");
    const back = () => page.evaluate(() => history.back());
    await page.goto("/#/habits");
    await page.evaluate(() => {
      // A change of the hash adds a step to the history without loading the page, so the habits
      // page lies directly behind the mailbox.
      location.hash = "/mail/inbox";
    });
    const frame = frameOf(page);
    const list = threadRows(frame);
    await list.filter({ hasText: "体检报告" }).tap();
    const close = frame.getByRole("button", { name: "返回列表" });
    await expect(close).toBeVisible();
    await back();
    await expect(close).toBeHidden();

    // Closed by its own button, a mail leaves no step behind.
    await list.filter({ hasText: "体检报告" }).tap();
    await close.tap();
    await expect(close).toBeHidden();
    await frame.getByRole("button", { name: "写邮件" }).tap();
    const text = frame.getByRole("textbox", { name: "正文" });
    await expect(text).toBeVisible();
    await back();
    await expect(text).toBeHidden();
    await expect(list.first()).toBeVisible();
    // With mail and editor closed a single step must lead out of the mailbox. A step left behind
    // by the close button would be used up here, and the address would not change.
    await back();
    await expect(page).toHaveURL(/#\/habits$/);
  });
});

test.describe("with sign-ins that are not remembered", () => {
  test.use({ signedIn: false });

  test("two users in two tabs each keep their own mail", async ({ page, context, backend, account }) => {
    const next = await register(backend);
    await receive(backend, account, "体检报告");
    await receive(backend, next, "水电账单");
    await page.goto("/#/mail/inbox");
    // Without being remembered the sign-in belongs to its tab, which is what allows a second user
    // in the next one.
    await signIn(page, account, false);
    await expect(threadRows(frameOf(page))).toHaveText([/体检报告/, /./]);

    const other = await context.newPage();
    await other.goto("/#/habits");
    await signIn(other, next, false);
    await expect(threadRows(await openMailFrame(other))).toHaveText([/水电账单/, /./]);

    await backend.lever("mail/deliver", { user: account.user.id, subject: "复查通知", text: "请查收" });
    // Whichever tab one looks at has its own mail back, at the latest after the five seconds between two launches.
    await expect(async () => {
      // The event is sent inside the frame and again with each attempt. The 6 seconds allowed for
      // the list are longer than the pause between two launches, so an attempt can outlast it.
      await frameOf(page)
        .locator("body")
        .evaluate(() => window.dispatchEvent(new Event("focus")));
      await expect(threadRows(frameOf(page))).toHaveText([/复查通知/, /体检报告/, /./], { timeout: 6000 });
    }).toPass();

    // Tabs that were closed without signing out leave nobody's mail to the next user.
    const last = await context.newPage();
    await last.goto("/#/habits");
    // Asks with the cookies that the tabs share and without any tab's own token, so the answer
    // names the user of the mail session that is left in the browser.
    const mailUser = async () => (await (await last.request.get("/ferrow/api/session")).json()).data.user;
    // Shows that there is a mail session to be cleared; otherwise the null at the end could have
    // been there from the start.
    expect(await mailUser()).not.toBeNull();
    await Promise.all([page.close(), other.close()]);
    // Signs in on the habits page without opening the mail, so it is the sign-in itself that has
    // to end the session left by the closed tabs.
    await signIn(last, next, false);
    expect(await mailUser()).toBeNull();
  });
});
