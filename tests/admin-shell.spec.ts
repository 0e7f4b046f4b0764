import type { Page } from "@playwright/test";
import { expect, signedInState, test } from "./support/test";

test.use({
  storageState: ({ backend }, use) => use(signedInState(backend, backend.administrator)),
});

const sidebar = (page: Page) => page.getByRole("complementary", { name: "侧边栏" });
const title = (page: Page) => sidebar(page).getByRole("heading", { name: "Kelvadore 管理后台" });

test("the console leads to its pages, folds its sidebar and changes the theme", async ({ page }) => {
  await page.goto("/#/admin");
  await expect(page).toHaveURL(/#\/admin\/dashboard$/);
  await sidebar(page).getByRole("link", { name: "用户与权限" }).click();
  await expect(page).toHaveURL(/#\/admin\/users$/);
  await expect(sidebar(page).locator("[aria-current=page]")).toHaveText("用户与权限");

  await sidebar(page).getByRole("button", { name: "收起侧边栏" }).click();
  await expect(title(page)).toHaveCount(0);
  await sidebar(page).getByRole("button", { name: "深色模式" }).click();
  await expect(page.locator("html")).toHaveClass(/dark/);
  await sidebar(page).getByRole("button", { name: "浅色模式" }).click();
});

test("on a phone the sidebar starts folded and the top bar opens it", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto("/#/admin/users");
  await expect(sidebar(page).getByRole("link", { name: "仪表盘" })).toBeVisible();
  await expect(title(page)).toHaveCount(0);
  await page.setViewportSize({ width: 900, height: 844 });
  await expect(title(page)).toHaveCount(0);
  await page.getByRole("button", { name: "菜单", exact: true }).click();
  await expect(title(page)).toBeVisible();
});

test("signing out ends at the console's own sign-in, also after going back", async ({ page, backend }) => {
  // Signs out a session of its own.
  const { username } = backend.administrator.user;
  await page.goto("/?admin-preview#/login");
  await page.evaluate(() => localStorage.clear());
  await page.reload();
  await page.getByLabel(/用户名|账号/).fill(username);
  await page.getByLabel("密码", { exact: true }).fill(backend.administrator.password);
  await page.getByRole("button", { name: "登录管理后台" }).click();
  await expect(page).toHaveURL(/admin-preview#\/admin\/dashboard$/);
  await page.getByRole("button", { name: "管理员菜单" }).click();
  await page.getByRole("menuitem", { name: "退出登录" }).click();
  await expect(page.getByRole("button", { name: "登录管理后台" })).toBeVisible();
  await page.goBack();
  await expect(page.getByRole("button", { name: "登录管理后台" })).toBeVisible();
});

test("nobody is signed out who wants to keep what they have typed", async ({ page, backend }) => {
  const { user, password } = backend.administrator;
  const credentials = { username: user.username, password };
  const { token } = await backend.call<{ token: string }>({ token: "" }, "/auth/login", credentials);
  await page.addInitScript((own) => localStorage.setItem("token", own), token);
  const asked: string[] = [];
  page.on("dialog", (question) => {
    asked.push(question.message());
    return question.dismiss();
  });
  async function signOut() {
    await page.getByRole("button", { name: "管理员菜单" }).click();
    await page.getByRole("menuitem", { name: "退出登录" }).click();
  }

  await page.goto("/#/agent");
  const message = page.getByRole("textbox", { name: "发送消息" });
  await message.fill("写了一半的问题");
  await page.goto("/#/admin/dashboard");
  await signOut();
  await expect.poll(() => asked).toEqual([expect.stringContaining("未发送的内容，退出后将会丢失")]);
  await page.goto("/#/agent");
  await expect(message).toHaveValue("写了一半的问题");
  await message.fill("");

  await page.goto("/#/admin/ai");
  const name = page.getByLabel("连接名称");
  await name.fill("我的连接");
  await signOut();
  await expect.poll(() => asked.slice(1)).toEqual(["连接尚未保存，确定放弃修改吗？"]);
  await expect(name).toHaveValue("我的连接");
  await backend.call({ token }, "/auth/me");
});
