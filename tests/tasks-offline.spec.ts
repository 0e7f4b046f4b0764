import { setTimeout } from "node:timers/promises";
import type { Page } from "@playwright/test";
import type { Todo } from "common/tasks";
import type { Account, Backend } from "./support/backend";
import { expect, test } from "./support/test";
import { tryAgain } from "./support/tryAgain";

const row = (page: Page, title: string) => page.locator(".task-row").filter({ hasText: title });
const waiting = (page: Page) => page.getByRole("button", { name: /条待同步修改，查看详情/ });

async function addTask(page: Page, title: string) {
  const field = page.locator("[data-quick-add]");
  await field.fill(title);
  await field.press("Enter");
  await expect(row(page, title)).toBeVisible();
}

async function rename(page: Page, title: string, next: string) {
  const field = page.getByRole("textbox", { name: `重命名任务：${title}` });
  await tryAgain(async (patience) => {
    if (!(await field.isVisible())) await row(page, title).getByText(title, { exact: true }).dblclick();
    await expect(field).toBeFocused(patience);
  });
  await page.keyboard.press("ControlOrMeta+A");
  await page.keyboard.insertText(next);
  await page.keyboard.press("Enter");
  await expect(row(page, next)).toBeVisible();
}

async function remove(page: Page, title: string) {
  await row(page, title).press("Delete");
  await expect(row(page, title)).toHaveCount(0);
}

const tick = (page: Page, title: string) =>
  row(page, title)
    .getByRole("button", { name: /^完成任务/ })
    .click();

async function openAll(page: Page) {
  await page.goto("/#/todos?view=all");
  await expect(page.locator(".task-row").first()).toBeVisible();
}

const seed = (backend: Backend, account: Account, titles: string[]) =>
  Promise.all(titles.map((title) => backend.call<Todo>(account, "/todos", { title })));

async function stored(backend: Backend, account: Account) {
  const todos = await backend.call<Todo[]>(account, "/todos");
  return todos.map(({ title, completed }) => (completed ? `✓ ${title}` : title)).sort();
}

test("a page that woke before its network is whole as soon as that is back", async ({
  page,
  context,
  backend,
  account,
}) => {
  await seed(backend, account, ["买菜"]);
  await page.clock.install();
  await openAll(page);
  const complaints = page.getByText(/^(离线数据|日历订阅加载失败，请重试)$/);
  await context.setOffline(true);
  // No further poll comes to help.
  await page.clock.pauseAt(((await page.evaluate("Date.now()")) as number) + 3_600_000);
  await page.evaluate(() => dispatchEvent(new Event("focus")));
  await expect(complaints).toHaveCount(2);
  await context.setOffline(false);
  await expect(complaints).toHaveCount(0);
});

test("changes made without a network and without a server arrive once, after a reload too", async ({
  page,
  context,
  backend,
  account,
}) => {
  await seed(backend, account, ["买菜", "交水费", "回信", "旧标题", "不要了"]);
  await openAll(page);

  await context.setOffline(true);
  for (const title of ["写提纲", "订会议室", "约体检"]) await addTask(page, title);
  await tick(page, "买菜");
  await rename(page, "旧标题", "新标题");
  await remove(page, "不要了");

  await backend.stop();
  await context.setOffline(false);
  await addTask(page, "取快递");
  await tick(page, "交水费");
  await rename(page, "写提纲", "写完提纲");
  await rename(page, "回信", "回王经理的信");
  await remove(page, "约体检");
  await tick(page, "订会议室");
  // One of them takes back the new task that was deleted, in case the server has got it after all.
  await expect(waiting(page)).toHaveText("9");

  await backend.start();
  await page.reload();
  const expected = [
    "✓ 买菜",
    "✓ 交水费",
    "✓ 订会议室",
    "回王经理的信",
    "新标题",
    "写完提纲",
    "取快递",
  ].sort();
  await expect.poll(() => stored(backend, account)).toEqual(expected);
  await expect(waiting(page)).toHaveCount(0);
  await expect(page.getByRole("img", { name: "等待联网同步" })).toHaveCount(0);
  await expect(row(page, "写完提纲")).toBeVisible();
});

test("changes made offline leave from any page, also after a start on another one", async ({
  page,
  context,
  backend,
  account,
}) => {
  await seed(backend, account, ["买菜"]);
  const open = (address: string) => page.evaluate(`location.hash = "${address}"`);
  await page.goto("/#/habits");
  await expect(page.getByRole("heading", { name: "习惯" }).first()).toBeVisible();
  await open("/todos?view=all");
  await expect(page.locator(".task-row").first()).toBeVisible();
  await context.setOffline(true);
  await addTask(page, "写提纲");
  await tick(page, "买菜");
  await open("/habits");
  await expect(row(page, "写提纲")).toHaveCount(0);
  await context.setOffline(false);
  await expect(page.getByText("离线任务已同步")).toBeVisible();
  expect(await stored(backend, account)).toEqual(["✓ 买菜", "写提纲"]);

  await open("/todos?view=all");
  await expect(page.locator(".task-row").first()).toBeVisible();
  await context.setOffline(true);
  await addTask(page, "订会议室");
  await page.goto("about:blank");
  await context.setOffline(false);
  await page.goto("/#/habits");
  await expect.poll(() => stored(backend, account)).toEqual(["✓ 买菜", "写提纲", "订会议室"]);
});

test("a task sent from another page stands once on the page that opens meanwhile, beside its namesake", async ({
  page,
  context,
  backend,
  account,
}) => {
  await seed(backend, account, ["写提纲"]);
  await page.clock.install();
  await openAll(page);
  const rows = row(page, "写提纲");
  await context.setOffline(true);
  await page.locator("[data-quick-add]").fill("写提纲");
  await page.keyboard.press("Enter");
  await expect(rows).toHaveCount(2);
  await page.evaluate("location.hash = '/habits'");
  await expect(rows).toHaveCount(0);

  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route("**/api/todos", async (route) => {
    if (route.request().method() === "GET") return route.continue();
    const response = await route.fetch();
    await released;
    await route.fulfill({ response });
  });
  await context.setOffline(false);
  await expect.poll(() => stored(backend, account)).toEqual(["写提纲", "写提纲"]);
  await page.evaluate("location.hash = '/todos?view=all'");
  // The server has it already, and here it still waits.
  await expect(rows).toHaveCount(3);
  // No further poll comes to help.
  await page.clock.pauseAt(((await page.evaluate("Date.now()")) as number) + 1000);
  release();
  await expect(rows).toHaveCount(2);
});

test("a reload while the server keeps silent loses nothing that was typed", async ({
  page,
  backend,
  account,
}) => {
  await seed(backend, account, ["旧标题", "不要了"]);
  await openAll(page);
  await page.route("**/api/todos{,/*}", (route) => route.request().method() === "GET" && route.continue());
  await rename(page, "旧标题", "新标题");
  await rename(page, "新标题", "最后的标题");
  await remove(page, "不要了");
  await page.locator("[data-quick-add]").fill("买菜\n洗车");
  await page.keyboard.press("Enter");
  await page.reload();
  await expect(waiting(page)).toHaveText("4");
  await page.unrouteAll();
  await page.reload();
  await expect.poll(() => stored(backend, account)).toEqual(["最后的标题", "买菜", "洗车"].sort());
});

test("a tick gets through to a server that always takes long", async ({ page, backend, account }) => {
  await seed(backend, account, ["买菜"]);
  await openAll(page);
  await page.route("**/api/todos/*", async (route) => {
    if (route.request().method() === "PUT") await setTimeout(2000);
    await route.continue();
  });
  await tick(page, "买菜");
  await expect(page.getByText("离线任务已同步")).toBeVisible();
  await expect(waiting(page)).toHaveCount(0);
  expect(await stored(backend, account)).toEqual(["✓ 买菜"]);
});

test("a task's menu works when the network goes right after the first visit", async ({
  page,
  context,
  backend,
  account,
}) => {
  await seed(backend, account, ["买菜"]);
  // As a network that goes before anything could be fetched in the background.
  await page.route("**/*", async (route) => {
    const isGone = !route.request().isNavigationRequest() && (await page.locator(".task-row").count()) > 0;
    return isGone ? route.abort() : route.continue();
  });
  await openAll(page);
  await context.setOffline(true);
  await row(page, "买菜").click({ button: "right" });
  await page.getByRole("menuitem", { name: /删除/ }).click();
  await expect(row(page, "买菜")).toHaveCount(0);
  await expect(waiting(page)).toHaveText("1");
});

test("two tabs send what waits once between them", async ({ page, context, backend, account }) => {
  await seed(backend, account, ["已有的"]);
  await openAll(page);
  const other = await context.newPage();
  await openAll(other);
  await context.setOffline(true);
  const titles = Array.from({ length: 8 }, (_, index) => `离线任务${index + 1}`);
  for (const title of titles) await addTask(page, title);
  await expect(row(other, "离线任务8")).toBeVisible();
  await context.setOffline(false);
  for (const tab of [page, other]) await expect(waiting(tab)).toHaveCount(0);
  expect(await stored(backend, account)).toEqual(["已有的", ...titles].sort());
  await expect(other.getByRole("img", { name: "等待联网同步" })).toHaveCount(0);
});

for (const { choice, title } of [
  { choice: "使用本机修改", title: "这里写的标题" },
  { choice: "保留云端版本", title: "手机上写的标题" },
]) {
  test(`a task changed in two places shows both texts, and ${choice} settles it`, async ({
    page,
    context,
    backend,
    account,
  }) => {
    const [todo] = await seed(backend, account, ["原来的标题"]);
    await openAll(page);
    await context.setOffline(true);
    await rename(page, "原来的标题", "这里写的标题");
    await backend.call(account, `/todos/${todo?.id}`, { title: "手机上写的标题" }, "PUT");
    await context.setOffline(false);

    const panel = page.getByRole("dialog", { name: "待同步修改" });
    await expect(panel).toContainText("本机标题这里写的标题");
    await expect(panel).toContainText("云端标题手机上写的标题");
    page.on("dialog", (dialog) => dialog.accept());
    await panel.getByRole("button", { name: choice }).click();
    await expect(panel).toHaveCount(0);
    await expect(row(page, title)).toBeVisible();
    expect(await stored(backend, account)).toEqual([title]);
  });
}

test("text under the typing hand is offered when a load takes its task away", async ({
  page,
  backend,
  account,
}) => {
  const fields = [
    { title: "改名的", key: "F2", field: page.getByRole("textbox", { name: /^重命名任务/ }) },
    { title: "打开的", key: "Enter", field: page.getByRole("textbox", { name: "任务标题" }) },
  ];
  const todos = await seed(backend, account, ["改名的", "打开的", "留下的"]);
  await page.clock.install();
  await openAll(page);
  for (const [index, { title, key, field }] of fields.entries()) {
    await row(page, title).press(key);
    await backend.call(account, `/todos/${todos[index]?.id}`, undefined, "DELETE");
    await field.fill(`${title}，写到一半`);
    // Long enough for the page to load again, past its cache.
    await page.clock.fastForward("06:00");
    await expect(field).toHaveCount(0);
    await expect(page.getByRole("definition")).toHaveText(`${title}，写到一半`);
    await page.getByRole("button", { name: "使用本机修改" }).click();
    await expect(waiting(page)).toHaveCount(0);
    await expect(row(page, "写到一半")).toHaveCount(index + 1);
  }
  expect(await stored(backend, account)).toEqual(["打开的，写到一半", "改名的，写到一半", "留下的"]);
});

test("a subtask is offered when a load takes its parent away", async ({ page, backend, account }) => {
  const [parent] = await seed(backend, account, ["父任务", "留下的"]);
  await backend.call(account, "/todos", { title: "第一步", parent_id: parent?.id });
  await page.clock.install();
  await openAll(page);
  await page.getByPlaceholder("添加子任务...").fill("写到一半");
  await backend.call(account, `/todos/${parent?.id}`, undefined, "DELETE");
  await page.clock.fastForward("06:00");
  await expect(page.getByText("新增：写到一半")).toBeVisible();
  await page.getByRole("button", { name: "使用本机修改" }).click();
  await expect(waiting(page)).toHaveCount(0);
  await expect(page.locator(".task-subtasks .task-title")).toHaveText(["第一步", "写到一半"]);
});
