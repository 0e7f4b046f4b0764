/*
 * Takes files, the network or the server away from the app and checks how it gets going again.
 * Playwright routes answer in place of the server, and `watchLoads` counts how often the document
 * itself is asked for, which tells a repeated start from a message on the page. Two stages are
 * covered: a start that fails before the app runs, and a page of the running app whose script
 * cannot be loaded. The counts matter as much as the messages, because a recovery that does not
 * stop would load the page again and again.
 */
import type { Page } from "@playwright/test";
import type { Backend } from "./support/backend";
import { openConfirmed } from "./support/openConfirmed";
import { expect, test } from "./support/test";

const MISSING = { status: 404, body: "" };
/**
 * The part after the hyphen differs from build to build, so any text without a slash is accepted
 * there.
 */
const ENTRY = /\/assets\/index-[^/]+\.js$/;
const TASKS_PAGE = /\/assets\/TodosPage-[^/]+\.js$/;

/** The addresses from which the page itself was loaded so far. */
function watchLoads(page: Page) {
  // The array is handed out while it still grows, so a caller reads its length anew each time.
  // Only loads after the call are counted, and a change of the hash alone makes no request and
  // adds nothing.
  const loads: string[] = [];
  page.on("request", (request) => request.isNavigationRequest() && loads.push(request.url()));
  return loads;
}

const retryCard = (page: Page) => page.getByRole("alert").filter({ hasText: "客户端页面加载失败" });
const failedPage = (page: Page) => page.getByRole("alert").filter({ hasText: "页面暂时无法打开" });
const tasksPage = (page: Page) => page.getByPlaceholder(/添加任务/);

for (const [what, file] of Object.entries({
  "entry script": ENTRY,
  stylesheet: /\/assets\/index-[^/]+\.css$/,
})) {
  test(`a start without its ${what} is repeated once with empty caches, then says what to do`, async ({
    page,
  }) => {
    await page.goto("/#/todos?view=week");
    // Without a cache to begin with, the empty list of caches further down would prove nothing.
    await page.evaluate(() => caches.open("damaged"));
    await page.route(file, (route) => route.fulfill(MISSING));
    const loads = watchLoads(page);
    await page.reload();
    await expect(retryCard(page)).toBeVisible();
    // The mark of the repeated start stands in the query, before the hash, so that the page and
    // its week view are kept.
    await expect(page).toHaveURL(/\/\?_startup_recover=\d+#\/todos\?view=week$/);
    expect(await page.evaluate(() => caches.keys())).toEqual([]);

    // Neither waiting nor loading again by hand starts a second round.
    await page.waitForTimeout(1000);
    await page.reload();
    await expect(retryCard(page)).toBeVisible();
    // The test's own reload, the one automatic repeat and the reload by hand make three. The first
    // visit came before the counting.
    expect(loads).toHaveLength(3);

    await page.unroute(file);
    await page.getByRole("button", { name: "清理缓存并重试" }).click();
    await expect(tasksPage(page)).toBeVisible();
  });
}

test("a start takes a refused script of another host for no missing file", async ({ page }) => {
  const loads = watchLoads(page);
  // Matches addresses whose path ends in a slash, with or without a query, which is the document
  // and not its assets. The real page is fetched and gets one more script before its closing body
  // tag.
  await page.route(/^[^?]*\/(\?.*)?$/, async (route) => {
    const response = await route.fetch();
    const statistics = '<script src="https://statistics.example/beacon.js"></script></body>';
    await route.fulfill({ response, body: (await response.text()).replace("</body>", statistics) });
  });
  // The browser names the refused address in its console. Waiting for that makes sure that the
  // script had failed before the loads are counted.
  const refused = page.waitForEvent("console", (message) => message.text().includes("statistics.example"));
  await page.goto("/#/todos");
  await refused;
  await expect(tasksPage(page)).toBeVisible();
  expect(loads).toHaveLength(1);
});

test("a page that stays blank is noticed by its watchdog, until a start succeeds", async ({ page }) => {
  // The clock has to be replaced before the page loads, or its timers would run on real time.
  await page.clock.install();
  // An empty script loads without an error and does nothing, so only the time that passes can give
  // the blank page away.
  await page.route(ENTRY, (route) => route.fulfill({ contentType: "text/javascript", body: "" }));
  const loads = watchLoads(page);
  await page.goto("/");
  await page.clock.fastForward(5900);
  await expect(page.locator("#root")).toBeEmpty();
  // At 5900 ms nothing has happened yet, at 6100 ms the page is loaded for the second time; the
  // limit lies between the two.
  await page.clock.fastForward(200);
  await expect.poll(() => loads.length).toBe(2);
  // The second document starts its own watchdog, so the time may only be moved on once it is
  // there. This round ends with the card and not with a third load.
  await page.waitForLoadState();
  await page.clock.fastForward(6100);
  await expect(retryCard(page)).toBeVisible();

  await page.unroute(ENTRY);
  await page.getByRole("button", { name: "清理缓存并重试" }).click();
  await expect(page.getByRole("link", { name: "待办清单" })).toBeVisible();
  const marker = () => page.evaluate(() => sessionStorage.getItem("desktop-startup-recovery"));
  // The mark outlives the moment in which the app appears. It goes only after the watchdog's time
  // has passed as well, and until then a new failure would still count as a repeated one.
  expect(await marker()).toBe("1");
  await page.clock.fastForward(6100);
  expect(await marker()).toBeNull();
});

test("in the desktop shell a failed start is left to the shell", async ({ page }) => {
  const reasons: string[] = [];
  // The exposed function lies on `window`, from where the init script moves it into the bridge
  // before the page's own code looks for one.
  await page.exposeFunction("reportRendererFailure", (reason: string) => reasons.push(reason));
  await page.addInitScript(() => {
    window.desktopBridge = { reportRendererFailure: Reflect.get(window, "reportRendererFailure") };
  });
  await page.route(ENTRY, (route) => route.fulfill(MISSING));
  const loads = watchLoads(page);
  await page.goto("/");
  await expect(page.getByRole("status")).toContainText("客户端正在自动修复…");
  // Leaves time for a second report or an unwanted reload, either of which would break the
  // comparison below.
  await page.waitForTimeout(500);
  expect([reasons, loads.length]).toEqual([["asset"], 1]);
});

test("a page whose script went away with an update comes back by itself", async ({ page }) => {
  const reports: Record<string, string>[] = [];
  await page.route("**/api/client-errors", (route) => {
    // The reports are noted and still passed on to the server.
    reports.push(route.request().postDataJSON());
    return route.continue();
  });
  const loads = watchLoads(page);
  // Until the page has been loaded a second time its script is missing, as after an update that
  // replaced the files. The new load finds it.
  await page.route(TASKS_PAGE, (route) => (loads.length > 1 ? route.continue() : route.fulfill(MISSING)));
  await page.goto("/#/agent");
  await page.getByRole("link", { name: "待办清单" }).click();
  await expect(page.getByRole("status").filter({ hasText: "正在恢复页面" })).toBeVisible();
  await expect(tasksPage(page)).toBeVisible();
  await expect(page).toHaveURL(/\/\?_recover=\d+#\/todos$/);
  expect(reports).toEqual([
    expect.objectContaining({
      route: "/#/todos",
      platform: "web",
      message: expect.stringContaining("TodosPage"),
    }),
  ]);
});

/**
 * A script that is not found is worth two reloads. One that loads but exports no page gets a
 * single one.
 */
const FAILURES = [
  { what: "is missing", answer: MISSING, reloads: 2 },
  { what: "is broken", answer: { contentType: "text/javascript", body: "export {}" }, reloads: 1 },
];
for (const { what, answer, reloads } of FAILURES) {
  test(`a page whose script ${what} for good offers ways out after ${reloads} reloads`, async ({ page }) => {
    await page.route(TASKS_PAGE, (route) => route.fulfill(answer));
    const loads = watchLoads(page);
    await page.goto("/#/todos");
    await expect(failedPage(page)).toBeVisible();
    await page.waitForTimeout(1500);
    // The first visit counts too: three loads for the missing script, two for the broken one.
    expect(loads).toHaveLength(1 + reloads);
    await expect(page.locator("summary")).toHaveText(/^错误详情（[a-z\d]+-[a-z\d]+）$/);

    await page.getByRole("button", { name: "返回 Agent" }).click();
    await expect(page).toHaveURL(/#\/agent$/);
    await expect(failedPage(page)).toHaveCount(0);
    await page.unroute(TASKS_PAGE);
    await page.getByRole("link", { name: "待办清单" }).click();
    await expect(tasksPage(page)).toBeVisible();
  });
}

test("a page does without reminders whose script is missing", async ({ page }) => {
  const asked: string[] = [];
  await page.route(/\/assets\/Reminders-[^/]+\.js$/, (route, request) => {
    asked.push(request.url());
    return route.fulfill(MISSING);
  });
  const loads = watchLoads(page);
  await page.goto("/#/matrix");
  // The script is asked for twice, and then the page stays as it is: its absence must not cost a
  // reload.
  await expect.poll(() => asked.length).toBe(2);
  await page.waitForTimeout(1000);
  expect(loads).toHaveLength(1);
  await expect(page.getByRole("navigation").first()).toBeVisible();
});

test("loading again while the server is slow signs nobody out", async ({ page, account }) => {
  // The first question of who is signed in gets no answer at all, as the handler does nothing. The
  // name must appear nevertheless, and the reload then gets the real answer.
  await page.route("**/api/auth/me", () => {}, { times: 1 });
  await page.goto("/");
  const profile = page.getByRole("button", { name: account.user.username });
  await expect(profile).toBeVisible();
  const confirmed = page.waitForResponse("**/api/auth/me");
  await page.reload();
  await confirmed;
  await expect(profile).toBeVisible();
});

/**
 * The outer promise is settled once the thing is gone. The function that it yields undoes this, so
 * a test can act in between.
 */
type Absence = (world: { page: Page; backend: Backend }) => Promise<() => Promise<unknown>>;
/** Each takes something away, and gives the function that brings it back. */
const ABSENCES: Record<string, Absence> = {
  async network({ page }) {
    await page.context().setOffline(true);
    return () => page.context().setOffline(false);
  },
  async server({ backend }) {
    await backend.stop();
    return () => backend.start();
  },
  // Only the document itself is answered with 502; API and assets still work. The page must
  // therefore not take just any answer for a server that is back.
  async "server behind its proxy"({ page, backend }) {
    const site = new RegExp(`^${backend.origin}/(\\?.*)?$`);
    await page.route(site, (route) => route.fulfill({ status: 502, body: "Bad Gateway" }));
    return () => page.unroute(site);
  },
};
for (const [missing, takeAway] of Object.entries(ABSENCES)) {
  test(`without a ${missing} the page waits for it`, async ({ page, backend }) => {
    const loads = watchLoads(page);
    // On the first load the script fails as with a broken connection, whichever thing is taken
    // away. After the page has started again it is let through.
    await page.route(TASKS_PAGE, (route) => (loads.length > 1 ? route.continue() : route.abort()));
    await openConfirmed(page, "/#/agent");
    const tasks = page.getByRole("link", { name: "待办清单" });
    await expect(page.getByRole("textbox", { name: "发送消息" })).toBeVisible();
    // Comes only after the chat is fully shown, so that nothing but the tasks page is left to be
    // fetched.
    const bringBack = await takeAway({ page, backend });
    await tasks.click();
    await expect(page.getByText("网络恢复后会自动重新载入…")).toBeVisible();
    await bringBack();
    // It asks every few seconds; only then does the page's own start begin.
    await page.waitForURL(/_recover=/);
    await expect(tasksPage(page)).toBeVisible();
  });
}
