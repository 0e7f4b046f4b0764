import type { Page } from "@playwright/test";
import type { TodoList } from "common/tasks";
import { centreOf, dragWithFinger, drawn, takenUp } from "./support/dragging";
import { expect, signedInState, test } from "./support/test";

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };
test.use(PHONE);

const bottomBar = (page: Page) => page.getByRole("navigation", { name: "底部导航" });
const allButton = (page: Page) => bottomBar(page).getByRole("button", { name: "全部" });
const zone = (page: Page, name: string) => page.getByRole("region", { name });
const handle = (page: Page, label: string) => page.getByRole("button", { name: `拖动${label}` });
const result = (page: Page) => page.getByLabel("功能调整结果");

async function editModules(page: Page) {
  await page.goto("/#/notes");
  await allButton(page).tap();
  await page.getByRole("button", { name: "编辑" }).tap();
}

/** Takes a tile up and presses keys; between them the tiles are measured. */
async function dragWithKeys(page: Page, label: string, ...keys: string[]) {
  await drawn(page);
  await handle(page, label).press("Space");
  await takenUp(page, handle(page, label));
  for (const key of keys) {
    await page.keyboard.press(key);
    await drawn(page);
  }
}

test("the app bar names every page; some pages lead on to their settings", async ({
  page,
  backend,
  account,
}) => {
  const name = "二〇二六年第一季度产品路线图与跨部门协作事项跟踪";
  const { id } = await backend.call<TodoList>(account, "/todo-lists", { name, color: "#3b82f6" });
  const titles: [address: string, title: string, settings?: string][] = [
    ["/todos", "今天"],
    ["/todos?view=week", "未来 7 天"],
    ["/todos?view=constructor", "待办"],
    [`/todos?list=${id}&view=week`, name],
    [`/todos?list=${id + 100_000}`, "我的清单"],
    ["/todos?list=abc&view=tomorrow", "明天"],
    ["/todos?tag=工作%2F会议&list=1", "# 工作/会议"],
    ["/todos?calendar=feishu&tag=x", "飞书"],
    ["/todos?calendar=team", "日历订阅"],
    ["/reading/books/3", "读书"],
    ["/usage-insights", "使用习惯分析"],
    ["/settings", "设置"],
    ["/matrix", "四象限", "matrix"],
    ["/habits", "习惯", "habits"],
  ];
  for (const [address, title, settings] of titles) {
    await page.goto(`/#${address}`);
    await expect(page.getByRole("banner").getByRole("heading"), address).toHaveText(title);
    const link = page.getByRole("toolbar").getByRole("link", { name: `${title}设置` });
    await expect(link, address).toHaveCount(settings ? 1 : 0);
    if (settings) await expect(link).toHaveAttribute("href", `#/settings?tab=features&module=${settings}`);
  }
  await page.goto("/#/calendar");
  await expect(allButton(page)).toBeVisible();
  await expect(page.getByRole("banner").getByRole("heading")).toHaveCount(0);
});

test("a page begins at its top, wherever the last one was left", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 400 });
  const scrolled = () => page.getByRole("main").evaluate((area) => area.scrollTop);
  const open = async (address: string, shows: string) => {
    await page.goto(address);
    await expect(page.getByRole("button", { name: shows })).toBeAttached();
  };
  // Known from before, so that no loading state stands between the two.
  await open("/#/habits", "创建第一个习惯");
  await open("/#/anniversaries", "添加第一个纪念日");
  await page.getByRole("button", { name: "添加第一个纪念日" }).scrollIntoViewIfNeeded();
  expect(await scrolled()).toBeGreaterThan(0);
  await open("/#/habits", "创建第一个习惯");
  expect(await scrolled()).toBe(0);
});

test("the bottom bar shows the chosen modules", async ({ page, backend, account }) => {
  const bars: [stored: string | undefined, shown: string, current: string][] = [
    [undefined, "Agent 待办 随手记 日历", "随手记"],
    ["[]", "", "全部"],
    [
      '["ai","weread","mail","habits","matrix","todos","notes","calendar"]',
      "Agent 读书 邮箱 习惯 四象限 待办",
      "全部",
    ],
  ];
  for (const [stored, shown, current] of bars) {
    if (stored) await backend.call(account, "/settings", { mobileBottomNavKeys: stored }, "PUT");
    await page.goto("/#/notes");
    await page.reload();
    await expect(bottomBar(page).getByRole("link")).toHaveText(shown.split(" ").filter(Boolean));
    await expect(bottomBar(page).locator("[aria-current]")).toHaveText(current);
  }
});

test("quick create opens the page with its composer's key", async ({ page }) => {
  const visited: string[] = [];
  page.on("framenavigated", (frame) => visited.push(new URL(frame.url()).hash));
  await page.goto("/#/agent");
  await expect(allButton(page)).toBeVisible();
  const create = page.getByRole("button", { name: "快速新建", exact: true });
  await expect(create).toHaveCount(0);

  for (const [label, address] of [
    ["添加待办", "#/todos?compose=todo"],
    ["写云笔记", "#/cloud-notes?compose=cloud-note"],
    ["新建日程", "#/calendar?compose=event"],
    ["新建随手记", "#/notes?compose=note"],
  ] as const) {
    // Afresh, without the composer that the page before is opening.
    await page.goto("about:blank");
    await page.goto("/#/matrix");
    await create.tap();
    await expect(create).toBeHidden();
    await page.getByRole("dialog", { name: "快速新建" }).getByRole("button", { name: label }).tap();
    await expect.poll(() => visited).toContain(address);
    await expect(page.getByRole("dialog", { name: "快速新建" })).toHaveCount(0);
  }
});

test("the drawer leads to lists, outside calendars and tags", async ({ page, backend, account }) => {
  const folder = await backend.call<{ id: number }>(account, "/todo-list-folders", { name: "公司" });
  const list = await backend.call<TodoList>(account, "/todo-lists", { name: "招聘", color: "#ef4444" });
  await backend.call(account, `/todo-lists/${list.id}`, { folder_id: folder.id }, "PUT");
  for (const title of ["写职位描述", "约面试"])
    await backend.call(account, "/todos", { title, list_id: list.id, tags: "工作/招聘" });
  await backend.lever("outside-events", {
    user: account.user.id,
    events: [{ title: "周会", start_time: "2026-03-02T10:00:00+08:00" }],
  });

  await page.goto("/#/todos");
  const opener = page.getByRole("button", { name: "打开待办清单" });
  const drawer = page.getByRole("dialog", { name: "待办清单" });
  const title = page.getByRole("banner").getByRole("heading");
  await opener.tap();
  await expect(drawer.getByRole("link", { name: /招聘/ })).toHaveCount(1);
  await drawer.getByRole("button", { name: /公司/ }).tap();
  await drawer.getByRole("link", { name: "招聘 2" }).first().tap();
  await expect(title).toHaveText("招聘");
  await expect(drawer).toHaveCount(0);

  await opener.tap();
  await drawer.getByRole("button", { name: "飞书，1 个日程" }).tap();
  await expect(title).toHaveText("飞书");
  await expect(drawer).toHaveCount(0);

  // What was loaded before stays when the server fails.
  await page.route("**/api/todo-lists", (route) => route.fulfill({ status: 503, json: {} }));
  await opener.tap();
  await drawer.getByRole("link", { name: "招聘 2" }).tap();
  await expect(title).toHaveText("# 工作/招聘");

  await opener.tap();
  await drawer.getByRole("button", { name: "关闭" }).tap();
  await expect(drawer).toHaveCount(0);
  await opener.tap();
  await page.touchscreen.tap(370, 400);
  await expect(drawer).toHaveCount(0);
});

test("the app bar names the tasks that are shown, also after one was added or looked up", async ({
  page,
  backend,
  account,
}) => {
  const list = await backend.call<TodoList>(account, "/todo-lists", { name: "招聘" });
  const todo = await backend.call<{ id: number }>(account, "/todos", {
    title: "写职位描述",
    list_id: list.id,
  });
  const title = page.getByRole("banner").getByRole("heading");
  const rows = page.locator("[data-task-id]");
  const opened = page.getByRole("textbox", { name: "任务标题" });
  async function create(name: string) {
    await page.getByRole("button", { name: "快速新建", exact: true }).tap();
    await page.getByRole("button", { name: "添加待办" }).tap();
    await page.getByRole("textbox", { name: "任务名称" }).fill(name);
    await page.keyboard.press("Enter");
  }
  await page.goto(`/#/todos?list=${list.id}`);
  await expect(rows).toHaveText([/写职位描述/]);

  await create("约面试");
  await expect(rows).toHaveText([/约面试/, /写职位描述/]);
  await expect(title).toHaveText("招聘");

  await bottomBar(page).getByRole("link", { name: "待办" }).tap();
  await expect(title).toHaveText("今天");
  await expect(rows).toHaveText([/约面试/]);

  await page.goto(`/#/todos?todo=${todo.id}`);
  await expect(opened).toHaveValue("写职位描述");
  await expect(title).toHaveText("全部任务");
  await page.reload();
  await expect(opened).toHaveValue("写职位描述");

  await page.goBack();
  await create("订会议室");
  await expect(rows).toHaveCount(3);
  await expect(title).toHaveText("全部任务");
  await expect(opened).toHaveCount(0);
});

const expectBottomBar = (page: Page, labels: string) =>
  expect(bottomBar(page).getByRole("link")).toHaveText(labels.split(" "));

test("the bottom bar is arranged with finger, mouse or keyboard, for every browser of the user", async ({
  page,
  browser,
  backend,
  account,
}) => {
  await editModules(page);
  await dragWithFinger(page, handle(page, "习惯"), handle(page, "待办清单"));
  await expect(result(page)).toHaveText("习惯已放入底部按钮");
  await expectBottomBar(page, "Agent 习惯 待办 随手记 日历");

  await drawn(page);
  await handle(page, "日历").hover();
  await page.mouse.down();
  const target = await centreOf(handle(page, "Agent"));
  await page.mouse.move(target.x, target.y, { steps: 5 });
  await drawn(page);
  await page.mouse.up();
  await expectBottomBar(page, "日历 Agent 习惯 待办 随手记");

  // Three tiles a row: from 待办 up to 日历, then from 随手记 down into the other zone.
  await dragWithKeys(page, "待办清单", "ArrowUp", "Space");
  await expectBottomBar(page, "待办 日历 Agent 习惯 随手记");
  await expect(handle(page, "待办清单")).toBeFocused();
  await dragWithKeys(page, "随手记", "ArrowDown", "Space");
  await expect(result(page)).toHaveText("随手记已放入全部功能");
  await expectBottomBar(page, "待办 日历 Agent 习惯");
  await expect(handle(page, "随手记")).toBeFocused();

  await page.getByRole("button", { name: "日历移入全部功能" }).tap();
  await expectBottomBar(page, "待办 Agent 习惯");
  await expect(page.getByText("已保存")).toBeVisible();

  const elsewhere = await browser.newContext({
    ...PHONE,
    baseURL: backend.origin,
    storageState: signedInState(backend, account),
  });
  const second = await elsewhere.newPage();
  await second.goto("/#/agent");
  await expectBottomBar(second, "待办 Agent 习惯");
  await allButton(second).tap();
  await expect(zone(second, "全部功能").getByRole("link")).toHaveText(
    "四象限 随手记 纪念日 云笔记 邮箱 读书 知识库 知识整理 密码管理 日历".split(" "),
  );
  await elsewhere.close();
});

test("the bottom bar keeps what another device has put there meanwhile", async ({
  page,
  backend,
  account,
}) => {
  await editModules(page);
  const elsewhere = { mobileBottomNavKeys: '["agent","todos","notes","calendar","mail"]' };
  await backend.call(account, "/settings", elsewhere, "PUT");
  await page.getByRole("button", { name: "日历移入全部功能" }).tap();
  await expectBottomBar(page, "Agent 待办 随手记 邮箱");
});

test("Escape ends a drag and nothing else", async ({ page }) => {
  await editModules(page);
  const finish = page.getByRole("button", { name: "完成" });
  await handle(page, "日历").hover();
  await page.mouse.down();
  const target = await centreOf(handle(page, "Agent"));
  await page.mouse.move(target.x, target.y, { steps: 5 });
  await page.keyboard.press("Escape");
  await expect(result(page)).toHaveText("已取消拖动");
  await page.mouse.up();

  await dragWithKeys(page, "日历", "ArrowUp", "Escape");
  await expect(result(page)).toHaveText("已取消拖动");
  await expect(finish).toBeFocused();
  await expectBottomBar(page, "Agent 待办 随手记 日历");
  await page.keyboard.press("Space");
  await expect(page.getByRole("button", { name: "编辑" })).toBeVisible();
});

test("a full bottom bar takes no more, an empty one is reached with the keyboard", async ({
  page,
  backend,
  account,
}) => {
  const full = '["agent","todos","notes","calendar","habits","mail"]';
  await backend.call(account, "/settings", { mobileBottomNavKeys: full }, "PUT");
  await editModules(page);
  const refusal = "底部已放满 6 个功能，请先移出一个";
  await page.getByRole("button", { name: "读书移入底部按钮" }).tap();
  await expect(result(page)).toHaveText(refusal);
  await page.getByRole("button", { name: "完成" }).tap();
  await page.getByRole("button", { name: "编辑" }).tap();
  await expect(result(page)).toHaveText("");
  await dragWithFinger(page, handle(page, "四象限"), handle(page, "Agent"));
  await expect(result(page)).toHaveText(refusal);
  await expectBottomBar(page, "Agent 待办 随手记 日历 习惯 邮箱");

  await backend.call(account, "/settings", { mobileBottomNavKeys: "[]" }, "PUT");
  await page.reload();
  await editModules(page);
  await dragWithKeys(page, "Agent", "ArrowUp", "Space");
  await expectBottomBar(page, "Agent");
});

test("a change that could not be saved is kept and sent again on request", async ({
  page,
  backend,
  account,
}) => {
  await editModules(page);
  await expect(page.getByText("已保存")).toBeVisible();
  await page.route("**/api/settings", (route) => route.fulfill({ status: 503, json: {} }));
  await page.getByRole("button", { name: "日历移入全部功能" }).tap();
  const retry = page.getByRole("button", { name: "保存失败，点击重试" });
  await expect(retry).toBeVisible();
  await expectBottomBar(page, "Agent 待办 随手记");
  await page.unroute("**/api/settings");
  await retry.tap();
  await expect(page.getByText("已保存")).toBeVisible();
  expect(await backend.call(account, "/settings")).toMatchObject({
    mobileBottomNavKeys: '["agent","todos","notes"]',
  });
});

test("the bottom bar can be edited only once the stored one has arrived", async ({
  page,
  backend,
  account,
}) => {
  await backend.call(account, "/settings", { mobileBottomNavKeys: '["notes","calendar"]' }, "PUT");
  await page.route("**/api/settings", (route) => route.fulfill({ status: 503, json: {} }));
  const failed = page.waitForResponse("**/api/settings");
  await page.goto("/#/notes");
  await failed;
  await allButton(page).tap();
  const edit = page.getByRole("button", { name: "编辑" });
  await expect(edit).toBeDisabled();
  await page.unroute("**/api/settings");
  await edit.tap();
  await page.getByRole("button", { name: "日历移入全部功能" }).tap();
  await expect
    .poll(() => backend.call(account, "/settings"))
    .toMatchObject({ mobileBottomNavKeys: '["notes"]' });
});
