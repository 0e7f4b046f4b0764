/*
 * Drives the client through finding and taking a newer version in four settings: a hosted name,
 * the local address, a stubbed desktop bridge and a stubbed Android plugin. On the hosted site a
 * backend lever announces the version, a focus event makes the client look, and the card that
 * opens carries the update. An update is refused while something is unsaved, so the tests hold or
 * fail a save, let it through, and wait with everythingSaved before they try again. The desktop
 * and Android tests replace the native side with objects in the page, whose answers decide what
 * the card shows next.
 */
import type { Page } from "@playwright/test";
import type { Todo } from "common/tasks";
import packageJson from "../package.json" with { type: "json" };
import type { Backend } from "./support/backend";
import { addPlugin, SHELL_ORIGIN, serveFrom } from "./support/mobile-shell";
import { expect, signedInState, test } from "./support/test";

/**
 * Taken from the package, so that the expected texts follow each release. NEXT has to differ from
 * it, or the replacement of one by the other in the served page would change nothing.
 */
const RUNNING = packageJson.version;
const NEXT = "99.1.0";
const UNSAVED = "还有内容未保存或正在同步，请保存成功后再更新。";

const available = (page: Page) => page.getByRole("button", { name: "可更新" });
/** Coming back to the window looks for an update at once. */
async function openCard(page: Page) {
  // The link shows that the client has rendered. A focus event sent before anything listens for it
  // would be lost, and the button would then be waited for in vain.
  await expect(page.getByRole("link", { name: `v${RUNNING}` })).toBeVisible();
  await page.evaluate(() => dispatchEvent(new Event("focus")));
  await available(page).click();
}
/**
 * A cancelable event makes dispatchEvent return false when a listener calls preventDefault, as a
 * page does to keep its user from leaving. The function is polled until it returns true, that is
 * until nothing objects any more. Without cancelable the result would be true at once, and the
 * wait would end with work still unsaved.
 */
const everythingSaved = (page: Page) =>
  page.waitForFunction(() => dispatchEvent(new Event("beforeunload", { cancelable: true })));

/** A site with a name of its own: a client opened from this machine itself looks for no updates. */
const hosted = (backend: Backend) => backend.origin.replace("127.0.0.1", "app.localhost");

test.describe("on the hosted site", () => {
  test.use({
    // Takes the place of the default address, so that relative addresses in page.goto lead to
    // app.localhost, with the backend's port unchanged.
    baseURL: async ({ backend }, use) => use(hosted(backend)),
    // Browser storage belongs to one origin. The signed-in state has to be made for the same name
    // as baseURL, or the page would open without it.
    storageState: async ({ backend, account }, use) => use(signedInState(backend, account, hosted(backend))),
  });

  test.beforeEach(({ backend }) =>
    backend.lever("version", { version: NEXT, notes: "修复了提醒\n搜索更快" }),
  );
  // Runs after a failed test as well. It is called without a version, in contrast to the call
  // before each test.
  test.afterEach(({ backend }) => backend.lever("version"));

  test("an update loses no word, waits for the network, and is offered again after a stale build", async ({
    page,
    context,
    backend,
    account,
  }) => {
    const { id } = await backend.call<Todo>(account, "/todos", { title: "周报" });
    await page.goto(`/#/todos?todo=${id}`);
    const title = page.getByRole("textbox", { name: "任务标题" });
    await expect(title).toHaveValue("周报");
    // Has to be in place before the title is typed. The 503 keeps the edit in the page, so the
    // first attempt to update meets an unsaved change.
    await page.route(`**/api/todos/${id}`, (route) => route.fulfill({ status: 503, json: {} }));
    await title.fill("周报：还没保存");
    await openCard(page);
    const card = page.getByRole("region", { name: "发现新版本" });
    await card.getByRole("button", { name: "更新并刷新" }).click();
    await expect(card.getByRole("alert")).toHaveText(UNSAVED);

    await page.unroute(`**/api/todos/${id}`);
    // The saving must be over before the network goes. Otherwise the next alert could still be the
    // one about unsaved content instead of the one about the connection.
    await everythingSaved(page);
    await context.setOffline(true);
    await card.getByRole("button", { name: "重试更新" }).click();
    await expect(card.getByRole("alert")).toHaveText("网络连接失败，请检查网络设置");
    await context.setOffline(false);
    await everythingSaved(page);

    // The server announces the new build but still hands out the old one.
    await card.getByRole("button", { name: "重试更新" }).click();
    // The query in the address shows that the page was loaded anew. The build is still the old
    // one, so openCard below finds the old version link and must be offered the update a second
    // time.
    await expect(page).toHaveURL(/_vc=/);
    // Asks the backend and not the page, which proves that the title first refused with 503 has
    // been stored.
    expect(await backend.call(account, `/todos/${id}`)).toMatchObject({ title: "周报：还没保存" });
    await openCard(page);
    await expect(card).toBeFocused();
    await page.keyboard.press("Escape");
    await expect(available(page)).toBeFocused();
  });

  test("a task that is typed and not yet added outlasts an update", async ({ page }) => {
    await page.goto("/#/todos");
    await openCard(page);
    // Comes before the typing on purpose: the text in the box is never added as a task, so no
    // saving follows it, and it has to survive the reload by itself.
    await everythingSaved(page);
    await page.getByPlaceholder("添加任务").fill("明天交周报");
    const card = page.getByRole("region", { name: "发现新版本" });
    await card.getByRole("button", { name: "更新并刷新" }).click();
    await expect(page).toHaveURL(/_vc=/);
    await expect(page.getByPlaceholder("添加任务")).toHaveValue("明天交周报");
  });

  test("a new build is found, waits for unsaved changes and is then loaded", async ({ page, backend }) => {
    // An init script runs before the page's own scripts in each new document, so the bridge is
    // there again after the update has reloaded the page. No focus event is sent in this test; the
    // button has to appear without one.
    await page.addInitScript(() => {
      window.desktopBridge = {};
    });
    // The executor of a promise runs at once, so save is already the resolver when the route below
    // is set up. The empty function only satisfies the type checker until then.
    let save = () => {};
    const saving = new Promise<void>((resolve) => {
      save = resolve;
    });
    await page.route("**/api/settings", async (route) => {
      // Only the writing of settings is held; reading them passes, so the page can load. Once save
      // is called the promise stays resolved, and later writes go through without waiting.
      if (route.request().method() === "PUT") await saving;
      await route.continue();
    });
    await page.goto("/#/todos");
    // This changes a setting, and its held PUT is the unsaved change that the card must wait for.
    // The button for expanding the sidebar, looked for after the reload, shows that the change was
    // kept.
    await page.getByRole("button", { name: "收起侧边栏" }).click();
    await available(page).click();

    const card = page.getByRole("region", { name: "发现新版本" });
    await expect(card).toContainText(`当前版本 v${RUNNING} → v${NEXT}`);
    await expect(card).toContainText("搜索更快");
    await card.getByRole("button", { name: "更新并刷新" }).click();
    await expect(card.getByRole("alert")).toHaveText(UNSAVED);
    save();
    await everythingSaved(page);

    // From here on the server hands out the new build.
    await page.route(`${hosted(backend)}/?*`, async (route) => {
      // Fetches the real page from the backend's numeric address and puts 99.1.0 wherever the
      // running version stands. Passing the response on as well keeps its status and headers.
      const response = await route.fetch({ url: backend.origin });
      await route.fulfill({ response, body: (await response.text()).replaceAll(RUNNING, NEXT) });
    });
    await card.getByRole("button", { name: "重试更新" }).click();
    await expect(page).toHaveURL(/\/\?_vc=\d+#\/todos$/);
    await page.getByRole("button", { name: "展开侧边栏" }).click();
    await expect(page.getByRole("button", { name: /已同步至功能版本 v99\.1\.0/ })).toHaveText("已同步");
  });
});

// Uses the default address and not the hosted name, so no update is looked for until the button is
// pressed. The same button is then called 已是最新, and pressing it under that name asks again, this
// time with the request aborted.
test("a client from this machine asks the server when it is told to", async ({ page }) => {
  await page.goto("/");
  await expect(page.getByRole("link", { name: `v${RUNNING}` })).toBeVisible();
  await page.getByRole("button", { name: "检查更新" }).click();
  await expect(page.getByText("Web 版本已是最新版本")).toBeVisible();
  await expect(page.getByRole("button", { name: "已是最新" })).toBeVisible();

  await page.route("**/api/version?*", (route) => route.abort());
  await page.getByRole("button", { name: "已是最新" }).click();
  await expect(page.getByText("检查更新失败：请检查网络连接")).toBeVisible();
});

test("the desktop shell's update can fail, be forced and closes its card", async ({ page, backend }) => {
  // The function is sent to the page as text and cannot see constants of the test. The running
  // version is therefore handed over as an argument, and the new one is written out inside.
  await page.addInitScript((version) => {
    window.desktopBridge = {
      checkUpdate: async () => ({
        hasUpdate: true,
        local: { version },
        remote: { version: "99.1.0", notes: "搜索更快" },
        prepared: { ready: true, size: 1 },
      }),
      // The failure is a resolved value with an error in it, not a rejection. Its text and log
      // path have to show up in the alert, and the offer to force the update follows from there.
      applyUpdate: async () => ({ error: "校验失败", logPath: "/tmp/update.log" }),
      forceApplyUpdate: async () => ({ success: true, willRestart: true }),
      openUpdateLog() {},
    };
  }, RUNNING);
  await serveFrom(page, "http://127.0.0.1:3001", backend);
  await page.goto("/");
  await page.getByRole("button", { name: "检查更新" }).click();
  const card = page.getByRole("region", { name: "更新已准备好" });
  await card.getByRole("button", { name: "重启并更新" }).click();
  await expect(card.getByRole("alert")).toContainText("校验失败\n日志文件: /tmp/update.log");
  await expect(card.getByRole("button", { name: "查看详细日志" })).toBeVisible();
  await card.getByRole("button", { name: "强制更新" }).click();
  await expect(card.getByText("更新完成，应用即将重启...")).toBeVisible();
  // Nothing is pressed between the success message and this check, so the card has to close by
  // itself.
  await expect(card).toHaveCount(0);
});

test.describe("in the Android app", () => {
  test.use({
    baseURL: SHELL_ORIGIN,
    viewport: { width: 390, height: 844 },
    storageState: async ({ backend, account }, use) => use(signedInState(backend, account, SHELL_ORIGIN)),
  });

  test("a new package is downloaded, allowed and handed to the system", async ({ page, backend }) => {
    await backend.lever("android-release", { version: NEXT, notes: "桌面小组件可以直接记录" });
    const calls: string[] = [];
    // Wraps an answer so that the call is recorded first. A call with a release leaves its address
    // in the list and the others leave their names. The argument is destructured, so the plugin
    // methods must be called with an object.
    const act =
      (name: string, answer: () => object) =>
      ({ release }: { release?: { url: string } }) => {
        calls.push(release?.url ?? name);
        return answer();
      };
    // The first two methods are not wrapped and leave no trace in calls. installUpdate answers
    // "blocked" until the permission has been requested, which it reads from the same list that
    // the test checks at the end.
    await addPlugin(page, "AndroidAppUpdates", {
      getAppInfo: () => ({
        channel: "stable",
        version: "13.28.1",
        versionCode: 13_028_001,
        packageName: "com.kelvadore.brenlow",
      }),
      getUpdateState: () => ({ ready: false }),
      downloadUpdate: act("downloadUpdate", () => ({ ready: true })),
      installUpdate: act("installUpdate", () => ({
        status: calls.includes("requestInstallPermission") ? "installer-opened" : "blocked",
      })),
      requestInstallPermission: act("requestInstallPermission", () => ({ granted: true })),
    });
    await serveFrom(page, SHELL_ORIGIN, backend);
    await page.goto("/");

    const card = page.getByRole("region", { name: "Android App 更新" });
    await expect(card).toContainText(`安装版本 v13.28.1 → v${NEXT}`);
    await expect(card).toContainText("桌面小组件可以直接记录");
    // The offer waits while the user types.
    await expect(page.getByRole("main")).toBeVisible();
    // The main region is awaited first, because a key pressed before the client listens would be
    // lost. Escape then brings the card back.
    await page.keyboard.press("Control+k");
    await expect(card).toHaveCount(0);
    await page.keyboard.press("Escape");
    // The first press downloads and tries to install, which is blocked. Allowing the source asks
    // for the permission and installs again, and the last button installs once more: five entries,
    // three of them installUpdate.
    await card.getByRole("button", { name: "下载并安装" }).click();
    await card.getByRole("button", { name: "允许此来源并继续安装" }).click();
    await expect(card.getByRole("status")).toContainText("已打开系统安装界面");
    await card.getByRole("button", { name: "再次打开安装界面" }).click();
    await expect
      .poll(() => calls)
      .toEqual([
        `${SHELL_ORIGIN}/download/quorvane-${NEXT}.apk`,
        "installUpdate",
        "requestInstallPermission",
        "installUpdate",
        "installUpdate",
      ]);
    await card.getByRole("button", { name: "稍后更新 Android App" }).click();
    await expect(card).toHaveCount(0);
  });
});
