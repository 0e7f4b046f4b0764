/*
 * Opens a table of places in the browser and looks at each in the light theme, in the dark one and
 * by keyboard. One backend per worker, with a set clock and a filled account, serves the tests,
 * and the ids from filling it go into the addresses. A place is measured once its text is visible
 * and no request is open. Findings are soft failures, so one bad place doesn't hide those after
 * it.
 */
import AxeBuilder from "@axe-core/playwright";
import type { Page, Request } from "@playwright/test";
import { Backend } from "./support/backend";
import { fillAccount } from "./support/fillAccount";
import { test as base, expect, register, signedInState } from "./support/test";
import { walkByTab } from "./support/walkByTab";
import { launchAddress } from "./support/webmail";

/**
 * The names allowed in addresses are the keys of what `fillAccount` resolves to.
 */
type Ids = Awaited<ReturnType<typeof fillAccount>>;
/** An address with ":name" for an id; a text that it shows and the place before it does not; buttons to press first. */
type Place = [address: string, shows: string, ...presses: string[]];

/**
 * Each key becomes a test of its own. Buttons are found by their whole accessible name, so a
 * changed label, or a count within one such as "已关联 0 项", has to be changed here too. Where
 * several presses are given, their order matters, since one may open what holds the next.
 */
const PLACES: Record<string, Place[]> = {
  agent: [
    ["/#/agent", "打开模型设置"],
    ["/#/agent", "按需使用，也可以直接对话", "对话设置"],
    ["/#/agent?thread=:thread", "确认并执行"],
    ["/#/agent?section=projects", "你的工作空间"],
    ["/#/agent?section=projects", "项目名称", "新建项目"],
    ["/#/agent?project=:project", "我们要做什么"],
    ["/#/agent?project=:project", "引用原资料", "添加或管理项目资料，已关联 0 项"],
    ["/#/agent?section=skills", "能力中心"],
    ["/#/agent?section=connectors", "连接诊断"],
    ["/#/agent?section=connectors&service=feishu", "创建我的飞书 CLI 应用"],
    ["/#/agent?section=connectors&service=wechat_collector", "还没有从微信收集内容"],
    ["/#/agent?section=connectors&service=douyin_favorites", "推荐使用方式"],
    ["/#/agent?section=connectors&service=reading", "立即同步"],
    ["/#/agent?section=connectors&service=mail", "AI 功能开关"],
    ["/#/agent?section=connectors&service=mail", "选择邮箱服务商", "添加其他邮箱"],
  ],
  tasks: [
    ["/#/todos?todo=:todo", "回顾上周进展"],
    ["/#/todos?list=:list", "添加分区", "看板"],
    ["/#/todos?list=:list", "后 14 天", "时间线"],
    ["/#/todos?view=all", "组内排序", "分组与排序"],
    ["/#/todos?view=all", "存为模板", "更多任务选项"],
    ["/#/todos?view=all", "回收站是空的", "回收站"],
    ["/#/matrix", "个未完成任务"],
    ["/#/todos?todo=:todo", "时间段", "设置日期"],
  ],
  "calendar, anniversaries and habits": [
    ["/#/calendar", "日程 2"],
    ["/#/calendar", "跳转到日期", "选择日期，2027年 3月"],
    ["/#/calendar", "整月安排", "选择视图，当前月视图"],
    ["/#/calendar", "快捷操作", "日历设置"],
    ["/#/calendar", "套用 50 分钟专注时段", "添加日程"],
    ["/#/anniversaries", "外婆生日"],
    ["/#/anniversaries", "珍藏每一个重要日子", "编辑：外婆生日"],
    ["/#/anniversaries", "将被删除", "删除：外婆生日"],
    ["/#/habits", "晨跑"],
    ["/#/habits", "调整当天记录", "查看 晨跑 的记录"],
    ["/#/habits", "行动说明", "新建习惯"],
  ],
  "notes and knowledge": [
    ["/#/notes", "值得再读"],
    ["/#/notes?note=:quickNote", "还没有关联记录", "添加关联"],
    ["/#/cloud-notes?note=:note", "第一周"],
    ["/#/cloud-notes?note=:note", "文字色", "更多格式"],
    ["/#/knowledge?view=inbox&source=:source", "每次只改一处"],
    ["/#/knowledge?candidate=:card", "未选择知识库"],
    ["/#/knowledge", "粘贴链接或分享内容", "收集资料"],
    ["/#/knowledge-bases", "篇 Wiki"],
    ["/#/knowledge-bases?base=:base&page=:article", "来源与依据"],
    ["/#/knowledge-bases?base=:base&page=:written", "新建知识", "历史版本"],
    ["/#/knowledge-bases?base=:base", "章节编号", "调整目录"],
    ["/#/knowledge-bases?base=:base&view=graph", "3 条知识"],
  ],
  reading: [
    ["/#/reading", "继续阅读"],
    ["/#/reading", "加入年度计划", "查看《【模拟】山间的邮差》的笔记"],
    ["/#/reading/notes", "加载更多笔记"],
    ["/#/reading/history", "读得最多"],
    ["/#/reading/year?year=2024", "山间的邮差"],
    ["/#/reading/year?year=2024", "查看完整书架", "从书架选择"],
    ["/#/reading/year?year=2024", "自动补全封面与作者", "手动记录"],
  ],
  mail: [
    ["/#/mail/assistant?view=unread", "周末回家吃饭吗"],
    ["/#/mail/assistant?view=aggregate", "发件人邮箱", "新建聚合"],
    ["/#/mail/email/:mail", "生成回复草稿"],
    ["/#/mail/assistant", "抄送", "写邮件"],
    ["/ferrow/mail/unified", "周末回家吃饭吗"],
    ["/ferrow/mail/inbox?threadId=:mailThread", "你可以放心地阅读"],
    ["/ferrow/mail/inbox?threadId=:mailThread", "标签：", "笔记", "添加笔记"],
    ["/ferrow/mail/inbox?threadId=:mailThread", "可总结当前会话", "AI Assistant"],
    ["/ferrow/mail/inbox", "邮件分类", "更多筛选"],
    ["/ferrow/mail/unified", "To:", "写邮件"],
    ["/ferrow/mail/inbox?threadId=:mailThread", "Subject:", "转发"],
    ["/ferrow/settings/general", "默认邮箱别名"],
    ["/ferrow/settings/connections", "账号设置"],
    ["/ferrow/settings/connections", "常用邮箱", "添加邮箱"],
    ["/ferrow/settings/connections", "重新连接邮箱", "账号设置"],
    ["/ferrow/settings/labels", "标签名称", "创建新标签"],
    ["/ferrow/settings/shortcuts", "前往草稿箱"],
    ["/ferrow/settings/ai", "会话摘要"],
  ],
  "settings and administration": [
    ["/#/passwords", "还没有设置密码库"],
    ["/#/settings?tab=system", "跟随系统"],
    ["/#/settings?tab=features", "默认排序方式"],
    ["/#/settings?tab=account", "确认新密码"],
    ["/#/settings?tab=about", "版本更新记录"],
    ["/#/usage-insights", "模块使用分布"],
    ["/#/usage-insights", "不能恢复", "清除所有使用记录"],
    ["/#/admin/dashboard", "最近注册"],
    ["/#/admin/users", "共 1 个用户"],
    ["/#/admin/users", "确认修改", "修改角色"],
    ["/#/admin/users", "不可撤销", "删除用户"],
    ["/#/admin/ai", "尚未启用连接"],
    ["/#/admin/skills", "暂无已上架"],
  ],
};

/** A phone has a frame and some pages of its own. */
const PHONE_PLACES: Place[] = [
  ["/#/habits", "写云笔记", "快速新建"],
  ["/#/habits", "拖动手柄调整", "全部", "编辑"],
  ["/#/habits", "管理头像", "全部", "个人信息"],
  ["/#/habits", "输入关键词开始", "全部", "搜索"],
  ["/#/todos", "查看今天", "打开待办清单"],
  ["/#/todos?view=all", "准备周会"],
  ["/#/todos?view=all", "标记为不做", "任务操作"],
  ["/#/calendar", "日程 2"],
  ["/#/notes", "值得再读"],
  ["/#/reading/history", "读得最多"],
  ["/#/cloud-notes", "每日笔记", "打开笔记本"],
  ["/#/mail/assistant?view=unread", "周末回家吃饭吗"],
  ["/ferrow/mail/inbox", "周末回家吃饭吗"],
];

/** Nothing but colours differs in the dark. */
const COLOUR_RULES = ["color-contrast", "link-in-text-block"];

/**
 * Gives one line of text for each element at fault, so that a failed comparison with the empty
 * list names the rule and the markup. Findings of lesser impact are dropped. Without `rules` axe
 * runs its default set.
 */
async function seriousFindings(page: Page, rules?: string[]) {
  // The legacy mode spares a second tab for each run, and a page that has the engine needs it no second time.
  const axeSource = (await page.evaluate(() => "axe" in window)) ? ";" : undefined;
  // When the engine is already in the window, the lone semicolon is injected in its place and does
  // nothing. Undefined lets the builder bring its own source.
  const axe = new AxeBuilder({ page, axeSource })
    .setLegacyMode()
    .options({ resultTypes: ["violations"], iframes: false });
  // `withRules` comes after `options`, which replaces the options as a whole and would wipe out a
  // choice of rules made before it.
  const { violations } = await (rules ? axe.withRules(rules) : axe).analyze();
  return violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`));
}

/**
 * Holds the request objects and not their addresses, so two requests to one address are waited for
 * separately. It belongs to the module, and the tests of a worker share it one after another.
 */
const unanswered = new Set<Request>();

/**
 * A request counts as answered when the status and headers of its response arrive, which may be
 * before the body is complete.
 */
function watchRequests(page: Page) {
  page.on("request", (request) => unanswered.add(request));
  page.on("response", (response) => unanswered.delete(response.request()));
  page.on("requestfailed", (request) => unanswered.delete(request));
  // What a page sends while it leaves is never heard of again.
  page.on("framenavigated", () => unanswered.clear());
}

/**
 * Visits one place and measures it. The order counts: the presses need the loaded page, the
 * measurements need the settled result, and the dark theme comes second, so that the next call
 * starts by switching back to light. Places without ids in their address can leave `ids` out.
 */
async function check(page: Page, [address, shows, ...presses]: Place, ids: Partial<Ids> = {}) {
  await page.emulateMedia({ colorScheme: "light" });
  // At the same address the dialog of the last place would still be open.
  if (page.url().endsWith(address)) await page.goto("about:blank");
  await page.goto(address.replace(/:(\w+)/g, (_, name: keyof Ids) => String(ids[name])));
  for (const name of presses) {
    const button = page.getByRole("button", { name, exact: true }).first();
    // Unlike a click, a key does not wait for one that is still disabled.
    await expect(button).toBeEnabled();
    // Enter instead of a click, so that the way to each dialog is shown to work without a mouse.
    await button.press("Enter");
  }
  // The same text may also be in the page where it is hidden, so the first visible match is what
  // counts.
  await expect(page.getByText(shows).filter({ visible: true }).first()).toBeVisible();
  // Comparing addresses instead of a count makes a timeout name the requests that are still open.
  await expect.poll(() => [...unanswered].map((request) => request.url())).toEqual([]);

  const root = page.locator("html");
  // The page sets this class itself after the media setting changes. Measuring before it has done
  // so would judge the colours of the other theme.
  await expect(root).not.toContainClass("dark");
  expect.soft(await seriousFindings(page), `${address}, light`).toEqual([]);
  await page.emulateMedia({ colorScheme: "dark" });
  await expect(root).toContainClass("dark");
  // Structure and names were checked in the light, so the second run is narrowed to the colour
  // rules.
  expect.soft(await seriousFindings(page, COLOUR_RULES), `${address}, dark`).toEqual([]);

  // The workspace's frame is the same around every page, so one page walks it for all.
  const isFramed = address.startsWith("/#/") && !/passwords|dashboard|login|register/.test(address);
  const dialogs = "[role=dialog], [role=alertdialog]";
  const hasDialog = presses.length > 0 && (await page.locator(dialogs).count()) > 0;
  // An open dialog is walked alone. Otherwise "/#/notes" is walked in its `main`, while "/#/login"
  // and the addresses under "/ferrow" are walked whole. A press that opens something without a
  // dialog role leaves the choice to the address.
  const area = hasDialog ? dialogs : isFramed ? "main" : "body";
  expect.soft(await walkByTab(page, area), `${address}, by keyboard`).toEqual([]);
  // The frame's own dialogs outlast a change of page.
  if (presses.length > 0) await page.keyboard.press("Escape");
}

/** Which days are grey, red or overdue must not depend on the day of the run. */
const NOW = "2027-03-10T10:00:00+08:00";

const test = base.extend<object, { filled: { backend: Backend; ids: Ids } }>({
  // A backend of its own: the administration shows whatever other tests have left in a shared one.
  filled: [
    // biome-ignore lint/correctness/noEmptyPattern: the first argument must be destructured
    async ({}, use) => {
      const backend = new Backend();
      await backend.start();
      // The clock is set before the account exists, so that registering and filling already happen
      // at the fixed time.
      await backend.lever("clock", { now: NOW });
      backend.administrator = await register(backend);
      // With "system" the theme follows the emulated colour scheme, on which the switch from light
      // to dark in `check` relies.
      await backend.call(backend.administrator, "/settings", { themeMode: "system" }, "PUT");
      // The worker's tests run while `use` is pending; the backend is removed after the last of
      // them.
      await use({ backend, ids: await fillAccount(backend, backend.administrator, new Date(NOW)) });
      await backend.remove();
    },
    { scope: "worker" },
  ],
  // Both options depend on `filled`, so the backend is up and the account complete before a test
  // gets its page. The relative addresses of the places resolve against this origin.
  baseURL: ({ filled }, use) => use(filled.backend.origin),
  storageState: ({ filled: { backend } }, use) => use(signedInState(backend, backend.administrator)),
});

// In one worker, so that the account is filled once.
test.describe.configure({ mode: "default" });
// Nothing fades then, so no colour is measured halfway.
test.use({ reducedMotion: "reduce" });

test.beforeEach(async ({ page, filled: { backend } }) => {
  // Listening has to begin before the first page opens, or its requests would go uncounted.
  watchRequests(page);
  // Holds the page's date at the time the backend was given, while its timers run on.
  await page.clock.setFixedTime(NOW);
  // `page.request` shares its cookies with the page, so those set by this answer hold for the
  // places visited later.
  await page.request.get(await launchAddress(page, backend, backend.administrator));
});

for (const [rooms, places] of Object.entries(PLACES)) {
  test(`${rooms}: no serious finding in either theme, and no need of a mouse`, async ({ page, filled }) => {
    // The places share one page and run in turn. A missing text or button ends the test there,
    // while soft findings let it go on to the next place.
    for (const place of places) await check(page, place, filled.ids);
  });
}

test("the same on a phone", async ({ page }) => {
  // Set before the first address is opened, so that the pages load at phone size from the start.
  await page.setViewportSize({ width: 390, height: 844 });
  for (const place of PHONE_PLACES) await check(page, place);
});

test("the same before signing in", async ({ page }) => {
  // Runs before the page's own scripts at every load, so whatever the signed-in state left in
  // local storage is gone by the time they read it. No account setting applies here, hence the
  // cached preference that makes the theme follow the system.
  await page.addInitScript(() => {
    localStorage.clear();
    localStorage.setItem("prefs_cache:anonymous", JSON.stringify({ themeMode: "system" }));
  });
  await check(page, ["/#/login", "欢迎回来"]);
  await check(page, ["/#/register", "确认密码"]);
});
