import type { Locator, Page } from "@playwright/test";
import type { Account, Backend } from "./support/backend";
import { expect, test } from "./support/test";
import { connectMailbox, openMailClient, threadRows } from "./support/webmail";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).first();
const textOf = (field: Locator) =>
  field.evaluate((element: HTMLTextAreaElement) => element.value ?? element.textContent);

async function openReply(page: Page, backend: Backend, account: Account) {
  await connectMailbox(backend, account, "writer");
  await backend.lever("mail/deliver", { user: account.user.id, subject: "周报", text: "请查收" });
  await openMailClient(page, backend, account, "/mail/inbox");
  await threadRows(page).filter({ hasText: "周报" }).click();
  await button(page, "回复").click();
  await page.getByRole("textbox", { name: "正文" }).click();
}

test("a press on a button beside a mail's reply sends no letter past it", async ({
  page,
  backend,
  account,
}) => {
  await openReply(page, backend, account);
  const reply = page.getByRole("textbox", { name: "正文" });
  await page.keyboard.type("wo ");
  await button(page, "展开阅读").click();
  await page.keyboard.type("can ");
  // A menu gives the focus back to its button, and that to the text.
  await button(page, "More actions").click();
  await page.keyboard.press("Escape");
  await expect(reply).toBeFocused();
  await page.keyboard.type("de ");
  const chooser = page.waitForEvent("filechooser");
  await button(page, "Attach files").click();
  await (await chooser).setFiles({ name: "a.txt", mimeType: "text/plain", buffer: Buffer.from("a") });
  await expect(page.getByRole("button", { name: /1 attached file/ })).toBeVisible();
  await page.keyboard.type("jia ");
  // On this panel's first button, a blank would begin a new mail.
  await button(page, "更多筛选").click();
  const filters = page.getByRole("dialog", { name: "更多筛选" });
  await expect(filters).toBeFocused();
  // It stays open for more than one press.
  for (const _ of [1, 2]) await filters.getByRole("button", { name: "个人" }).click();
  await expect(filters).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(reply).toBeFocused();
  await page.getByRole("button", { name: /1 attached file/ }).click();
  const files = page.getByRole("dialog", { name: "Attachments" });
  await expect(files).toBeVisible();
  await page.getByLabel("To:", { exact: true }).click();
  await expect(files).toBeHidden();
  await page.keyboard.type("To@demo.quorvane.test ");
  await reply.press("ControlOrMeta+End");
  await page.getByRole("button", { name: /1 attached file/ }).click();
  await button(page, "Remove a.txt").click();
  await expect(reply).toBeFocused();
  await page.keyboard.type("le ");
  // The row of the message folds it and keeps the focus: no letter is a shortcut meanwhile.
  await page.getByText("请查收").last().click();
  await page.keyboard.type("facer");
  expect((await textOf(reply))?.trim()).toBe("wo can de jia le");
  await expect(page).toHaveURL(/mode=reply&/);
  await expect(page.getByRole("dialog")).toHaveCount(0);

  // Each opens for an address. The last one is taken over by the press on the button that sends.
  for (const name of ["Cc", "Bcc"]) {
    await button(page, name).click();
    await page.keyboard.type(`${name}@demo.quorvane.test`);
  }
  await button(page, "Send").click();
  await expect(reply).toBeHidden();
  await page.goto("/");
  await expect
    .poll(() => backend.lever("mail/sent", { user: account.user.id }))
    .toMatchObject([
      { recipients: expect.arrayContaining(["To", "Cc", "Bcc"].map((name) => `${name}@demo.quorvane.test`)) },
    ]);
});

test("the buttons beside many recipients hold still under a press", async ({ page, backend, account }) => {
  await openReply(page, backend, account);
  await page.getByLabel("To:", { exact: true }).focus();
  for (const name of ["yi", "er", "san", "si", "wu", "liu", "qi"])
    await page.keyboard.type(`${name}.with.a.long.name@example.com `);
  for (const name of ["Cc", "Bcc"]) {
    await button(page, name).click({ delay: 50 });
    await expect(button(page, name)).toHaveAttribute("aria-pressed", "true");
  }
  await expect(page.getByText(/^\+\d more$/)).toBeVisible();
});

test("quick add takes Enter after one of its options was pressed", async ({ page }) => {
  await page.goto("/#/todos?view=all");
  await page.getByLabel("任务名称").fill("买牛奶");
  await button(page, "更多任务选项").click();
  await page.locator("main form").getByRole("button", { name: "明天", exact: true }).click();
  await page.keyboard.press("Enter");
  await expect(page.getByRole("button", { name: /^完成任务：买牛奶/ })).toBeVisible();
});

test("after a note was recorded with the mouse, the next one can be typed", async ({ page }) => {
  await page.goto("/#/notes");
  await page.getByRole("textbox", { name: "记录随手记" }).click();
  for (const text of ["one", "two"]) {
    await page.keyboard.type(text);
    await button(page, "记录").click();
    await expect(page.getByRole("article").filter({ hasText: text })).toBeVisible();
  }
});

test("copying leaves the caret in the text, also where only what is selected may be copied", async ({
  page,
  backend,
  account,
}) => {
  await backend.call(account, "/notes", { content: "甲" });
  await page.goto("/#/notes");
  await page.getByLabel("打开随手记 甲").press("Enter");
  await button(page, "编辑原记录").click();
  const text = page.getByRole("textbox", { name: "编辑随手记" });
  await text.press("ControlOrMeta+End");
  await page.evaluate(() => {
    navigator.clipboard.writeText = () => Promise.reject(new Error("refused"));
  });
  await button(page, "复制正文").click();
  await expect(page.getByText(/已复制/)).toBeVisible();
  await page.keyboard.type("yi");
  await expect(text).toHaveText("甲yi");
});

test("who searches, works by keys or writes by finger does not go back into the text", async ({ page }) => {
  const press = button(page, "收起侧边栏");
  await page.goto("/#/anniversaries");
  await page.locator("main input[type=search]").click();
  await press.click();
  await expect(button(page, "展开侧边栏")).toBeFocused();

  await page.goto("/#/notes");
  const text = page.getByRole("textbox", { name: "记录随手记" });
  await text.click();
  await button(page, "展开侧边栏").press("Enter");
  await expect(press).toBeFocused();

  await text.click();
  await press.dispatchEvent("pointerdown", { pointerType: "touch", bubbles: true });
  await press.focus();
  await press.dispatchEvent("mouseup", { bubbles: true });
  await expect(press).toBeFocused();
});

test("who marks the text of a note or has left the text does not go back into it", async ({
  page,
  backend,
  account,
}) => {
  await backend.call(account, "/notes", { content: "甲乙丙丁戊己庚辛" });
  await page.goto("/#/notes");
  const text = page.getByRole("textbox", { name: "记录随手记" });
  const more = button(page, "随手记更多操作");
  await text.click();
  await more.click();
  await page.keyboard.press("Escape");
  await expect(text).toBeFocused();

  const { x, y } = (await page.getByText("甲乙丙丁").boundingBox()) ?? { x: 0, y: 0 };
  await page.mouse.move(x + 1, y + 9);
  await page.mouse.down();
  await page.mouse.move(x + 50, y + 9, { steps: 4 });
  await page.mouse.up();
  await expect.poll(() => page.evaluate(() => String(getSelection()))).toContain("甲乙");
  await expect(page.getByRole("dialog")).toHaveCount(0);

  await more.click();
  await page.keyboard.press("Escape");
  await expect(more).toBeFocused();
});

test("a button that puts the text away keeps the focus", async ({ page, backend, account }) => {
  const today = new Date().toLocaleDateString("sv", { timeZone: "Asia/Shanghai" });
  for (const hour of [10, 12]) {
    const [start_time, end_time] = [hour, hour + 1].map((at) => `${today}T${at}:00`);
    await backend.call(account, "/calendar-events", { title: `${hour} 点的会`, start_time, end_time });
  }
  await backend.call(account, "/notes", { content: "甲" });
  await page.goto("/#/todos?view=today");
  const row = (hour: number) => page.getByRole("button", { name: `${hour} 点的会` });
  await row(10).click();
  await page.getByPlaceholder("添加描述").click();
  await row(12).click();
  await expect(page.getByLabel("日程标题")).toHaveValue("12 点的会");
  await expect(row(12)).toBeFocused();

  await page.goto("/#/notes");
  await page.getByLabel("打开随手记 甲").press("Enter");
  await button(page, "编辑原记录").click();
  await page.getByRole("textbox", { name: "编辑随手记" }).click();
  await button(page, "预览").click();
  await expect(button(page, "预览")).toBeFocused();
});

test("who comes from an answer and presses a button of the composer writes the next question", async ({
  page,
}) => {
  await page.goto("/#/agent");
  const question = page.getByRole("textbox", { name: /发送消息|继续对话/ });
  await page.getByText(/^有什么可以帮忙/).click();
  await expect(question).not.toBeFocused();
  await button(page, "新建对话").click();
  await expect(question).toBeFocused();
  await page.keyboard.type("ni hao");
  await expect(question).toHaveValue("ni hao");
  await button(page, "发送消息").click();
  const answer = page.getByLabel("AI 回答").locator("p").first();
  await answer.click();
  await expect(question).not.toBeFocused();
  const settings = page.getByRole("dialog", { name: "对话设置" });
  await button(page, "对话设置").click();
  await settings.press("Escape");
  await page.keyboard.type("zai");
  await expect(question).toHaveValue("zai");

  await answer.click();
  await button(page, "发送消息").click();
  await page.keyboard.type("jian");
  await expect(question).toHaveValue("jian");

  await answer.click();
  await button(page, "对话设置").press("Enter");
  await settings.press("Escape");
  await expect(button(page, "对话设置")).toBeFocused();
});
