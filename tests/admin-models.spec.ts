import type { Page, Route } from "@playwright/test";
import type { AgentRuntimeStatus } from "common/agent";
import { activateProvider, PROVIDER_ADDRESS, startProvider } from "./support/provider";
import { expect, register, signedInState, test } from "./support/test";

test.use({ storageState: ({ backend }, use) => use(signedInState(backend, backend.administrator)) });

// Profiles and skills belong to the whole backend.
test.afterEach(async ({ backend }) => {
  await backend.lever("reset");
  backend.administrator = await register(backend);
});

test("an administrator connects a provider, and its key stays with its address", async ({
  page,
  backend,
}) => {
  const provider = await startProvider(backend);
  provider.on({ model: "chat-large" }, { content: "好" });
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const asksToLeave = () =>
    page.evaluate(() => !dispatchEvent(new Event("beforeunload", { cancelable: true })));
  await page.goto("/#/admin/ai");
  await expect(page.getByText("目前由演示脚本（非 AI）回答")).toBeVisible();
  await expect.poll(asksToLeave).toBe(false);

  await page.getByLabel("开放平台").selectOption("custom");
  await page.getByLabel("API 地址").fill("https://10.1.2.3/v1");
  await expect(page.getByText("服务器 AI 不能访问本机或内网地址")).toBeVisible();
  await page.getByLabel("API 地址").fill(PROVIDER_ADDRESS);
  await page.getByLabel("API Key").fill("sk-test");
  // The browser does not offer to keep it as the password of the sign-in here.
  await expect(page.getByLabel("API Key")).toHaveAttribute("autocomplete", "one-time-code");
  await page.getByLabel("API Key").blur();
  await expect(page.getByRole("combobox", { name: "模型" })).toHaveValue("chat-large");
  await button("测试连接").click();
  await expect(page.getByText("连接成功：chat-large 可用。")).toBeVisible();
  await expect.poll(asksToLeave).toBe(true);
  await button("保存连接").click();
  await button("设为当前使用").click();
  await expect(page.getByText("已切换为「自定义兼容平台」的 chat-large")).toBeVisible();
  const status = await backend.call<AgentRuntimeStatus>(backend.administrator, "/agent-workspace/status");
  expect(status).toMatchObject({ ready: true, model: "chat-large" });
  await expect.poll(asksToLeave).toBe(false);

  await page.reload();
  await expect(page.getByLabel("API Key")).toHaveAttribute("placeholder", /已安全保存/);
  await page.getByLabel("开放平台").selectOption("zhipu");
  await page.getByRole("textbox", { name: "模型" }).fill("other");
  await button("测试连接").click();
  await expect(page.getByRole("alert")).toContainText("请填写此连接的 API Key。");
  await provider.stop();
});

test("the page claims nothing that it could not read, and a late list of models reaches no other form", async ({
  page,
  backend,
}) => {
  const provider = await activateProvider(backend);
  provider.on({ model: "double" }, { content: "好" });
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const failNextReading = () =>
    backend.lever("answers", [{ path: "/api/admin/ai-profiles", method: "GET", status: 400, count: 1 }]);
  await failNextReading();
  await page.goto("/#/admin/ai");
  await expect(button("重试")).toBeVisible();
  await expect(page.getByText("目前由演示脚本")).toBeHidden();
  await expect(page.getByText("选择右侧开放平台")).toBeHidden();
  await button("重试").click();
  await expect(page.getByText("1 个模型")).toBeVisible();

  await failNextReading();
  await button("保存连接").click();
  await expect(page.getByText(/已保存并应用.*最新连接状态读取失败/)).toBeVisible();
  await button("测试连接").click();
  await expect(page.getByText("连接成功：double 可用。", { exact: true })).toBeVisible();

  const held = new Promise<Route>((resolve) => page.route("**/ai-models/discover", resolve, { times: 1 }));
  await button("自动配置 / 刷新模型").click();
  const reading = await held;
  await page.getByLabel("API 地址").fill("https://other.example.com/v1");
  await reading.fulfill({ json: { models: ["late"] } });
  await button("保存连接").click();
  await expect(page.getByRole("alert")).toContainText("请填写此连接的 API Key。");
  await expect(page.getByRole("textbox", { name: "模型" })).toHaveValue("double");
  await provider.stop();
});

test("a skill is published in versions, and the default follows a retirement", async ({ page }) => {
  await page.goto("/#/admin/skills");
  const rows = page.getByRole("region", { name: "已上架版本" }).getByRole("listitem");
  for (const version of ["1.9.0", "1.10.0"]) {
    await page.getByLabel("包 ID").fill("brief");
    await page.getByLabel("SemVer 版本").fill(version);
    await page.getByLabel("名称").fill("会议简报");
    await page.getByLabel("审核后的声明式指令").fill("先列结论");
    await page.getByLabel("待办", { exact: true }).check();
    await page.getByRole("button", { name: "上架官方 Skill" }).click();
    await expect(rows.first()).toContainText(`brief@${version}当前默认`);
  }
  await expect(rows.first()).toContainText("启动条件：kelvadore.content.read · 读取todos");

  page.once("dialog", (dialog) => dialog.accept());
  await rows.first().getByRole("button", { name: "下架此版本" }).click();
  await expect(rows).toHaveText([/brief@1\.9\.0当前默认/]);
  await expect(page.getByText("审计链正常")).toBeVisible();
});

test("the instructions of a skill are there in the next tab until it is published", async ({
  page,
  context,
}) => {
  const instructions = (tab: Page) => tab.getByLabel("审核后的声明式指令");
  await page.goto("/#/admin/skills");
  await page.getByLabel("包 ID").fill("brief");
  await page.getByLabel("名称").fill("会议简报");
  await instructions(page).fill("先列结论");
  await page.close();
  const next = await context.newPage();
  await next.goto("/#/admin/skills");
  await expect(instructions(next)).toHaveValue("先列结论");
  await next.getByRole("button", { name: "上架官方 Skill" }).click();
  await expect(next.getByText("官方 Skill「会议简报」已上架")).toBeVisible();
  await next.reload();
  await expect(next.getByText("审计链正常")).toBeVisible();
  await expect(instructions(next)).toHaveValue("");
});
