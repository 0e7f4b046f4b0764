import type { Page } from "@playwright/test";
import type { UsageReport } from "common/usage";
import { expect, register, signedInState, test } from "./support/test";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

test("the report shows what was done while recording was on, until it is cleared", async ({
  page,
  backend,
  account,
}) => {
  const recording = page.getByRole("switch", { name: "使用习惯记录" });
  const rowOf = (module: string) => page.getByRole("listitem").filter({ hasText: module });
  /** Lets the tracker send its batches until the server has so many visits. */
  const visitsArrive = (visits: number) =>
    expect
      .poll(async () => {
        await page.clock.fastForward(5000);
        const report = await backend.call<UsageReport>(account, "/usage/insights?days=7&time_zone=UTC");
        return report.summary.visits;
      })
      .toBe(visits);

  await backend.call(account, "/habits", { name: "开启之前" });
  await page.clock.install();
  await page.goto("/#/usage-insights");
  await expect(page.getByText("还没有使用记录")).toBeVisible();
  await recording.click();
  await expect(page.getByText("记录正在积累")).toBeVisible();

  await page.getByRole("link", { name: "习惯", exact: true }).click();
  await visitsArrive(1);
  await backend.call(account, "/habits", { name: "喝水" });
  await page.getByRole("link", { name: "纪念日" }).click();
  await visitsArrive(2);
  await page.goto("/#/usage-insights");
  await expect(rowOf("习惯")).toContainText(/1 次访问 · 1 次点击 · 1 次数据操作/);
  await expect(rowOf("纪念日")).toContainText(/1 次访问 · 0 次点击 · 0 次数据操作/);
  await button(page, "7 天").click();
  await expect(page.getByRole("group", { name: "每日活跃时长" }).getByRole("button")).toHaveCount(7);

  await recording.click();
  await expect(page.getByText("记录已暂停，以下是已保留的数据。")).toBeVisible();
  await page.route("**/api/usage/events", (route) =>
    route.fulfill({ status: 409, json: { error: "稍后再试" } }),
  );
  await button(page, "清除所有使用记录").click();
  await button(page, "确认清除").click();
  await expect(page.getByRole("alertdialog").getByRole("alert")).toHaveText("稍后再试");
  await page.unrouteAll();
  await button(page, "确认清除").click();
  await expect(page.getByText("全部使用记录已清除。")).toBeVisible();
  await expect(page.getByText("还没有使用记录")).toBeVisible();
  await expect(recording).not.toBeChecked();
});

test("a user with an open tab is promoted, demoted and deleted, and each holds at once", async ({
  page,
  browser,
  backend,
  account,
}) => {
  const { username } = account.user;
  const storageState = signedInState(backend, backend.administrator);
  const context = await browser.newContext({ storageState });
  await context.addInitScript("window.withoutPrefetch = true");
  const admin = await context.newPage();
  const row = admin.getByRole("row").filter({ hasText: username });

  async function giveRole(label: string) {
    await button(admin, "修改角色").click();
    await expect(button(admin, "确认修改")).toBeDisabled();
    await button(admin, label).click();
    await button(admin, "确认修改").click();
    await expect(row).toContainText(label);
  }

  await admin.goto("/#/admin/users");
  await admin.getByRole("searchbox").fill(username.toUpperCase());
  await expect(admin.getByText("共 1 个用户")).toBeVisible();
  await giveRole("管理员");
  await page.goto("/#/admin/usage");
  await expect(page.getByRole("region", { name: "匿名样本概览" })).toBeVisible();
  await giveRole("普通用户");
  await button(page, "刷新使用报告").click();
  await expect(page.getByRole("alert")).toContainText("当前账号没有管理权限");

  await button(admin, "删除用户").click();
  await admin.keyboard.insertText(`${username} `);
  await expect(button(admin, "确认删除")).toBeDisabled();
  await admin.keyboard.press("Backspace");
  await page.goto("/#/agent");
  await page.getByRole("textbox", { name: /发送消息/ }).fill("演示慢速回答");
  await page.locator("main").getByRole("button", { name: "发送消息" }).click();
  await expect(page.getByLabel("第 1 轮对话")).toBeVisible();
  await button(admin, "确认删除").click();
  await expect(admin.getByText("未找到匹配的用户")).toBeVisible();
  // On a busy machine the answer may have ended first, and an idle tab asks nothing until one turns to it.
  await page.evaluate(() => dispatchEvent(new Event("focus")));
  await expect(page).toHaveURL(/#\/login$/);

  await admin.getByRole("link", { name: "仪表盘" }).click();
  const newest = admin.getByRole("region", { name: "系统审计摘要" }).getByRole("listitem");
  await expect(newest.filter({ hasText: `目标 ${username}` })).toHaveText([
    /删除用户/,
    /更新用户资料或角色/,
    /更新用户资料或角色/,
  ]);

  const { user: newcomer } = await register(backend);
  await admin.getByRole("link", { name: "用户与权限" }).first().click();
  await expect(admin.getByRole("row").filter({ hasText: newcomer.username })).toBeVisible();
  await context.close();
});
