/*
 * Works through the settings page and follows what it changes: options reaching other pages and a
 * second browser, deep links, an import of notes, a new password and the update checks of the app
 * shells. A change is made in the page, and its effect is then read from another page, another
 * session or the API. Moves through go change the hash alone, so the running client keeps its
 * memory and caches, while a reload starts it afresh. Several waits therefore make sure that a
 * write or a list has arrived before the next step relies on it.
 */
import type { Page } from "@playwright/test";
import type { Todo } from "common/tasks";
import packageJson from "../package.json" with { type: "json" };
import type { Account } from "./support/backend";
import { exportOf, memo, PIXEL } from "./support/flomo";
import { addPlugin, SHELL_ORIGIN, serveFrom } from "./support/mobile-shell";
import { expect, signedInState, test } from "./support/test";
import { tryAgain } from "./support/tryAgain";

const PHONE = { width: 390, height: 844 };
/**
 * Kept to the main area, so that a button of the same name in the navigation does not match. A
 * plain string matches part of a name too, hence the pattern with a caret where the beginning
 * counts.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("main").getByRole("button", { name });
/** Moves inside the running client, as a link does. */
const go = (page: Page, address: string) => page.evaluate((hash) => location.assign(`#${hash}`), address);

test("the options change their pages at once, and in a second browser when one turns to it", async ({
  page,
  browser,
  backend,
  account,
}) => {
  // A separate context shares no storage with the first page, so a change made there can reach
  // this one through the server alone.
  const second = await (
    await browser.newContext({ storageState: signedInState(backend, account) })
  ).newPage();
  await second.goto(`${backend.origin}/#/settings?tab=features`);
  // The second client is up and in sync before the first changes anything, so what it shows later
  // cannot stem from its own start.
  await expect(second.getByText("修改已保存并同步。")).toBeVisible();

  await page.goto("/#/settings");
  await button(page, /^深色/).click();
  await page.getByRole("checkbox", { name: "习惯" }).uncheck();
  await page.getByRole("link", { name: "功能设置" }).click();

  // Writes are refused while reads go through, so the options below can take effect in this
  // browser but not on the server.
  await page.route("**/api/settings", (route) =>
    route.request().method() === "PUT" ? route.fulfill({ status: 503, json: {} }) : route.continue(),
  );
  // The names must match exactly: 默认视图 is also the end of 日历默认视图 and would otherwise find two
  // boxes.
  for (const [name, label] of Object.entries({
    进入待办时显示: "全部待办",
    默认排序方式: "标题",
    默认分组方式: "不分组",
    新任务默认提醒: "提前 15 分钟",
    新任务默认四象限: "紧急不重要",
    明天: "隐藏",
    默认视图: "看板视图",
    日历默认视图: "三日视图",
  }))
    await page.getByRole("combobox", { name, exact: true }).selectOption({ label });
  await page.getByRole("switch", { name: "无日期任务默认设为今天" }).uncheck();
  // Set up before the click, so that a quick answer is not missed. The refusal must have arrived
  // before the route is lifted, or the change could get through without the alert and its retry
  // button.
  const lastRefused = page.waitForResponse((response) =>
    Boolean(response.request().postData()?.includes("calendarShowLunar")),
  );
  await page.getByRole("checkbox", { name: "显示农历" }).uncheck();
  await lastRefused;
  await expect(page.getByRole("alert")).toContainText("本地已保存，但同步失败");
  await expect(page.getByRole("alert")).toBeInViewport();
  await page.unroute("**/api/settings");
  await button(page, "重试").click();
  await expect(page.getByText("修改已保存并同步。")).toBeVisible();

  // Stands in for the user turning to that window. There is no reload, so the running client has
  // to fetch the new options itself.
  await second.evaluate(() => dispatchEvent(new Event("focus")));
  await expect(second.getByRole("checkbox", { name: "显示农历" })).not.toBeChecked();
  await go(second, "/todos");
  await go(page, "/todos");
  // The order matters: the first page adds its task first, so that task gets the lower id. With
  // sorting by title, the later "a 买菜" must still come before "b 写周报" in the second browser. The
  // constant assertion keeps page and title apart as types.
  for (const [each, title] of [
    [page, "b 写周报 明天 9点"],
    [second, "a 买菜"],
  ] as const) {
    await expect(each.locator("html")).toHaveClass(/dark/);
    await expect(each.getByRole("navigation", { name: "功能导航" })).not.toContainText("习惯");
    await expect(each.getByRole("heading", { name: "全部任务" })).toBeVisible();
    await expect(each.getByRole("region", { name: "智能清单" })).not.toContainText("明天");
    await each.getByPlaceholder("添加任务").fill(title);
    await each.keyboard.press("Enter");
    await expect(each.locator("[data-task-id]").first()).toContainText(title.slice(0, 4));
  }
  // Polled, since a page may show a task before the server has it. Sorted by id, the first task
  // carries the 15 minute reminder; the second has no date, as the default of today was switched
  // off, and the quadrant chosen above. The arrays must also be equally long, so a doubled task
  // would fail.
  await expect
    .poll(async () => (await backend.call<Todo[]>(account, "/todos")).toSorted((a, b) => a.id - b.id))
    .toMatchObject([{ reminder: "15m" }, { due_date: null, importance: "low", urgency: "high" }]);
  await second.context().close();

  await go(page, "/matrix");
  await expect(button(page, "看板")).toHaveAttribute("aria-pressed", "true");
  await go(page, "/calendar");
  // Three days, and no lunar day after their numbers.
  await expect(page.getByRole("main").getByText(/^星期.\d+$/)).toHaveCount(3);
});

test("deep links land on their blocks, wide and on a phone", async ({ page }) => {
  await page.goto("/#/settings");
  // The low window and the phone leave little room, so a block further down is in view only if the
  // link has scrolled to it.
  for (const viewport of [{ width: 1440, height: 700 }, PHONE]) {
    await page.setViewportSize(viewport);
    for (const [query, heading] of Object.entries({
      "tab=mail": "邮箱",
      "tab=preferences&module=calendar": "日历",
      "tab=features&module=weread": "微信读书",
      "tab=sidebar": "导航与布局",
      "tab=feishu": "功能设置",
    })) {
      await go(page, `/settings?${query}`);
      await expect(
        page.getByRole("main").getByRole("heading", { name: heading, exact: true }),
      ).toBeInViewport();
    }
  }
  // The loop ends at phone size on the last address, and the way back to the list of settings is
  // taken from there.
  await button(page, "返回设置").click();
  await page.getByRole("link", { name: "系统设置" }).click();
  await button(page, "编辑手机导航").click();
  await expect(page.getByRole("dialog")).toBeVisible();
});

test("the former tab of the connectors gives way to their hub", async ({ page }) => {
  await page.goto("/#/settings?tab=account");
  await expect(page.getByText("未设置邮箱 · 普通用户")).toBeVisible();
  await go(page, "/settings?tab=integrations&service=mail");
  await expect(page).toHaveURL(/#\/agent\?section=connectors&service=mail$/);
  // Back leads straight to the account tab, so the redirect must have replaced the old address.
  // Had it added an entry, Back would land on the old address and be sent forward again.
  await page.goBack();
  await expect(page).toHaveURL(/tab=account$/);
});

test("an export is imported twice, and its notes show at once and once", async ({ page }) => {
  // The picture's path in the memo equals its key among the archive's files, which ties the two
  // together.
  const buffer = await exportOf(
    [
      memo("2023-05-06 07:08:09", "<p>#旅行/杭州 西湖的早晨</p>", '<img src="file/1/湖.png">'),
      memo("2023-05-01 10:00:00", "<p>第一条</p>"),
    ],
    { "file/1/湖.png": PIXEL },
  );
  const choose = (name: string) =>
    page.getByLabel("选择 flomo ZIP 压缩包").setInputFiles({ name, mimeType: "application/zip", buffer });
  // With every write of the first visit behind it, the empty list stays in the cache.
  await page.goto("/#/settings?tab=features");
  await expect(page.getByText("修改已保存并同步。")).toBeVisible();
  const listed = page.waitForResponse(/\/api\/notes\?/);
  await page.getByRole("link", { name: "进入随手记" }).click();
  // Waits for the body and not just the headers, so that the empty list has fully arrived before
  // the import has to renew it.
  await (await listed).finished();
  await go(page, "/settings?tab=features&module=notes");

  const panel = page.getByRole("region", { name: "导入 flomo 笔记" });
  await button(page, "导入 flomo 压缩包").click();
  // Content and type are the same as for the good file below, so the name alone is what gets
  // refused.
  await choose("flomo.rar");
  await expect(panel.getByRole("alert")).toHaveText("请选择 flomo 导出的 .zip 压缩包。");
  await choose("flomo.zip");
  await expect(panel.getByRole("listitem").first()).toContainText("含 1 张图片、0 个附件");
  // Answers a single request and is then used up. The second click reaches the backend with the
  // file chosen before, which the failure must not have discarded.
  await page.route("**/api/notes/import/flomo", (route) => route.fulfill({ status: 502 }), { times: 1 });
  await button(page, "确认导入 2 条").click();
  await expect(panel.getByRole("alert")).toHaveText("HTTP 502");
  await button(page, "确认导入 2 条").click();
  await expect(panel).toContainText("导入完成：新增 2 条笔记、1 张图片和 0 个附件；图片 1 张");
  // The same file again: both memos are now known, so 2 are recognised, 0 can be imported and 2
  // are duplicates.
  await choose("flomo.zip");
  await expect(panel).toContainText(
    "识别 2 条，可导入 0 条；图片 1 张，其他附件 0 个，重复 2 条，无效或空白 0 条。",
  );
  await expect(button(page, "补齐 0 个附件")).toBeDisabled();

  await page.getByRole("link", { name: "进入随手记" }).click();
  const cards = page.getByRole("article");
  await expect(cards).toHaveText(["2023年5月6日#旅行/杭州 西湖的早晨", "2023年5月1日第一条"]);
  // A picture that fails to load has a natural width of 0, so 1 shows that the imported pixel is
  // really served.
  await expect(cards.getByRole("img", { name: "湖.png" })).toHaveJSProperty("naturalWidth", 1);
});

test("a new password signs out the other browsers, not this one", async ({ page, backend, account }) => {
  const { username } = account.user;
  // A second session of the same account, made through the API, stands for the other browser.
  const other = await backend.call<Account>(account, "/auth/login", { username, password: account.password });
  await page.goto("/#/settings?tab=account");
  await page.getByLabel("当前密码").fill("not the one");
  await page.getByLabel("新密码", { exact: true }).fill("a new password");
  await page.getByLabel("确认新密码").fill("a new password");
  await page.keyboard.press("Enter");
  await expect(page.getByRole("alert")).toContainText(/^✗ .*密码/);
  // Only this field is filled again, so the new password must have outlived the refused attempt in
  // both of its fields.
  await page.getByLabel("当前密码").fill(account.password);
  await button(page, "修改密码").click();
  await expect(page.getByText("✓ 密码修改成功，其他设备上的旧会话已退出")).toBeVisible();
  await expect(page.getByLabel("确认新密码")).toBeEmpty();

  await expect(backend.call(other, "/auth/me")).rejects.toThrow("401");
  // The client asks this on its start. The 200 shows that its own session still holds, while the
  // token of the other one was turned away above.
  const checked = page.waitForResponse("**/api/auth/me");
  await page.reload();
  expect((await checked).status()).toBe(200);
});

test("the about tab checks for updates in the desktop shell, and not in a browser", async ({
  page,
  backend,
}) => {
  await page.goto("/#/settings?tab=about");
  await expect(page.getByText(`我的Quorvanev${packageJson.version}`)).toBeVisible();
  await expect(button(page, "检查更新")).toHaveCount(0);
  // Before the page knows that there is no package, the link leads to the server's answer.
  await tryAgain(async (patience) => {
    await page.getByRole("link", { name: "下载 Android 客户端" }).click();
    await expect(page.getByText("目前还没有发布 Android 安装包。")).toBeVisible(patience);
  });

  // Runs before the page's scripts from the next load on, so the page has no bridge until the
  // reload below.
  await page.addInitScript(() => {
    // Handed out one per check: the first finds nothing, the second a new shell, later ones
    // nothing again. The message must name the shell's 4.0.0 and not the 99.1.0 beside it.
    const findings = [
      {},
      {
        hasUpdate: true,
        requiresReinstall: true,
        targetShellVersion: "4.0.0",
        remote: { version: "99.1.0" },
      },
    ];
    window.desktopBridge = {
      checkUpdate: async () => findings.shift() ?? {},
      forceApplyUpdate: async () => ({ error: "校验失败" }),
      openUpdateLog() {},
    };
  });
  // The dispatch returns false while a listener cancels the event, which is how a page asks to be
  // kept open. True means that nothing holds up the reload any longer.
  await expect
    .poll(() => page.evaluate(() => dispatchEvent(new Event("beforeunload", { cancelable: true }))))
    .toBe(true);
  await serveFrom(page, "http://127.0.0.1:3001", backend);
  await page.reload();
  await button(page, "检查更新").click();
  await expect(page.getByText("当前已是最新版本")).toBeVisible();
  await button(page, "强制重新更新").click();
  await expect(page.getByRole("alert")).toHaveText("检查更新失败: 校验失败查看更新日志");
  await button(page, "检查更新").click();
  await expect(page.getByText("发现新版本 v4.0.0！请点击左下角通知进行更新。")).toBeVisible();
  await expect(page.getByRole("region", { name: "发现新版本" })).toBeVisible();
});

test.describe("in the Android app", () => {
  test.use({
    baseURL: SHELL_ORIGIN,
    viewport: PHONE,
    // A fixture function, because the state depends on the backend and account of the test.
    // Browser storage belongs to an origin, so the session is made out for the shell's.
    storageState: async ({ backend, account }, use) => use(signedInState(backend, account, SHELL_ORIGIN)),
  });

  test("the about tab names the installed package and checks for a newer one", async ({ page, backend }) => {
    // The version lies far above a usual release, so a package that the backend may have published
    // does not count as newer.
    await addPlugin(page, "AndroidAppUpdates", {
      getAppInfo: () => ({
        channel: "stable",
        version: "999.0.0",
        versionCode: 999_000_000,
        packageName: "com.kelvadore.brenlow",
      }),
    });
    await serveFrom(page, SHELL_ORIGIN, backend);
    await page.goto("/#/settings?tab=about");
    await expect(page.getByText("Android 安装版本 v999.0.0")).toBeVisible();
    await button(page, "检查更新").click();
    // Which of the two depends on whether this backend has published a package.
    await expect(page.getByText(/已是当前发布版本|当前没有已发布的 Android 安装包更新/)).toBeVisible();
  });
});
