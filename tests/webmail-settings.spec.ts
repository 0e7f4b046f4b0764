import type { Page, Route } from "@playwright/test";
import { activateProvider } from "./support/provider";
import { expect, register, test } from "./support/test";
import { callsOf, connectMailbox, openMailClient, threadRows } from "./support/webmail";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const goTo = (page: Page, name: string) => page.getByRole("link", { name, exact: true }).last().click();
const failOnce = (page: Page, procedure: string) =>
  page.route(`**/${procedure}`, (route) => route.abort(), { times: 1 });

/** Resolves when the server has the change and the page has read it back. */
async function saveWith(page: Page, name: string) {
  const answer = page.waitForResponse(/settings\.save|updatePrompt/);
  await button(page, name).click();
  await answer;
  await expect(button(page, name)).toBeVisible();
}

test("mailboxes are reconnected, reordered and removed", async ({ page, backend, account }) => {
  const ann = await connectMailbox(backend, account, "ann");
  const bob = await connectMailbox(backend, account, "bob");
  const cai = await connectMailbox(backend, account, "cai");
  const user = account.user.id;
  await openMailClient(page, backend, account, "/settings/connections");
  const cards = page.getByRole("article");
  const bobsCard = page.getByRole("article", { name: bob.address });
  const dialog = page.getByRole("dialog");

  await backend.lever("mail/trouble", { user, failure: "password" });
  await bobsCard.getByRole("button", { name: "同步" }).click();
  await expect(bobsCard.getByRole("status")).toBeVisible();
  await backend.lever("mail/trouble", { user });
  await bobsCard.getByRole("button", { name: "重新连接" }).click();
  await dialog.getByLabel("密码或邮箱授权码").fill("new secret");
  await page.keyboard.press("Enter");
  await expect(bobsCard.getByRole("button", { name: "账号设置" })).toBeVisible();
  await expect(cards).toHaveCount(3);

  // A step counts in the whole list, also while a search shows one card.
  await page.getByLabel("搜索邮箱账号").fill("CAI");
  await expect(cards).toHaveCount(1);
  await button(page, `上移 ${cai.address}`).click();
  await page.reload();
  await expect(cards).toContainText([ann.address, cai.address, bob.address]);
  await expect(button(page, `上移 ${ann.address}`)).toBeDisabled();

  await expect(page.getByRole("region", { name: `${ann.address} 标签` })).toHaveText("标签");
  await button(page, `移除 ${ann.address}`).click();
  await failOnce(page, "connections.delete");
  await button(page, "确认移除").click();
  await expect(page.getByText("无法连接邮箱服务")).toBeVisible();
  await button(page, "确认移除").click();
  await expect(page.getByText("邮箱已移除")).toBeVisible();
  expect(await page.getByText("邮箱连接已失效").count()).toBe(0);

  // The next in the user's order has taken over, not the server's next.
  const code = new Promise<Route>((resolve) => page.route("**/GeneralSettingsPage*", resolve, { times: 1 }));
  await page.goto("/ferrow/settings/general", { waitUntil: "commit" });
  await expect(page.getByText("加载中…")).toBeVisible();
  await (await code).continue();
  await expect(page.getByLabel("默认邮箱别名")).toHaveValue(cai.address);
  await goTo(page, "连接");
  for (const { address } of [cai, bob]) {
    await button(page, `移除 ${address}`).click();
    await button(page, "确认移除").click();
  }
  await expect(page.getByText("添加第一个邮箱，开始统一收发邮件。")).toBeVisible();
});

test("theme, trusted senders, signature and language outlast a failed save and a reload", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "ann");
  await page.emulateMedia({ reducedMotion: "reduce" });
  await openMailClient(page, backend, account, "/settings/appearance?from=%2Fmail%2Fsent");
  const trustedSenders = ["a@example.com", "b@example.com"];
  await page.request.post("/ferrow/api/trpc/settings.save", { data: { json: { trustedSenders } } });

  await page.getByRole("radio", { name: "深色" }).click();
  await expect(page.locator("html")).toHaveClass(/dark/);
  await saveWith(page, "保存更改");

  await goTo(page, "隐私");
  const senders = page.getByRole("main").getByRole("listitem");
  await page.getByRole("switch", { name: "显示外部图片" }).uncheck();
  await expect(senders).toHaveCount(0);
  await saveWith(page, "保存更改");
  await expect(senders).toHaveText(trustedSenders);
  await senders.first().getByRole("button", { name: "移除" }).click();
  await saveWith(page, "保存更改");

  await goTo(page, "常规");
  await page.getByLabel("语言").selectOption("English");
  await page.getByLabel("Ferrow 签名").uncheck();
  await page.getByLabel("时区", { exact: true }).click();
  await page.getByRole("dialog").getByRole("combobox").fill("SHANGH");
  await page.getByRole("option", { name: "Asia/Shanghai" }).click();
  await failOnce(page, "settings.save");
  await button(page, "保存更改").click();
  await expect(page.getByText("保存设置失败")).toBeVisible();

  // The page reloads only after the save, and once.
  const held = new Promise<Route>((resolve) => page.route("**/settings.save", resolve, { times: 1 }));
  let loads = 0;
  page.on("load", () => loads++);
  await button(page, "保存更改").click();
  await expect(button(page, "正在保存...")).toBeDisabled();
  await (await held).continue();
  await expect(page.getByLabel("Language")).toHaveValue("en");
  await expect(page.getByLabel("Timezone")).toHaveText("Asia/Shanghai");
  await expect(page.getByLabel("Ferrow Signature")).not.toBeChecked();
  expect(loads).toBe(1);

  await goTo(page, "Privacy");
  await expect(senders).toHaveText(["b@example.com"]);
  await page.evaluate(() => localStorage.removeItem("ferrow-theme"));
  await page.reload();
  await expect(page.locator("html")).toHaveClass(/dark/);
  await goTo(page, "Back");
  await expect(page).toHaveURL("/ferrow/mail/sent");
});

test("an edited prompt is the one that the model receives", async ({ page, backend, account }) => {
  const provider = await activateProvider(backend);
  try {
    provider.on({ model: "double" }, { content: "一句话的摘要" });
    await connectMailbox(backend, account, "ann");
    await openMailClient(page, backend, account, "/settings/ai");
    await page.getByRole("tab", { name: "提示词" }).click();
    const tab = page.getByRole("tab", { name: /^Summarize message/ });
    const field = page.getByRole("textbox", { name: "Summarize message prompt" });
    await tab.click();
    await expect(field).toHaveValue(/<system_prompt>/);
    await field.fill("只用文言文写摘要。");
    await page.getByRole("tab", { name: "功能" }).click();
    await page.getByRole("tab", { name: "提示词" }).click();
    await page.getByRole("tab", { name: "Chat" }).click();
    await expect(button(page, "Save prompt")).toBeDisabled();
    await expect(tab).toHaveAccessibleName(/Unsaved/);
    await tab.click();
    await saveWith(page, "Save prompt");
    await expect(tab).toHaveAccessibleName(/Customized/);

    await goTo(page, "返回");
    await threadRows(page).first().click();
    await button(page, "AI 摘要").click();
    await expect(page.getByText("一句话的摘要")).toBeVisible();
    expect(JSON.stringify(provider.getRequests().map(({ body }) => body))).toContain("只用文言文写摘要。");

    await page.goto("/ferrow/settings/ai");
    await page.getByRole("tab", { name: "提示词" }).click();
    await tab.click();
    await expect(field).toHaveValue("只用文言文写摘要。");
    await button(page, "Reset to default").click();
    await saveWith(page, "Save prompt");
    await expect(tab).toHaveAccessibleName("Summarize message");
  } finally {
    await provider.stop();
    await backend.lever("reset");
    backend.administrator = await register(backend);
  }
});

test("a failed save takes an AI switch back and keeps the edited labels", async ({
  page,
  backend,
  account,
}) => {
  const saves = callsOf(page, "settings.save");
  await openMailClient(page, backend, account, "/settings/ai");
  const labelsTab = page.getByRole("tab", { name: "自动标签" });
  const failure = page.getByText("Failed to save AI settings");
  await failOnce(page, "settings.save");
  await page.getByRole("switch", { name: "回复草稿" }).click();
  await expect(failure).toBeVisible();
  await expect(page.getByRole("switch", { name: "回复草稿" })).not.toBeChecked();

  await labelsTab.click();
  await page.getByText("自定义标签").click();
  const name = page.getByLabel("Label name").first();
  await name.fill("待回复 ");
  await failOnce(page, "settings.save");
  await button(page, "Save changes").click();
  await expect.poll(() => saves.length).toBe(2);
  await expect(button(page, "Save changes")).toBeEnabled();
  await expect(name).toHaveValue("待回复 ");
  await saveWith(page, "Save changes");
  await expect(name).toHaveValue("待回复");

  await page.getByRole("tab", { name: "功能" }).click();
  await page.getByLabel("关闭邮件 AI").click();
  await expect(page.getByText("AI features turned off")).toBeVisible();
  await expect(labelsTab).toBeDisabled();
  expect(saves.at(-1)).toMatchObject({ ai: { disabled: true, replyDrafts: false, labels: { length: 7 } } });
});

test("a label is made, renamed and deleted", async ({ page, backend, account }) => {
  await connectMailbox(backend, account, "ann");
  await openMailClient(page, backend, account, "/settings/labels");
  const rows = page.getByRole("main").getByRole("listitem");
  await button(page, "创建新标签").click();
  await page.getByLabel("标签名称").fill("家庭");
  await page.keyboard.press("Enter");
  await rows.getByRole("button", { name: "编辑标签" }).click();
  await expect(page.getByLabel("标签名称")).toHaveValue("家庭");
  await page.getByLabel("标签名称").fill("家人");
  await page.keyboard.press("Enter");
  await expect(rows).toHaveText(["家人"]);
  await rows.getByRole("button", { name: "删除标签" }).click();
  await expect(page.getByText("没有可用标签")).toBeVisible();
});

test("a refused deletion says why: a folder of the mail server stays", async ({ page, backend, account }) => {
  await connectMailbox(backend, account);
  await backend.lever("mail/settle", { user: account.user.id });
  await openMailClient(page, backend, account, "/settings/labels");
  await page.getByRole("main").getByRole("button", { name: "删除标签" }).first().click();
  await expect(page.getByText("这是邮箱服务器上的文件夹")).toBeVisible();
});
