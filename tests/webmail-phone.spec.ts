import { expect, test } from "./support/test";
import { connectMailbox, openMailClient, openMailFrame, threadRows } from "./support/webmail";

// So low that the buttons under a short mail stand near the bottom.
test.use({ viewport: { width: 390, height: 430 }, hasTouch: true, isMobile: true });

test("an open mail has one bar with a menu, and a message covers no button that answers it", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "one");
  for (const subject of ["周报", "体检报告"])
    await backend.lever("mail/deliver", { user: account.user.id, subject, text: "请查收" });
  await openMailClient(page, backend, account);
  await threadRows(page).filter({ hasText: "体检报告" }).tap();
  const reader = page.locator("#mail-reader");
  await expect(page.getByLabel("搜索邮件")).toBeHidden();
  await reader.getByRole("button", { name: "More actions" }).tap();
  await page.getByRole("menuitem", { name: "笔记" }).tap();
  const notes = page.getByRole("dialog", { name: "笔记" });
  await expect(notes).toBeFocused();
  await notes.getByRole("button", { name: "关闭" }).tap();

  // The message stays for as long as this test looks at it.
  await page.evaluate(() => {
    const start = window.setTimeout;
    const setTimeout = (run: () => void, wait: number) => (wait === 5000 ? 0 : start(run, wait));
    Object.assign(window, { setTimeout });
  });
  await reader.getByRole("button", { name: "归档" }).tap();
  await expect(reader.getByRole("heading", { name: "周报" })).toBeVisible();
  await expect(page.getByRole("button", { name: "Undo" })).toBeVisible();
  await reader.getByRole("article").getByRole("button", { name: "转发" }).tap();
  await expect(page.getByRole("button", { name: "Undo" })).toBeVisible();
  await expect(page.getByLabel("To:")).toBeVisible();
});

test("Back closes what covers the page, and the menu leads to the settings", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "one");
  await openMailClient(page, backend, account, "/mail/sent");
  await openMailClient(page, backend, account, "/mail/inbox");
  const folders = page.getByRole("dialog", { name: "Navigation Menu" });
  await page.getByRole("button", { name: "切换邮件文件夹" }).tap();
  await expect(folders).toBeVisible();
  await page.goBack();
  await expect(folders).toBeHidden();
  await expect(page).toHaveURL("/ferrow/mail/inbox");

  await threadRows(page).first().tap();
  const toggle = page.getByTitle("Toggle AI Assistant");
  await toggle.tap();
  await page.getByLabel("向邮箱 AI 提问").fill("总结一下");
  await page.keyboard.press("Enter");
  const answer = page.getByRole("log").getByText("【演示】");
  await expect(answer).toBeVisible();
  await page.goBack();
  await expect(answer).toBeHidden();
  await expect(page).toHaveURL(/threadId=/);
  // So soon after the first one, a second tap there would be refused.
  await toggle.press("Enter");
  await expect(answer).toBeVisible();
  await page.goBack();
  await expect(answer).toBeHidden();
  await page.goBack();
  await expect(page).toHaveURL("/ferrow/mail/inbox");

  await page.getByRole("button", { name: "更多邮箱操作" }).tap();
  await page.getByRole("menuitem", { name: "邮箱设置" }).tap();
  await expect(page).toHaveURL(/settings\/general/);
  await page.goBack();
  await expect(page).toHaveURL("/ferrow/mail/inbox");
  await page.goForward();
  await page.getByRole("link", { name: "返回" }).tap();
  await expect(page).toHaveURL("/ferrow/mail/inbox");
});

test("a tap on the number of a mail's other labels shows them", async ({ page, backend, account }) => {
  await connectMailbox(backend, account, "one");
  await openMailClient(page, backend, account, "/mail/inbox");
  const call = async (procedure: string, json: object) =>
    (await (await page.request.post(`/ferrow/api/trpc/${procedure}`, { data: { json } })).json()).result.data
      .json;
  const threadId = [await threadRows(page).first().getAttribute("data-thread-id")];
  const addLabels = [];
  for (const name of ["重要客户", "合同", "出差"]) addLabels.push((await call("labels.create", { name })).id);
  await call("mail.modifyLabels", { threadId, addLabels, removeLabels: [] });
  await page.reload();
  await page.getByRole("button", { name: "+2" }).tap();
  await page.getByRole("tooltip").getByRole("button", { name: "出差" }).tap();
  await expect(page.getByLabel("搜索邮件")).toHaveValue("label:出差");
  await expect(page).toHaveURL("/ferrow/mail/inbox");

  await threadRows(page).first().tap();
  const chip = page.locator("#mail-reader").getByRole("button", { name: "重要客户" });
  await expect.poll(() => chip.evaluate((name) => name.scrollWidth - name.clientWidth)).toBe(0);
});

test("what is wrong with an address covers neither the address nor what is written", async ({
  page,
  backend,
  account,
}) => {
  // In a page that calls itself hidden, toasts stay until they are closed.
  await page.addInitScript('Object.defineProperty(document, "hidden", { value: true })');
  await connectMailbox(backend, account, "one");
  await openMailClient(page, backend, account);
  await page.getByRole("button", { name: "写邮件" }).tap();
  const to = page.getByLabel("To:");
  await to.fill("周敏");
  await to.press("Enter");
  const complaint = page.locator("[data-sonner-toast]");
  await expect(complaint).toContainText("valid email");
  await to.tap({ trial: true });
  const text = await page.getByRole("textbox", { name: "正文" }).boundingBox();
  const covered = await complaint.boundingBox();
  expect((covered?.y ?? 0) + (covered?.height ?? 0)).toBeLessThan(text?.y ?? 0);
});

test("a reply is in sight above the keyboard, and in a low window on a desk so is the mail", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "one");
  await page.setViewportSize({ width: 390, height: 844 });
  const frame = await openMailFrame(page);
  await threadRows(frame).first().tap();
  await frame.locator("#mail-reader").getByRole("button", { name: "回复", exact: true }).first().tap();
  const text = frame.getByRole("textbox", { name: "正文" });
  await expect(text).toBeFocused();
  await page.setViewportSize({ width: 390, height: 300 });
  await expect(page.getByRole("link", { name: "日历" })).toBeHidden();
  await page.keyboard.insertText("周五之前给您回复");
  await expect(text.getByText("周五")).toBeInViewport({ ratio: 1 });
  const composer = frame.locator("[data-composer]");
  await expect(composer).toBeInViewport({ ratio: 1 });

  // In a low window without a keyboard, the bar comes back with the first tap beside the text.
  await frame.getByRole("button", { name: "详情" }).first().tap();
  await expect(page.getByRole("link", { name: "日历" })).toBeVisible();

  await page.setViewportSize({ width: 1440, height: 420 });
  await expect.poll(async () => (await composer.boundingBox())?.height).toBeLessThan(420 / 2);
});
