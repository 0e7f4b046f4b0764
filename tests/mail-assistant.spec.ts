/*
 * Drives the mail pages in a real browser against a backend whose mail side the tests arrange with
 * `backend.lever`: it connects mailboxes, delivers mails, causes login trouble and lists what was
 * sent. Most tests connect a mailbox, act on the page through role and label locators, and then
 * compare the screen with what `backend.call` or `mail/sent` returns, so that a message on the
 * page is not taken as proof of a write. Network answers are bent with `page.route`, which has to
 * be set before the step that asks for them. Waits for a request, response or new tab likewise
 * begin before the step that causes it.
 */
import type { Page } from "@playwright/test";
import type { EmailRow } from "common/mail";
import type { Todo } from "common/tasks";
import { expect, test } from "./support/test";

/**
 * Without `exact` a name also matches longer names that contain it: "发送" would find "确认并发送" as
 * well.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const rows = (page: Page) => page.locator("[data-mail-id]");
/**
 * A text that several rows share stands for the topmost of them. The locator is looked up anew at
 * each use, so it follows the list when rows are regrouped, filtered or reloaded.
 */
const row = (page: Page, text: string) => rows(page).filter({ hasText: text }).first();
/**
 * Answers the next dialog and no later one, so it must be called again before each step that asks.
 * Playwright dismisses a confirmation nobody listens for, and the deletion would then not happen.
 */
const accept = (page: Page) => page.once("dialog", (dialog) => dialog.accept());

test("mail is read, grouped, searched, made a task, deleted and written", async ({
  page,
  backend,
  account,
}) => {
  const user = account.user.id;
  const { address } = await backend.lever<{ address: string }>("mail/connect", { user });
  await page.goto("/#/mail/assistant");
  await button(page, "加载更多邮件").click();
  // `nth` counts from zero, so this waits until at least 51 rows are in the list.
  await expect(rows(page).nth(50)).toBeAttached();

  const preview = page.getByTestId("mail-preview-panel");
  // A translation that is still on its way ends with its mail.
  await row(page, "Partnership call").click();
  // A handler that does nothing leaves the request hanging, as a slow server would. With `times:
  // 1` it takes a single request, so the next translation can be answered by the route set further
  // down.
  await page.route("**/ai/translate/*", () => {}, { times: 1 });
  const translating = page.waitForRequest("**/ai/translate/*");
  await button(page, "翻译").click();
  await translating;
  // The listener has to stand before the other mail is opened, because that click is what cancels
  // the hanging translation.
  const cancelled = page.waitForEvent("requestfailed", (request) => request.url().includes("/translate/"));
  await row(page, "远山周刊第 48 期").click();
  await cancelled;
  await expect(preview).toContainText("已安全加载 2 张图片");
  // The alternative text is there even if the picture is broken. A natural width other than 0
  // shows that the image data arrived and was decoded.
  await expect(preview.frameLocator("iframe").getByAltText("远山")).not.toHaveJSProperty("naturalWidth", 0);
  await expect(row(page, "远山周刊第 48 期").getByLabel("未读", { exact: true })).toBeHidden();

  await page.route("**/ai/translate/*", (route) => route.fulfill({ json: { translation: "Take it easy" } }));
  await button(page, "翻译").click();
  await expect(preview).toContainText("Take it easy");
  await button(page, "原文").click();
  await expect(preview).toContainText("已安全加载 2 张图片");

  await row(page, "周工作周报").click({ button: "right" });
  await page.getByRole("menuitem", { name: "聚合特定主题关键词的邮件" }).click();
  await page.getByLabel("主题关键词").fill("工作周报");
  await button(page, "确定聚合").click();
  await expect(page.getByText("聚合规则已创建")).toBeVisible();
  await expect(row(page, "周工作周报")).toBeHidden();
  // `expanded: false` matches the group while it is folded. The click unfolds it, which brings
  // back the mail that the new rule has just taken out of the plain list.
  await page.getByRole("button", { name: /工作周报.*主题包含/, expanded: false }).click();
  await expect(row(page, "周工作周报")).toBeVisible();

  // No field is clicked before the text goes in, so the shortcut itself must put the focus into
  // the search. Once one row is left, `rows(page)` can stand for that mail in the steps below.
  await page.keyboard.press("ControlOrMeta+f");
  await page.keyboard.insertText("差旅报销");
  await expect(rows(page)).toHaveCount(1);
  await rows(page).hover();
  await button(page, "转为待办").click();
  await expect(page.getByText("已转为待办")).toBeVisible();
  expect(await backend.call<Todo[]>(account, "/todos")).toMatchObject([
    { title: "回复：请审批：第三季度差旅报销单" },
  ]);
  // Pressed again for the same mail, the button leads to the title field of a task on another
  // page, which is why the test then has to go back.
  await rows(page).hover();
  await button(page, "转为待办").click();
  await expect(page.getByRole("textbox", { name: "任务标题" })).toHaveValue(/差旅报销单/);
  await page.goBack();

  // The box ticks the list as the search has narrowed it. The message counts 1 mail, although more
  // than 50 had been loaded before.
  await page.getByLabel("选择当前列表全部邮件").check();
  accept(page);
  await page.getByRole("toolbar").getByRole("button", { name: "删除" }).click();
  await expect(page.getByText("已删除 1 封邮件")).toBeVisible();
  await page.reload();
  await expect(page.getByText("这个收件箱是空的")).toBeVisible();
  // The mail in the preview is kept apart from the list: it is still shown after a reload that
  // leaves the list empty.
  await expect(preview).toContainText("远山周刊第 48 期");

  await button(page, "写邮件").click();
  await page.getByLabel("收件人").fill("friend@example.com");
  await page.getByLabel("主题").fill("备忘");
  await page.getByPlaceholder("输入邮件正文…").fill("周五交报告");
  await page.keyboard.press("ControlOrMeta+Enter");
  // This recipient makes the sending fail, and the letter stays open with its text, which the
  // following steps close, reopen and send to the mailbox's own address.
  await expect(page.getByText("发送失败：")).toBeVisible();
  // The Escape that closes a list of candidates belongs to the input method.
  await page.getByLabel("主题").dispatchEvent("keydown", { key: "Escape", isComposing: true });
  await page.keyboard.press("Escape");
  await expect(page.getByRole("dialog")).toBeHidden();
  // What was written waits, also while another page is open.
  await page.goto("/#/habits");
  await page.goto("/#/mail/assistant");
  await button(page, "写邮件").click();
  await expect(page.getByPlaceholder("输入邮件正文…")).toHaveValue("周五交报告");
  await page.getByLabel("收件人").fill(address);
  await button(page, "发送").click();
  await expect(page.getByRole("dialog")).toBeHidden();
  // `toMatchObject` compares the length of an array too, so exactly one mail may be listed; the
  // failed attempt must not have left another.
  expect(await backend.lever("mail/sent", { user })).toMatchObject([
    { subject: "备忘", recipients: [address] },
  ]);
});

test("two tabs have a letter each, and a send without an answer makes no second mail", async ({
  page,
  context,
  backend,
  account,
}) => {
  const user = account.user.id;
  const { address } = await backend.lever<{ address: string }>("mail/connect", { user });
  const second = await backend.lever<{ address: string }>("mail/connect", { user, name: "second" });
  const tabs = [page, await context.newPage()];
  const textOf = (tab: Page) => tab.getByPlaceholder("输入邮件正文…");
  async function open(tab: Page) {
    await tab.goto("/#/mail/assistant");
    await button(tab, "写邮件").click();
  }
  // Both tabs hold their own text before either is reloaded. If they shared one draft, both would
  // later show "第 2 封", which was written last.
  for (const [index, tab] of tabs.entries()) {
    await open(tab);
    await textOf(tab).fill(`第 ${index + 1} 封`);
  }
  // Index 1 is the second sender in the list. The choice is made before the reload, and the sent
  // mail is checked for the address of `second`, so the sender has to be kept with the draft.
  await page.getByLabel("发件人").selectOption({ index: 1 });
  for (const [index, tab] of tabs.entries()) {
    // The listener must stand before the reload, since a question asked on leaving comes up while
    // `reload` is still waiting.
    accept(tab);
    await tab.reload();
    await open(tab);
    await expect(textOf(tab)).toHaveValue(`第 ${index + 1} 封`);
  }

  await page.getByLabel("收件人").fill(address);
  await page.getByRole("textbox", { name: "主题" }).fill("备忘");
  // `route.fetch` lets the request reach the server and waits for its answer; `abort` then hides
  // that answer from the page. The server has thus handled the mail while the page reports a
  // failure. The next press of the button passes untouched, and the single entry in `mail/sent`
  // shows that the repeat was recognised.
  await page.route("**/mail/emails/send", (route) => route.fetch().then(() => route.abort()), { times: 1 });
  await button(page, "发送").click();
  await expect(page.getByText("发送失败：")).toBeVisible();
  await button(page, "发送").click();
  await expect(page.getByRole("dialog")).toBeHidden();
  expect(await backend.lever("mail/sent", { user })).toMatchObject([
    { subject: "备忘", from: { address: second.address } },
  ]);
  await button(page, "写邮件").click();
  await expect(textOf(page)).toHaveValue("");
});

test("the global search opens a mail, whose reply is drafted, taken back and sent once", async ({
  page,
  backend,
  account,
}) => {
  const user = account.user.id;
  await backend.lever("mail/connect", { user });
  // The clock is replaced before the page loads, so that timers the page starts later run on the
  // clock the test controls.
  await page.clock.install();
  await page.goto("/#/todos");
  await button(page, "全局搜索").click();
  await page.getByRole("combobox", { name: "搜索软件中的内容" }).fill("周末回家");
  await page.getByRole("option", { name: /周末回家吃饭吗/ }).click();
  await expect(page.getByRole("heading", { name: "周末回家吃饭吗" })).toBeVisible();
  // Moves the page's time to ten minutes ahead, 600,000 ms, and stops it there. The target has to
  // lie in the future of the page's clock. From here on its timers advance when `runFor` is
  // called.
  await page.clock.pauseAt(Date.now() + 600_000);

  const editor = page.getByPlaceholder("输入回复内容...");
  await button(page, "生成回复草稿").click();
  await expect(editor).toHaveValue(/已收到/);
  await button(page, "确认并发送").click();
  // Leaves while the countdown for the first sending is still running. The reply must not go out,
  // the page says so, and the draft is still there on return.
  await page.getByRole("link", { name: "返回收件箱" }).click();
  await expect(page.getByText("回复没有发送")).toBeVisible();
  await page.goBack();
  await button(page, "编辑草稿").click();
  await expect(editor).toHaveValue(/已收到/);
  await editor.fill("回的，周六中午到。");
  // The clock stands, so only leaving can save this.
  const saved = page.waitForResponse("**/reply-draft");
  // Setting the hash changes the view without loading the document again, so the stopped clock
  // stays in force and `goBack` returns within the same document.
  await page.evaluate(() => {
    location.hash = "/mail/email/none";
  });
  await saved;
  await page.goBack();
  await button(page, "编辑草稿").click();
  await expect(editor).toHaveValue("回的，周六中午到。");

  await editor.click();
  await button(page, "确认并发送").click();
  // Sending waits 10 seconds: after 7,000 ms the message has to say that 3 are left.
  await page.clock.runFor(7000);
  await expect(page.getByText("将在 3 秒后发送")).toBeVisible();
  // A blank scrolls on in the mail, and calls nothing back.
  await expect(button(page, "撤销")).not.toBeFocused();
  await button(page, "撤销").click();
  await expect(editor).toBeFocused();
  // Started from the keyboard, sending moves the focus to the undo button, unlike the mouse click
  // above. The next Enter therefore takes the reply back.
  await button(page, "确认并发送").press("Enter");
  await expect(button(page, "撤销")).toBeFocused();
  await page.keyboard.press("Enter");
  // Lets the whole countdown pass after the reply was taken back. A timer that still ran would
  // send here, and the list at the end would hold two mails instead of one.
  await page.clock.runFor(10_000);
  await button(page, "确认并发送").click();
  await page.clock.runFor(10_000);
  await expect(page.getByText("邮件发送成功")).toBeVisible();
  expect(await backend.lever("mail/sent", { user })).toMatchObject([
    {
      subject: "Re: 周末回家吃饭吗",
      text: expect.stringContaining("周六中午到"),
      inReplyTo: expect.any(String),
    },
  ]);
});

test("the frame holds a hostile mail by itself, even if the server let it through", async ({
  page,
  context,
  backend,
  account,
}) => {
  await backend.lever("mail/connect", { user: account.user.id, name: "empty" });
  const [mail] = await backend.call<EmailRow[]>(account, "/mail/emails");
  // Each part tries another way to load something or to act outside the frame: refresh, base
  // address, style import, background, script, picture and its error handler, and links aimed at
  // the frame itself. The comment in front contains a `<head>` that is no tag. `100vh` takes its
  // height from the frame, so a frame that grows with its content could go on growing; it has to
  // stay at 240px.
  const body_html = `<!-- <head> --><meta http-equiv="refresh" content="0;url=https://evil.test/refresh">
    <base href="https://evil.test/"><style>@import "https://evil.test/sheet"; p { background: url(https://evil.test/css) }</style>
    <script>parent.document.title = "ran"</script><img src="https://evil.test/pixel" onerror="parent.document.title = 'ran'">
    <div style="min-height: 100vh"><p><a href="/relative" target="_self">相对</a>
    <a href="https://link.test/" target="_self"><b>外部</b></a></p></div>`;
  await page.route(`**/api/mail/emails/${mail?.id}`, (route) =>
    route.fulfill({ json: { ...mail, body_html } }),
  );
  const asked: string[] = [];
  // Set on the context rather than the page, so that it also covers the tab the outer link opens.
  // Matching requests are noted and answered with an empty body, so none of them goes out to the
  // network.
  await context.route(/\.test\//, (route) => {
    asked.push(route.request().url());
    return route.fulfill({ body: "" });
  });
  await page.goto(`/#/mail/email/${mail?.id}`);
  const frame = page.getByTitle("邮件正文");
  await expect(frame).toHaveCSS("height", "240px");

  await frame.contentFrame().getByText("相对").click();
  const opened = context.waitForEvent("page");
  await frame.contentFrame().getByText("外部").click();
  await (await opened).waitForURL("https://link.test/");
  expect(asked).toEqual(["https://link.test/"]);
  expect(await page.title()).not.toBe("ran");
});

test("a table that is too wide keeps its prices whole and its Chinese readable; a long address wraps", async ({
  page,
  backend,
  account,
}) => {
  const user = account.user.id;
  await backend.lever("mail/connect", { user, name: "empty" });
  const receipt = `<table width="900"><tr><td width="800">航班</td><td>不可退票改签</td><td>￥1,288.00</td></tr></table>`;
  // The paragraphs are taller than the 9px of their box and hang out below it. A frame height
  // taken from the box alone would cut off "以上".
  const hanging = '<div style="height: 9px"><p>一</p><p>以上</p></div>';
  const address = `<table><tr><td>地址</td><td>https://example.com/${"path/".repeat(40)}</td></tr></table>`;
  await backend.lever("mail/deliver", { user, subject: "行程单", html: receipt + address + hanging });
  await page.goto("/#/mail/assistant");
  await row(page, "行程单").click();
  const mail = page.getByTitle("邮件正文").contentFrame();
  // A range over the text of a cell yields one rectangle per line, so their number is the number
  // of lines. The price must give 1. The six characters "不可退票改签" must give 2, where a column
  // squeezed to one character would give 6.
  const lines = (text: string) =>
    mail.getByText(text).evaluate((cell) => {
      const range = cell.ownerDocument.createRange();
      range.selectNodeContents(cell);
      return range.getClientRects().length;
    });
  expect(await lines("￥1,288.00")).toBe(1);
  expect(await lines("不可退票改签")).toBe(2);
  await expect(mail.getByText("以上")).toBeInViewport({ ratio: 1 });
  // It is scrolled neither sideways nor, within the page, up and down.
  const hidden = (body: HTMLElement) => [
    body.scrollWidth - body.clientWidth,
    body.scrollHeight - body.clientHeight,
  ];
  expect(await mail.locator("body").evaluate(hidden)).toEqual([0, 0]);
});

test("a mail stands in the middle, its dark boxes can be read, and its cards are as wide as their sender says", async ({
  page,
  backend,
  account,
}) => {
  const user = account.user.id;
  await backend.lever("mail/connect", { user, name: "empty" });
  const card = (name: string, attributes: string) => `<table ${attributes}><tr><td>${name}</td></tr></table>`;
  // The sender's style sheet works against the page here: it takes the margin off the body, and
  // its `!important` beats the `max-width: 300px` written on the third card, which may therefore
  // take the full width.
  const html = `<style>body { margin: 0 !important } .whole { max-width: 100% !important }</style>
    <h2>白底标题</h2><blockquote>白底引用</blockquote>
    <div style="background: #111827; color: #fff"><h2>深色标题</h2><blockquote>深色引用</blockquote></div>
    ${card("无限制", 'width="100%"')}
    ${card("窄卡片", 'width="100%" style="max-width: 600px"')}
    ${card("由样式表放宽", 'width="100%" style="max-width: 300px" class="whole"')}
    ${card("比页面宽", 'width="900" style="max-width: 900px"')}`;
  await backend.lever("mail/deliver", { user, subject: "周报", html });
  // The id is looked up by subject because the mailbox called "empty" can hold other mails besides
  // the delivered one.
  const emails = await backend.call<EmailRow[]>(account, "/mail/emails");
  await page.goto(`/#/mail/email/${emails.find(({ subject }) => subject === "周报")?.id}`);
  const mail = page.getByTitle("邮件正文").contentFrame();

  const [ink, white] = ["rgb(39, 50, 68)", "rgb(255, 255, 255)"];
  const colors = { 白底标题: ink, 白底引用: ink, 深色标题: white, 深色引用: white };
  for (const [text, color] of Object.entries(colors)) {
    await expect(mail.getByText(text)).toHaveCSS("color", color);
  }
  const widths = await mail
    .locator("table")
    .evaluateAll((tables) => tables.map((table) => [table.textContent, table.getBoundingClientRect().width]));
  // The space inside is 732px. "窄卡片" stops at its own limit of 600, the card freed by the style
  // sheet fills the space, and the one of 900 is held to 732.
  expect(Object.fromEntries(widths)).toEqual({ 无限制: 732, 窄卡片: 600, 由样式表放宽: 732, 比页面宽: 732 });
  const gaps = await mail.locator("body").evaluate((body) => {
    const { left, right } = body.getBoundingClientRect();
    // `clientWidth` leaves out a scroll bar, so the two gaps are equal exactly when the body
    // stands in the middle of the visible width.
    return { left, right: body.ownerDocument.documentElement.clientWidth - right };
  });
  expect(gaps.left).toBeGreaterThan(0);
  expect(gaps.left).toBe(gaps.right);
});

test("a mailbox and a rule are set up, and a failed read undoes no write", async ({
  page,
  backend,
  account,
}) => {
  // With the settings unreadable there is nothing loaded that could be saved, hence the disabled
  // button. Adding a mailbox must work regardless.
  await page.route("**/api/mail/ai/config", (route) => route.abort());
  await page.goto("/#/agent?section=connectors&service=mail");
  await expect(button(page, "保存设置")).toBeDisabled();
  await button(page, "添加邮箱").click();
  await page.getByRole("button", { name: /^QQ 邮箱/ }).click();
  await page.getByLabel("邮箱地址").fill("me@");
  const secret = page.getByLabel("授权码", { exact: true });
  await secret.fill("code");
  // The browser does not offer to keep it as the password of the sign-in here.
  await expect(secret).toHaveAttribute("autocomplete", "one-time-code");
  await page.keyboard.press("Enter");
  await expect(page.getByText("请输入有效的邮箱地址")).toBeVisible();
  const user = account.user.id;
  const mailboxes = page.getByRole("list", { name: "邮箱账户" });
  // The trouble lasts until the lever is called again without a failure. `words` is the mail
  // server's own answer, which the note has to carry at its end.
  await backend.lever("mail/trouble", { user, failure: "password", words: "NO Use a code" });
  await page.getByLabel("邮箱地址").fill("me@demo.quorvane.test");
  await page.keyboard.press("Enter");
  await expect(page.getByRole("dialog").getByRole("note")).toHaveText(/^邮箱拒绝了登录.*NO Use a code$/);
  await backend.lever("mail/trouble", { user });
  await page.keyboard.press("Enter");
  await expect(mailboxes).toContainText("QQ 邮箱 · 已授权");

  await backend.lever("mail/trouble", { user, failure: "password", words: "NO Code has expired" });
  await button(page, "同步邮件").click();
  await expect(mailboxes).toContainText(/邮箱拒绝了登录.*NO Code has expired/);
  // Right after the sync the list shows the refusal itself. After a reload it shows the state kept
  // by the server, worded as an expired authorisation but with the same answer from the mail
  // server.
  await page.reload();
  await expect(mailboxes).toContainText(/授权已失效.*NO Code has expired/);
  await backend.lever("mail/trouble", { user });
  await button(page, "测试连接").click();
  await expect(mailboxes).toContainText("已授权");
  await expect(mailboxes).not.toContainText("NO Code");

  await button(page, "新建规则").click();
  await page.getByLabel("规则名称").fill("老板");
  await page.getByLabel("条件值").fill(" boss ");
  await page.getByLabel("回复内容").fill("收到");
  await page.getByLabel("执行动作").selectOption("标记重要");
  // Reading the rules fails while creating and changing them goes through. The page must show the
  // error and still keep the new rule, instead of dropping it because the list could not be read
  // again.
  await page.route("**/api/mail/rules", (route) =>
    route.request().method() === "GET" ? route.abort() : route.continue(),
  );
  await button(page, "创建规则").click();
  await expect(page.getByRole("region", { name: "AI 规则" }).getByRole("alert")).toBeVisible();
  // The condition was typed as " boss "; the blanks around it are gone in the rule.
  await expect(page.getByText("当发件人包含「boss」时 → 标记重要", { exact: true })).toBeVisible();
  await expect(page.getByLabel("规则名称")).toBeHidden();
  await page.getByRole("switch", { name: "停用规则 老板" }).click();
  await expect(page.getByRole("switch", { name: "启用规则 老板" })).toBeVisible();
  expect(await backend.call(account, "/mail/rules")).toMatchObject([{ name: "老板", is_active: 0 }]);
});

test("saving another switch leaves automatic replies off that another device has switched off", async ({
  page,
  backend,
  account,
}) => {
  const config = "/mail/ai/config";
  const switchOf = (name: string) => page.getByRole("switch", { name });
  await backend.call(account, config, { auto_reply_enabled: true }, "PUT");
  await page.goto("/#/agent?section=connectors&service=mail");
  await expect(switchOf("自动回复")).toBeChecked();
  // Writes past the open page, as another device would, so the page still shows the switch as on.
  // If saving sent back everything on display, the old `true` would overwrite this `false`.
  await backend.call(account, config, { auto_reply_enabled: false }, "PUT");
  await switchOf("自动摘要").click();
  await button(page, "保存设置").click();
  await expect(switchOf("自动回复")).not.toBeChecked();
  await expect(switchOf("自动摘要")).not.toBeChecked();
  const stored = { auto_reply_enabled: false, auto_summarize: false, auto_classify: true };
  expect(await backend.call(account, config)).toMatchObject(stored);
});

test("left open overnight, the list tells yesterday's mail", async ({ page, backend, account }) => {
  await backend.lever("mail/connect", { user: account.user.id, name: "empty" });
  await page.clock.install();
  await page.goto("/#/mail/assistant");
  const time = rows(page).locator("time");
  await expect(time).toHaveText(/^\d\d:\d\d$/);
  // Jumps a whole day at once, as if the machine had been asleep. The same row must change from a
  // time such as 09:30 to a date such as 05-14 without a reload.
  await page.clock.fastForward("24:00:00");
  await expect(time).toHaveText(/^\d\d-\d\d$/);
});

test("what could not be read is not called empty", async ({ page, backend, account }) => {
  await backend.lever("mail/connect", { user: account.user.id });
  const reads = /\/api\/mail\/(emails|accounts|aggregate-rules)\b/;
  await page.route(reads, (route) => route.abort());
  await page.goto("/#/mail/assistant");
  const folders = page.getByRole("complementary", { name: "邮件文件夹" });
  // Waiting for the error first matters: the count of 0 below would hold at once on a page that is
  // still loading.
  await expect(folders).toContainText("邮箱账户加载失败");
  await expect(page.getByText(/收件箱是空的|先在设置中添加/)).toHaveCount(0);
  await button(page, "聚合管理").click();
  await expect(page.getByRole("region", { name: "邮件", exact: true }).getByRole("alert")).toBeVisible();
  await expect(page.getByText("还没有聚合规则")).toBeHidden();

  await page.unroute(reads);
  // The list and the folders have a retry button each, and both reads must recover separately,
  // without a reload.
  await page.getByRole("region", { name: "邮件", exact: true }).getByRole("button", { name: "重试" }).click();
  await expect(page.getByText("还没有聚合规则")).toBeVisible();
  await folders.getByRole("button", { name: "重试" }).click();
  await expect(button(page, "写邮件")).toBeEnabled();
});

test.describe("on a phone", () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test("a ticked mail becomes a task and is starred, and a tap opens its page", async ({
    page,
    backend,
    account,
  }) => {
    await backend.lever("mail/connect", { user: account.user.id });
    await page.goto("/#/mail/assistant");
    await page.getByLabel("选择邮件：周末回家吃饭吗").tap();
    await button(page, "转为待办").tap();
    await expect(page.getByText("已转为待办")).toBeVisible();
    await button(page, "添加星标").tap();
    await expect(page.getByText("已更新 1 封邮件")).toBeVisible();
    await button(page, "星标邮件").tap();
    // The filter shows starred mails, so a mail that was not ticked has to be gone. This also
    // confirms that the star was set on the ticked one.
    await expect(row(page, "任何邮件都不会离开本机")).toBeHidden();
    await row(page, "周末回家吃饭吗").tap();
    await expect(page.getByTestId("mail-content-panel")).toContainText("周末回家吃饭吗");
    await expect(button(page, "取消星标")).toBeVisible();
    // The row of folders is wider than the phone, and nothing else says which one is open.
    await page.goBack();
    await expect(button(page, "星标邮件")).toBeInViewport({ ratio: 1 });
  });
});
