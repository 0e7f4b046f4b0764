import type { Page } from "@playwright/test";
import { expect, register, signedInState, test } from "./support/test";

test.use({ storageState: async ({ backend }, use) => use(signedInState(backend, await register(backend))) });

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const composer = (page: Page) => page.getByRole("textbox", { name: /发送消息|继续对话/ });

async function say(page: Page, text: string) {
  await composer(page).fill(text);
  await page.locator("main").getByRole("button", { name: "发送消息" }).click();
}

test("a confirmation outlasts a reload, and a stopped answer gets a second version", async ({ page }) => {
  await page.goto("/#/agent");
  await expect(page.getByText("演示脚本（非 AI）")).toBeVisible();
  await say(page, "添加待办 买牛奶");
  await expect(button(page, "重新生成")).toBeEnabled();
  await say(page, "删除待办 买牛奶");
  await expect(page.getByText("高风险操作")).toBeVisible();
  await page.reload();
  await button(page, "确认并执行").click();
  await expect(page.getByLabel("第 2 轮对话")).toHaveAttribute("data-status", "completed");

  await say(page, "演示慢速回答");
  await button(page, "停止生成").click();
  await button(page, "重新生成").click();
  await expect(page.getByLabel("回答版本")).toHaveText("2 / 2");
  await button(page, "停止生成").click();
  await button(page, "上一版回答").click();
  await expect(page.getByLabel("回答版本")).toHaveText("1 / 2");
});

test("a conversation begins in a project and leaves it; a dead link takes no message", async ({ page }) => {
  await page.goto("/#/agent?section=projects");
  await button(page, "新建项目").click();
  await page.getByLabel("项目名称").fill("搬家");
  await button(page, "创建项目").click();
  await say(page, "今天有什么安排");
  await expect(page).toHaveURL(/project=.+&thread=/);
  await expect(button(page, "重新生成")).toBeEnabled();
  await button(page, "对话菜单").click();
  await page.getByText("移至项目").click();
  await button(page, "移出项目").click();
  await expect(page).toHaveURL(/agent\?thread=/);

  await page.goto("/#/agent?thread=gone");
  await expect(button(page, "重试")).toBeVisible();
  await expect(page.locator("[inert] textarea")).toHaveCount(1);
});
