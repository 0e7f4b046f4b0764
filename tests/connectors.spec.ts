import type { Locator, Page } from "@playwright/test";
import { expect, test } from "./support/test";

test.use({ permissions: ["clipboard-read", "clipboard-write"] });

const HUB = "/#/agent?section=connectors";
const button = (within: Page | Locator, name: string) => within.getByRole("button", { name, exact: true });
const link = (page: Page, name: string) => page.getByRole("link", { name, exact: true });
const openService = (page: Page, label: string) =>
  page
    .getByRole("region", { name: "服务连接" })
    .getByRole("button", { name: new RegExp(`^${label}`) })
    .click();

async function deskBehind(opener: Locator) {
  const opened = opener.page().context().waitForEvent("page");
  await opener.click();
  return opened;
}

/** Presses a button of the desk and waits for the page that answers it. */
async function press(desk: Page, name: string, answer: string) {
  await button(desk, name).click();
  await expect(desk.getByRole("status")).toContainText(answer);
}

/** From a service's panel, and back into it. */
async function diagnostics(page: Page) {
  await page.bringToFront();
  await button(page, "返回全部连接").click();
  await page.evaluate(() => navigator.clipboard.writeText(""));
  await button(page, "复制诊断").click();
  const copied = () => page.evaluate(() => navigator.clipboard.readText());
  await expect.poll(copied).toContain("services");
  const text = await copied();
  expect(text).not.toMatch(/ticket|demo/);
  await page.goBack();
  return JSON.parse(text).services;
}

test("Feishu is connected at the desk, fills the calendar, serves the agent within its grant, and expires", async ({
  page,
}) => {
  await page.goto(`${HUB}&view=old`);
  await expect(page).toHaveURL(/section=connectors$/);
  await page.getByText("AI 使用权限").click();
  const grant = page.getByRole("article", { name: "飞书连接器" });
  await grant.getByLabel("修改任务").check();
  await button(grant, "启用权限").click();
  await expect(button(grant, "保存权限")).toBeEnabled();
  await grant.getByRole("link", { name: "去配置连接 →" }).click();
  await expect(page.getByText("模拟服务：未连接真实的飞书，这里的操作不会到达它。")).toBeVisible();
  await press(await deskBehind(button(page, "创建我的飞书 CLI 应用")), "确认创建", "应用已创建");
  const desk = await deskBehind(button(page, "授权读取我的飞书内容"));
  await press(desk, "同意授权", "已同意授权");
  await button(page, "我已完成授权").click();
  await expect(page.getByText("已连接：飞书用户（模拟）")).toBeVisible();

  const calendar = page.getByRole("region", { name: "自动化流程：飞书日历" });
  // The save stands although the read after it fails.
  await page.route("**/feishu/cli/modules", (route) => route.fulfill({ status: 500, json: {} }), {
    times: 1,
  });
  await calendar.getByRole("switch").check();
  await expect(calendar).toContainText("上次同步：");
  await expect(calendar.getByRole("switch")).toBeChecked();
  await press(desk, "让服务出现故障", "故障");
  await button(calendar, "立即同步").click();
  await expect(calendar).toContainText("上次同步失败：飞书暂时无法访问");
  await press(desk, "恢复服务", "已恢复");
  await button(calendar, "立即同步").click();
  await expect(calendar).toContainText("新增 0 · 更新 0");

  await button(page, "返回全部连接").click();
  await expect(grant).toContainText("连接就绪");
  await page.goto("/#/agent");
  await button(page, "对话设置").click();
  await page.getByRole("button", { name: /^技能与连接器/ }).click();
  await page.getByRole("checkbox", { name: /^飞书连接器/ }).check();
  await button(page.getByRole("dialog"), "关闭对话设置").click();
  await page.getByRole("textbox", { name: "发送消息" }).fill("在飞书创建任务 写周报");
  await button(page, "发送消息").click();
  await button(page, "确认并执行").click();
  await expect(page.getByLabel("第 1 轮对话")).toHaveAttribute("data-status", "completed");
  await press(desk, "让授权过期", "过期");
  await expect(desk.getByRole("region", { name: "软件推送的内容" })).toContainText("创建了任务「写周报」");

  await page.goto("/#/todos?calendar=feishu");
  await expect(page.getByText("【模拟】项目周会")).toHaveCount(1);
  await page.goto(`${HUB}&service=feishu`);
  await expect(button(page, "授权读取我的飞书内容")).toBeVisible();
  expect((await diagnostics(page)).feishu).toMatchObject({ configured: true, authorized: false });
});

test("WeChat binds by itself without losing an edited rule, and files what is forwarded", async ({
  page,
}) => {
  await page.goto(HUB);
  await openService(page, "企业微信收集");
  await button(page, "生成绑定口令").click();
  const command = await page.getByText(/^绑定 \w{8}$/).innerText();
  await page.getByLabel("归属").selectOption("work");
  const desk = await deskBehind(link(page, "添加Kelvadore小助手"));
  await desk.getByLabel("消息内容").fill(command);
  await press(desk, "发给待办助手", "绑定成功");
  await expect(page.getByText("微信已绑定")).toBeVisible();
  await expect(page.getByLabel("归属")).toHaveValue("work");
  const saved = page.waitForResponse("**/wechat-collector/preferences");
  await button(page, "保存规则").click();
  await saved;

  await desk.getByLabel("消息内容").fill("间隔重复的三个要点");
  await press(desk, "发给知识助手", "已收集");
  await button(page, "刷新").click();
  await expect(page.getByRole("region", { name: "最近收集" })).toContainText("间隔重复的三个要点");
  expect((await diagnostics(page)).wechat_collector.bound).toBe(true);
  await expect(page.getByLabel("归属")).toHaveValue("work");
  page.once("dialog", (dialog) => dialog.accept());
  await button(page, "解除绑定").click();
  await expect(button(page, "生成绑定口令")).toBeEnabled();
});

test("Douyin counts what it collected, and calls it no success when every share failed", async ({ page }) => {
  await page.clock.install();
  // Without the list of modules nothing can be filed, so its failure must offer another try.
  await page.route("**/knowledge/meta", (route) => route.fulfill({ status: 500, json: {} }), { times: 1 });
  await page.goto(`${HUB}&service=douyin_favorites`);
  await button(page, "重试").click();
  const result = page.getByRole("region", { name: "本次同步结果" });
  const text = page.getByLabel("分享文案或链接");
  await text.fill("看看 https://v.douyin.com/a/\n再看 https://v.douyin.com/a/");
  await page.goto("/#/habits");
  await expect(text).toHaveCount(0);
  await page.goBack();
  await button(page, "加入待审核").click();
  await expect(result).toContainText("识别 2 条，新增 1 条，跳过重复 1 条。");

  await text.fill("https://example.com/b");
  await expect(result).toHaveCount(0);
  await page.clock.pauseAt(Date.now() + 600_000);
  await button(page, "加入待审核").click();
  await expect(page.getByRole("alert")).toContainText("同步失败");
  await expect(result).toContainText("失败 1 条");
});

test("WeRead takes the desk's code out of a pasted text, and its panel follows an expiry", async ({
  page,
}) => {
  await page.goto(`${HUB}&service=reading`);
  const desk = await deskBehind(link(page, "打开官方授权页"));
  async function connect() {
    await press(desk, "获取授权码", "已生成");
    await page.getByLabel("手动粘贴授权码").fill(`授权码："${await desk.locator("code").innerText()}"<br>`);
    // The browser does not offer to keep it as the password of the sign-in here.
    await expect(page.getByLabel("手动粘贴授权码")).toHaveAttribute("autocomplete", "one-time-code");
    await page.getByLabel("手动粘贴授权码").press("Enter");
    await expect(page.getByText("已连接", { exact: true })).toBeVisible();
  }
  await connect();
  await button(page, "立即同步").click();
  await expect(page.getByText(/^上次同步：/)).toBeVisible();

  await press(desk, "让授权过期", "已过期");
  await button(page, "立即同步").click();
  await expect(page.getByRole("region", { name: "微信读书连接" })).toContainText("授权已过期");
  expect((await diagnostics(page)).reading).toMatchObject({ connected: false, status: "expired" });
  await connect();
  page.once("dialog", (dialog) => dialog.accept());
  await button(page, "断开连接").click();
  await expect(page.getByLabel("手动粘贴授权码")).toHaveValue("");
});
