import type { Locator, Page, Route } from "@playwright/test";
import { activateProvider } from "./support/provider";
import { expect, register, test } from "./support/test";
import { callsOf, connectMailbox, openMailClient, openMailFrame, threadRows } from "./support/webmail";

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

  await backend.lever("mail/trouble", { user, failure: "password", words: "NO Code has expired" });
  await bobsCard.getByRole("button", { name: "同步" }).click();
  await expect(bobsCard.getByRole("status")).toContainText("NO Code has expired");
  await bobsCard.getByRole("button", { name: "重新连接" }).click();
  await dialog.getByLabel("密码或邮箱授权码").fill("new secret");
  await page.keyboard.press("Enter");
  await expect(dialog).toContainText(/邮箱拒绝了登录.*NO Code has expired/);
  await backend.lever("mail/trouble", { user });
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

test("what is half done in the settings is there again after a look at another module, and after a reload", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "ann");
  const frame = await openMailFrame(page);
  const open = (name: string) => frame.getByRole("link", { name, exact: true }).last().click();
  const press = (name: string | RegExp) => frame.getByRole("button", { name }).first().click();
  const openSettings = () => frame.locator("body").evaluate(() => location.assign("/ferrow/settings"));
  const signature = frame.getByLabel("Ferrow 签名");
  /** Each leads to a field. */
  const fields: Record<string, () => Promise<Locator>> = {
    "只用中文回答。": async () => {
      await open("AI");
      await frame.getByRole("tab", { name: "提示词" }).click();
      return frame.getByRole("textbox", { name: "Chat prompt" });
    },
    "客户来信，三天内要答复": async () => {
      await frame.getByRole("tab", { name: "自动标签" }).click();
      await frame.getByText("自定义标签").click();
      return frame.getByLabel("When to apply").first();
    },
    李安: async () => {
      await open("连接");
      await press("添加邮箱");
      await press(/其他邮箱/);
      return frame.getByLabel("发件人名称");
    },
    重要客户: async () => {
      await openSettings();
      await open("标签");
      await press("创建新标签");
      return frame.getByLabel("标签名称");
    },
  };
  await openSettings();
  await signature.uncheck();
  for (const [text, find] of Object.entries(fields)) await (await find()).fill(text);

  for (const leave of ["another module", "a reload"]) {
    if (leave === "another module") {
      await page.getByRole("link", { name: "待办" }).first().click();
      await expect(page.getByTitle("邮箱功能")).toHaveCount(0);
      await page.goto("/#/mail/inbox");
    } else await page.reload();
    await openSettings();
    await expect(signature).not.toBeChecked();
    for (const [text, find] of Object.entries(fields)) await expect(await find()).toHaveValue(text);
  }
});

test("half-typed text outlasts its tab, and is the same in every other", async ({
  page,
  context,
  backend,
  account,
}) => {
  const openPrompt = async (tab: Page, kind: string) => {
    await openMailClient(tab, backend, account, "/settings/ai");
    await tab.getByRole("tab", { name: "提示词" }).click();
    await tab.getByRole("tab", { name: new RegExp(`^${kind}`) }).click();
    return tab.getByRole("textbox", { name: `${kind} prompt` });
  };
  await (await openPrompt(page, "Chat")).fill("只用中文回答。");
  await goTo(page, "隐私");
  await page.close();

  const [first, second] = [await context.newPage(), await context.newPage()];
  const chat = await openPrompt(first, "Chat");
  const compose = await openPrompt(second, "Compose");
  await compose.fill("写得简短些。");
  await expect(chat).toHaveValue("只用中文回答。");
  await saveWith(first, "Save prompt");
  await expect(second.getByRole("tab", { name: /^Chat/ })).toHaveAccessibleName(/Customized/);
  await first.close();
  await second.close();
  const later = await context.newPage();
  await expect(await openPrompt(later, "Compose")).toHaveValue("写得简短些。");
  await expect(later.getByRole("tab", { name: /^Chat/ })).toHaveAccessibleName(/Customized/);

  // What a full storage refuses would go with the tab, from whichever page it is closed.
  await later.evaluate(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException("full", "QuotaExceededError");
    };
  });
  await later.getByRole("textbox", { name: "Compose prompt" }).fill("写得更短。");
  await goTo(later, "隐私");
  const asked = later.waitForEvent("dialog");
  await later.close({ runBeforeUnload: true });
  expect((await asked).type()).toBe("beforeunload");
});

test("a prompt that was changed on two devices waits for a choice", async ({ page, backend, account }) => {
  await openMailClient(page, backend, account, "/settings/ai");
  await page.getByRole("tab", { name: "提示词" }).click();
  const field = page.getByRole("textbox", { name: "Chat prompt" });
  await field.fill("只用中文回答。");
  const data = { json: { promptType: "Chat", content: "在手机上写的" } };
  await page.request.post("/ferrow/api/trpc/brain.updatePrompt", { data });
  const theirs = page.getByRole("alert").filter({ hasText: "在手机上写的" });
  await expect(theirs).toBeVisible();
  await saveWith(page, "Save prompt");
  await expect(theirs).toBeVisible();
  await expect(field).toHaveValue("只用中文回答。");
  await theirs.getByRole("button", { name: "保留这里写的" }).click();
  await saveWith(page, "Save prompt");
  await page.reload();
  await page.getByRole("tab", { name: "提示词" }).click();
  await expect(field).toHaveValue("只用中文回答。");
});

test("a label without a name is asked for one, and typing goes on during a save", async ({
  page,
  backend,
  account,
}) => {
  const saves = callsOf(page, "settings.save");
  await openMailClient(page, backend, account, "/settings/ai");
  await page.getByRole("tab", { name: "自动标签" }).click();
  await page.getByText("自定义标签").click();
  await button(page, "Add label").click();
  const [name, usecase] = [page.getByLabel("Label name").last(), page.getByLabel("When to apply").last()];
  await expect(name).toBeFocused();
  await usecase.fill("客户来信");
  await button(page, "Save changes").click();
  await expect(page.getByRole("alert")).toHaveText("Add a name, or remove this label.");
  expect(saves).toEqual([]);

  await name.fill("客户");
  await expect(page.getByRole("alert")).toHaveCount(0);
  const held: Route[] = [];
  await page.route("**/settings.save", (route) => void held.push(route), { times: 1 });
  await button(page, "Save changes").click();
  await expect.poll(() => held.length).toBe(1);
  await name.press("End");
  await page.keyboard.insertText("来");
  await held[0]?.continue();
  await expect(page.getByText("Auto-label list saved")).toBeVisible();
  await page.keyboard.insertText("信");
  await expect(name).toHaveValue("客户来信");
  await saveWith(page, "Save changes");
  expect(saves.map(({ ai }) => (ai as { labels: object[] }).labels.slice(7))).toEqual([
    [{ name: "客户", usecase: "客户来信" }],
    [{ name: "客户来信", usecase: "客户来信" }],
  ]);
});

test("a change takes back nothing that another device has stored, and shows what it stores later", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "ann");
  await page.route("**/ferrow/api/events?*", (route) => route.abort());
  await openMailClient(page, backend, account, "/settings/ai");
  const changeElsewhere = (settings: object) =>
    page.request.post("/ferrow/api/trpc/settings.save", { data: { json: settings } });
  const stored = async () =>
    (await (await page.request.post("/ferrow/api/trpc/settings.get")).json()).result.data.json.settings;
  const draftsSwitch = page.getByRole("switch", { name: "回复草稿" });
  await expect(draftsSwitch).toBeEnabled();
  const labels = [
    { name: "客户", usecase: "客户来信" },
    { name: "账单", usecase: "" },
  ];
  await changeElsewhere({ ai: { labels }, trustedSenders: ["a@example.com", "b@example.com"] });
  // Until the answer comes it goes back for a moment, which `check` would take for a failure.
  await draftsSwitch.click();
  await expect.poll(stored).toMatchObject({ ai: { replyDrafts: true, labels } });
  await expect(draftsSwitch).toBeChecked();

  await page.unroute("**/ferrow/api/events?*");
  await page.reload();
  await page.getByRole("tab", { name: "自动标签" }).click();
  await page.getByLabel("When to apply").first().fill("客户来信，三天内要答复");
  await changeElsewhere({ ai: { labels: [labels[0], { name: "发票", usecase: "" }] } });
  const names = page.getByLabel("Label name");
  await expect(names.nth(1)).toHaveValue("发票");
  await saveWith(page, "Save changes");
  expect((await stored()).ai.labels).toEqual([
    { name: "客户", usecase: "客户来信，三天内要答复" },
    { name: "发票", usecase: "" },
  ]);

  await changeElsewhere({ externalImages: false });
  await goTo(page, "隐私");
  const senders = page.getByRole("main").getByRole("listitem");
  await senders.first().getByRole("button", { name: "移除" }).click();
  await changeElsewhere({ trustedSenders: ["a@example.com", "b@example.com", "c@example.com"] });
  await expect(senders).toHaveText(["b@example.com", "c@example.com"]);
  await saveWith(page, "保存更改");
  expect((await stored()).trustedSenders).toEqual(["b@example.com", "c@example.com"]);
});

test("settings that can't be loaded say so, and can be tried again", async ({ page, backend, account }) => {
  await connectMailbox(backend, account, "ann");
  // News of the mailbox would load them again before the button is pressed.
  await page.route("**/ferrow/api/events?*", (route) => route.abort());
  // No answer of the last visit may stand in for this one's.
  await page.addInitScript("Object.defineProperty(window, 'indexedDB', { value: undefined })");
  await openMailClient(page, backend, account, "/api/session");
  const main = page.getByRole("main");
  for (const [path, landmark] of [
    ["general", "动画效果"],
    ["privacy", "显示外部图片"],
    ["appearance", "深色"],
    ["ai", "回复草稿"],
  ] as const) {
    await page.route("**/settings.get", (route) => route.abort());
    await page.goto(`/ferrow/settings/${path}`);
    await expect(main.getByRole("alert")).toContainText("无法连接邮箱服务");
    await expect(main.getByText(landmark, { exact: true })).toHaveCount(0);
    await page.unroute("**/settings.get");
    await button(page, "重试").click();
    await expect(main.getByText(landmark, { exact: true })).toBeVisible();
  }
  await page.route("**/brain.getPrompts", (route) => route.abort());
  await page.reload();
  await page.getByRole("tab", { name: "提示词" }).click();
  await page.unroute("**/brain.getPrompts");
  await button(page, "重试").click();
  await expect(page.getByRole("textbox", { name: "Chat prompt" })).toHaveValue(/./);

  await page.route("**/connections.list", (route) => route.abort());
  await page.goto("/ferrow/settings/connections");
  await expect(main.getByRole("alert")).toBeVisible();
  await expect(main).not.toContainText("0 个邮箱");
  await page.unroute("**/connections.list");
  await button(page, "重试").click();
  await expect(main).toContainText("集中管理 1 个邮箱");
});

test("a label is made, renamed and deleted", async ({ page, backend, account }) => {
  await connectMailbox(backend, account, "ann");
  await openMailClient(page, backend, account, "/settings/labels");
  const rows = page.getByRole("main").getByRole("listitem");
  await button(page, "创建新标签").click();
  const held: Route[] = [];
  await page.route("**/labels.create", (route) => void held.push(route), { times: 1 });
  // After that, or the key may reach the page sooner than the hold does.
  await page.getByLabel("标签名称").fill("家庭");
  await page.keyboard.press("Enter");
  // What is typed now would go with the dialog.
  await expect(page.getByLabel("标签名称")).toBeDisabled();
  await expect.poll(() => held.length).toBe(1);
  await held[0]?.continue();
  await rows.getByRole("button", { name: "编辑标签" }).click();
  await expect(page.getByLabel("标签名称")).toHaveValue("家庭");
  await page.getByLabel("标签名称").fill("家人");
  const call = async (procedure: string, input?: object) =>
    (
      await (
        await page.request.post(`/ferrow/api/trpc/labels.${procedure}`, { data: { json: input } })
      ).json()
    ).result.data.json;
  const stored = async () => (await call("list")).find(({ type }: { type: string }) => type === "user");
  const color = { backgroundColor: "#12341D", textColor: "#D1F0D9" };
  await call("update", { ...(await stored()), color });
  await expect(page.getByRole("button", { name: "颜色 2" })).toHaveAttribute("aria-pressed", "true");
  await page.keyboard.press("Enter");
  await expect(rows).toHaveText(["家人"]);
  expect(await stored()).toMatchObject({ name: "家人", color });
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
