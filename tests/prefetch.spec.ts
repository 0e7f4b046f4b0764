/*
 * These tests cover what the app loads before it is needed, and the notice about the state of the
 * network. Three of them start on the habits page, so that requests for another module there are
 * early ones. Listeners, routes and init scripts are in place before the first navigation, because
 * what is asked during loading would be missed otherwise. The prefetched data or code is then used
 * by opening the page it belongs to, or inspected where it landed.
 */
import type { Page } from "@playwright/test";
import type { Todo } from "common/tasks";
import { openConfirmed } from "./support/openConfirmed";
import { expect, test } from "./support/test";

test.use({ prefetch: true });

/**
 * Hands back the array at once and goes on filling it, so it must be called before the navigation
 * and read later. A request for /api/notes?page=2 is kept as /notes, since the pathname has no
 * query. Repeats are kept, which the count of one below relies on.
 */
const requestsOf = (page: Page) => {
  const paths: string[] = [];
  page.on("request", (request) => {
    const { pathname } = new URL(request.url());
    if (pathname.startsWith("/api/")) paths.push(pathname.slice("/api".length));
  });
  return paths;
};

test("pointing at a module asks once for what its page will ask for", async ({ page }) => {
  // Without an idle moment and the slow timers nothing else is fetched ahead of time.
  await page.addInitScript(() => {
    // Kept before the replacement, or the wrapper would call itself without end.
    const start = window.setTimeout;
    Object.assign(window, {
      requestIdleCallback: () => 0,
      // A delay of 4999 keeps its callback, one of 5000 gets an empty one. The timer is made in
      // both cases, so callers still get an id they can clear.
      setTimeout: (callback: () => void, delay = 0, ...rest: unknown[]) =>
        start(delay < 5000 ? callback : () => {}, delay, ...rest),
    });
  });
  const paths = requestsOf(page);
  await page.goto("/#/habits");
  const entry = (name: string) => page.getByRole("navigation").getByRole("link", { name });
  await entry("待办清单").hover();
  // Pointed at twice with another entry in between, so the second time is a real entering that
  // could ask for the notes again.
  await entry("随手记").hover();
  await entry("云笔记").hover();
  await entry("随手记").hover();
  await expect.poll(() => paths).toEqual(expect.arrayContaining(["/notes", "/tags", "/notes/stats"]));
  // All that was asked before this is on record then.
  await page.evaluate(() => fetch("/api/version"));
  expect(paths.filter((path) => path === "/notes")).toHaveLength(1);
  expect(paths).not.toContain("/todos");
});

for (const [name, path, record] of [
  ["随手记", "/notes", { content: "河边的雾" }],
  ["知识库", "/knowledge-bases", { name: "河边的雾" }],
] as const) {
  test(`${path} opens with the very list that was fetched ahead`, async ({ page, backend, account }) => {
    await backend.call(account, path, record);
    // Whole addresses with their query: the same list asked twice counts as one, a list asked with
    // other parameters makes a second.
    const lists = new Set<string>();
    const isList = (url: string) => new URL(url).pathname === `/api${path}`;
    page.on("request", (request) => {
      if (isList(request.url())) lists.add(request.url());
    });
    await page.goto("/#/habits");
    const entry = page.getByRole("navigation").getByRole("link", { name, exact: true });
    // The wait starts before the pointer moves, or a quick answer could slip by. The click comes
    // only when the early list has arrived.
    await Promise.all([page.waitForResponse((response) => isList(response.url())), entry.hover()]);
    await entry.click();
    await expect(page.getByRole("main")).toContainText("河边的雾");
    expect([...lists]).toHaveLength(1);
  });
}

test("a page whose early fetch failed opens without a reload once the network is back", async ({ page }) => {
  let isDown = true;
  let failures = 0;
  await page.route(/EisenhowerMatrix/, (route) => {
    // Read at each request, so turning the flag lets later ones through while the route stays.
    if (!isDown) return route.continue();
    failures += 1;
    return route.abort();
  });
  await page.goto("/#/habits");
  await expect.poll(() => failures).toBeGreaterThan(0);
  isDown = false;
  let loads = 0;
  // The first load is over once goto returns, so only a later one counts. The change of hash below
  // fires no load event of its own.
  page.on("load", () => {
    loads += 1;
  });
  await page.evaluate(() => {
    location.hash = "#/matrix";
  });
  await expect(page.getByRole("heading", { name: "四象限矩阵" })).toBeVisible();
  expect(loads).toBe(0);
});

test("what is fetched for other pages makes no letters smaller, into which a phone would zoom", async ({
  page,
  backend,
  account,
}) => {
  await page.setViewportSize({ width: 390, height: 844 });
  const { id } = await backend.call<Todo>(account, "/todos", { title: "例", description: "河边的雾" });
  await page.goto(`/#/todos?todo=${id}`);
  // The size is telling only once the styles of both other pages are in the document, for it is
  // their rules that might change it.
  await page.waitForFunction(() => {
    const styles = Array.from(document.styleSheets, ({ href }) => href);
    return ["note-page", "ArticleReader"].every((name) => styles.some((address) => address?.includes(name)));
  });
  await expect(page.getByRole("textbox", { name: "任务描述" })).toHaveCSS("font-size", "16px");
});

test("tells that the device is offline, and for a moment that it no longer is", async ({ page, context }) => {
  await openConfirmed(page, "/#/habits");
  await expect(page.getByRole("complementary", { name: "侧边栏" })).toBeVisible();
  const offline = page.getByText("设备当前离线；读取内容可能仍可用，写入操作请等网络恢复后确认结果");
  const restored = page.getByText("网络已恢复，可以重新执行失败的操作");
  await context.setOffline(true);
  await expect(offline).toBeVisible();
  await context.setOffline(false);
  // Looked for first, because this message goes away by itself, as the last line expects.
  await expect(restored).toBeVisible();
  await expect(offline).toHaveCount(0);
  await expect(restored).toHaveCount(0);
});
