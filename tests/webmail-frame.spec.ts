import type { Route } from "@playwright/test";
import { expect, test } from "./support/test";
import { connectMailbox, openMailClient, openMailFrame, threadRows } from "./support/webmail";

test("the first mailbox is connected from the welcome, after a wrong provider and a refusal", async ({
  page,
  backend,
  account,
}) => {
  await openMailClient(page, backend, account, "/settings/signatures");
  await expect(page).toHaveURL("/ferrow/mail/unified");
  await expect(page.getByRole("button", { name: "写邮件" })).toBeDisabled();
  await page.keyboard.press("c");
  await expect(page.getByRole("heading", { name: "添加邮箱" })).toBeVisible();
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "连接第一个邮箱" }).click();

  const dialog = page.getByRole("dialog");
  await dialog.getByLabel("搜索邮箱服务商").fill("QQ.com");
  await expect(dialog.getByRole("tabpanel").getByRole("button")).toHaveCount(1);
  await dialog.getByRole("button", { name: "QQ 邮箱" }).click();
  await dialog.getByLabel("邮箱地址").fill("ann@Foxmail.com");
  await page.keyboard.press("Enter");
  await expect(page.getByText("该地址属于Foxmail 邮箱，请返回选择对应的服务商")).toBeVisible();
  await dialog.getByRole("button", { name: "返回" }).click();

  // Without an answer about its servers, they are guessed and shown.
  await page.route("**/connections.imap.discover", (route) => route.abort());
  await dialog.getByRole("button", { name: "其他邮箱" }).click();
  await dialog.getByLabel("邮箱地址").fill("demo@demo.quorvane.test");
  await dialog.getByRole("button", { name: "下一步" }).click();
  const incoming = dialog.getByRole("group", { name: "收件服务器" });
  await expect(incoming.getByLabel("服务器地址")).toHaveValue("imap.demo.quorvane.test");
  const secret = dialog.getByLabel("密码或邮箱授权码");
  await secret.fill("secret");
  // The browser does not offer to keep it as the password of the sign-in here.
  await expect(secret).toHaveAttribute("autocomplete", "one-time-code");
  const connect = dialog.getByRole("button", { name: "连接邮箱" });
  await incoming.getByLabel("端口").fill("abc");
  await expect(connect).toBeDisabled();
  await incoming.getByLabel("端口").fill("99999");
  await connect.click();
  await expect(page.getByText("端口应是 1 到 65535 的整数")).toBeVisible();
  await incoming.getByLabel("端口").fill("993");
  await connect.click();

  await expect(page.getByRole("button", { name: "查看 demo@demo.quorvane.test" })).toBeVisible();
  await expect(dialog).toBeHidden();
});

test("Microsoft's tile says that its sign-in is not set up, and begins it where it is", async ({
  page,
  backend,
  account,
}) => {
  await openMailClient(page, backend, account);
  await page.getByRole("button", { name: "连接第一个邮箱" }).click();
  const dialog = page.getByRole("dialog");
  const tile = dialog.getByRole("button", { name: "Outlook" });
  await tile.click();
  await dialog.getByRole("button", { name: "返回选择其他邮箱" }).click();

  const setUp = {
    PUBLIC_URL: "https://work.example.com",
    MAIL_MICROSOFT_CLIENT_ID: "id",
    MAIL_MICROSOFT_CLIENT_SECRET: "secret",
  };
  Object.assign(process.env, setUp);
  await backend.stop("SIGKILL");
  await backend.start();
  // The server's own answer, which leads out of the house.
  await page.route("**/imap-oauth/**", async (route) => {
    const headers = { ...route.request().headers(), "Sec-Fetch-Dest": "document" };
    const { location } = (await route.fetch({ headers, maxRedirects: 0 })).headers();
    await route.fulfill({ body: `Leads to ${location}` });
  });
  await tile.click();
  await expect(
    page.getByText(/^Leads to https:\/\/login\.microsoftonline\.com\/.*client_id=id&/),
  ).toBeVisible();

  for (const name of Object.keys(setUp)) delete process.env[name];
  await backend.stop("SIGKILL");
  await backend.start();
});

test("a mailbox that is removed on another device gives way to the next without an alarm", async ({
  page,
  backend,
  account,
}) => {
  const { id } = await connectMailbox(backend, account, "one");
  await backend.lever("mail/deliver", { user: account.user.id, subject: "第一个邮箱的信" });
  await connectMailbox(backend, account, "two");
  await openMailClient(page, backend, account, "/mail/inbox");
  await expect(threadRows(page).first()).toContainText("第一个邮箱的信");
  await backend.call(account, `/mail/accounts/${id}`, undefined, "DELETE");
  await expect(page.getByRole("button", { name: "查看 one@demo.quorvane.test" })).toBeHidden();
  await expect(threadRows(page)).toHaveText([/演示邮箱/]);
  await expect(page.getByText("邮箱连接已失效")).toBeHidden();
});

test("a mailbox that connects after its dialog was closed leaves the next dialog open", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "ann");
  // Set up right before the request, it would sometimes miss it.
  const held: Route[] = [];
  await page.route("**/connections.imap.create", (route) => void held.push(route));
  await openMailClient(page, backend, account);
  const dialog = page.getByRole("dialog");
  await page.getByRole("button", { name: "添加邮箱" }).click();
  await dialog.getByRole("button", { name: "其他邮箱" }).click();
  await dialog.getByLabel("邮箱地址").fill("bob@demo.quorvane.test");
  await page.keyboard.press("Enter");
  await dialog.getByLabel("密码或邮箱授权码").fill("secret");
  await page.keyboard.press("Enter");
  await expect.poll(() => held.length).toBe(1);
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "添加邮箱" }).click();
  await held[0]?.continue();
  await expect(page.getByLabel("查看 bob@demo.quorvane.test")).toBeAttached();
  for (const search of ["QQ.com", "163.com", "@qq.com", "zhangsan@QQ.com"]) {
    await dialog.getByLabel("搜索邮箱服务商").fill(search);
    await expect(dialog.getByRole("tabpanel").getByRole("button")).toHaveCount(1);
  }
});

test("the sidebar switches mailboxes; a refused switch changes nothing", async ({
  page,
  backend,
  account,
}) => {
  const ann = await connectMailbox(backend, account, "ann");
  const bob = await connectMailbox(backend, account, "bob");
  await backend.lever("mail/deliver", {
    user: account.user.id,
    mailbox: ann.id,
    subject: "给安的信",
    text: "你好",
  });
  await backend.lever("mail/deliver", {
    user: account.user.id,
    mailbox: bob.id,
    subject: "给博的信",
    text: "你好",
  });
  await openMailClient(page, backend, account, "/mail/inbox");
  const list = page.getByRole("main");
  const showBob = page.getByRole("button", { name: `查看 ${bob.address}` });
  await expect(list.getByText("给安的信")).toBeVisible();

  await page.route("**/connections.setDefault", (route) => route.abort(), { times: 1 });
  await showBob.click();
  await expect(page.getByText("无法连接邮箱服务")).toBeVisible();
  await expect(page.getByRole("button", { name: `${ann.address} 收件箱` })).toHaveAttribute(
    "aria-current",
    "page",
  );

  const held: Route[] = [];
  await page.route("**/connections.setDefault", (route) => void held.push(route));
  await showBob.click();
  await expect.poll(() => held.length).toBe(1);
  await expect(page.getByText("正在切换邮箱")).toBeAttached();
  await expect(page.getByRole("button", { name: "所有未读", exact: true })).toBeDisabled();
  await held[0]?.continue();
  await expect(list.getByText("给博的信")).toBeVisible();
  await expect(list.getByText("给安的信")).toBeHidden();

  await page.getByRole("button", { name: "所有未读", exact: true }).click();
  await expect(page).toHaveURL("/ferrow/mail/unified?folder=unread");
  await expect(list.getByText(/给[安博]的信/)).toHaveCount(2);
  async function syncAll(failure: string | undefined, message: string) {
    await backend.lever("mail/trouble", { user: account.user.id, failure });
    await page.getByRole("button", { name: "更多邮箱操作" }).click();
    await page.getByRole("menuitem", { name: "同步全部邮箱" }).click();
    await expect(page.getByText(message, { exact: true })).toBeVisible();
  }
  await syncAll("unreachable", "2 个邮箱同步失败，可在连接设置中检查");
  await syncAll(undefined, "全部邮箱已同步");

  // On a phone the folders are a sheet, which a choice closes.
  await page.setViewportSize({ width: 390, height: 844 });
  await page.getByRole("button", { name: "切换邮件文件夹" }).click();
  await page.getByRole("button", { name: `${bob.address} 已发送` }).click();
  await expect(page).toHaveURL("/ferrow/mail/sent");
  await expect(page.getByRole("dialog")).toBeHidden();
});

test("labels are made, nested, chosen and deleted in a mailbox that is not the active one", async ({
  page,
  backend,
  account,
}) => {
  const ann = await connectMailbox(backend, account, "ann");
  const bob = await connectMailbox(backend, account, "bob");
  await openMailClient(page, backend, account);
  await page.getByRole("button", { name: `展开 ${bob.address} 文件夹` }).click();
  const labels = page.getByRole("region", { name: `${bob.address} 标签` });
  const add = labels.getByRole("button", { name: "添加标签" });
  const dialog = page.getByRole("dialog");

  await add.click();
  await expect(dialog.getByLabel("标签名称")).toBeFocused();
  await page.keyboard.type("工作/项目");
  await dialog.getByRole("button", { name: "颜色 3" }).press("Control+Enter");
  await expect(dialog).toBeHidden();

  // A name that is taken is refused, and stays to be mended.
  await add.click();
  await dialog.getByLabel("标签名称").fill("工作/项目");
  await page.keyboard.press("Enter");
  await expect(page.locator("[data-sonner-toast][data-type=error]")).toBeVisible();
  await expect(dialog.getByLabel("标签名称")).toHaveValue("工作/项目");
  await dialog.getByLabel("标签名称").fill("家庭");
  await dialog.getByRole("button", { name: "创建标签" }).click();
  await expect(labels.getByRole("button", { name: "家庭" })).toBeVisible();
  await expect(page.getByRole("region", { name: `${ann.address} 标签` })).toHaveText("标签");

  await labels.getByRole("button", { name: "展开工作" }).click();
  const project = labels.getByRole("button", { name: "项目" });
  await project.click();
  await expect(page).toHaveURL(/\/mail\/inbox\?labels=/);
  await expect(project).toHaveAttribute("aria-current", "page");
  await expect(page.getByRole("button", { name: `查看 ${bob.address}` })).toHaveAttribute(
    "aria-current",
    "page",
  );

  await page.getByRole("button", { name: "clear filters" }).click();
  await expect(page.locator("#mail-list [data-thread-id]")).toHaveCount(1);
  await project.click();

  await project.click({ button: "right" });
  await page.getByRole("menuitem", { name: "删除标签" }).click();
  await dialog.getByRole("button", { name: "取消" }).click();
  await expect(project).toBeFocused();
  await project.click({ button: "right" });
  await page.getByRole("menuitem", { name: "删除标签" }).click();
  await dialog.getByRole("button", { name: "删除" }).click();
  await expect(labels).toHaveText("标签家庭");
  await expect(page).toHaveURL("/ferrow/mail/inbox");
});

test("the workspace says that the mail is being opened until the client shows itself", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "ann");
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  await page.route("**/ferrow/assets/*.js", (route) => released.then(() => route.continue()));
  await page.goto("/#/habits");
  const asked = page.waitForRequest("**/ferrow/assets/*.js");
  const frame = await openMailFrame(page);
  await asked;
  const waiting = page.getByText("正在打开邮箱…").visible();
  await expect(waiting).toHaveCount(1);

  release();
  await expect(threadRows(frame).first()).toBeVisible();
  await expect(waiting).toHaveCount(0);
});

test("the frame comes back by itself when the mail session ends, and leads to the assistant", async ({
  page,
  backend,
  account,
}) => {
  const { address } = await connectMailbox(backend, account, "ann");
  const frame = await openMailFrame(page);
  const mailbox = frame.getByRole("button", { name: `查看 ${address}` });
  await expect(mailbox).toBeVisible();

  const firstLaunch = await page.getByTitle("邮箱功能").getAttribute("src");
  await backend.lever("mail/end-session", { user: account.user.id });
  await expect(page.locator(`iframe:not([src="${firstLaunch}"])`)).toBeAttached();
  await expect(mailbox).toBeVisible();

  await frame.getByRole("button", { name: "更多邮箱操作" }).click();
  await frame.getByRole("menuitem", { name: "邮件 AI 助手" }).click();
  await expect(page).toHaveURL("/#/mail/assistant");
});

test("a new mail whose script went away with an update opens after a reload", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "ann");
  const script = "**/ferrow/assets/CreateEmail-*.js";
  await page.route(script, (route) => route.fulfill({ status: 404, body: "" }));
  const frame = await openMailFrame(page);
  await frame.getByRole("button", { name: "写邮件" }).click();
  const notice = frame.getByRole("alert").filter({ hasText: "邮箱已更新" });
  await expect(notice).toBeVisible();
  await page.unroute(script);
  await notice.getByRole("button", { name: "重新载入" }).click();
  await expect(frame.getByRole("textbox", { name: "正文" })).toBeVisible();
});
