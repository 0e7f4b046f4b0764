import type { Page } from "@playwright/test";
import { expect, test } from "./support/test";

test.use({ viewport: { width: 390, height: 844 }, hasTouch: true });

const bottomLink = (page: Page, name: string) =>
  page.getByRole("navigation", { name: "底部导航" }).getByRole("link", { name });

test("the back gesture closes a sheet and only then leaves the page", async ({ page }) => {
  await page.goto("/#/notes");
  await bottomLink(page, "待办").click();
  await expect(page).toHaveURL(/#\/todos$/);
  // Stands where the router's own listener does: neither may hear of a step that only closes a sheet.
  await page.evaluate(() => window.addEventListener("popstate", () => document.body.append("step seen")));
  const sheet = page.getByRole("dialog", { name: "快速新建" });
  for (const round of [1, 2]) {
    await page.getByRole("button", { name: "快速新建" }).click();
    await expect(sheet).toBeVisible();
    await page.goBack();
    await expect(sheet, `round ${round}`).toHaveCount(0);
    await expect(page).toHaveURL(/#\/todos$/);
  }
  await expect(page.getByText("step seen")).toHaveCount(0);
  await page.goBack();
  await expect(page).toHaveURL(/#\/notes$/);
});

test("a reload with a sheet open costs no extra step back", async ({ page }) => {
  await page.goto("/#/notes");
  await bottomLink(page, "待办").click();
  await page.getByRole("button", { name: "快速新建" }).click();
  await expect(page.getByRole("dialog")).toBeVisible();
  await page.reload();
  await expect(bottomLink(page, "待办")).toHaveAttribute("aria-current", "page");
  await page.goBack();
  await expect(page).toHaveURL(/#\/notes$/);
});

test("the back gesture also closes a sheet on a page that was reached by typing its address", async ({
  page,
}) => {
  await page.goto("/#/matrix");
  await expect(bottomLink(page, "待办")).toBeVisible();
  await page.goto("/#/todos");
  await expect(bottomLink(page, "待办")).toHaveAttribute("aria-current", "page");
  await page.getByRole("button", { name: "快速新建" }).click();
  await expect(page.getByRole("dialog")).toBeVisible();
  await page.goBack();
  await expect(page.getByRole("dialog")).toHaveCount(0);
  await expect(page).toHaveURL(/#\/todos$/);
});

test("a step past the page with a drawer open leads there, and leaves the history as it was", async ({
  page,
}) => {
  await page.goto("/#/notes");
  await bottomLink(page, "日历").click();
  await bottomLink(page, "待办").click();
  await page.getByRole("button", { name: "打开待办清单" }).click();
  const drawer = page.getByRole("dialog", { name: "待办清单" });
  await expect(drawer).toBeVisible();
  await page.evaluate(() => history.go(-2));
  await expect(page).toHaveURL(/#\/calendar$/);
  await expect(drawer).toHaveCount(0);
  await page.goBack();
  await expect(page).toHaveURL(/#\/notes$/);
});

test("closing a sheet otherwise, or leaving through it, costs no extra step back", async ({ page }) => {
  await page.goto("/#/notes");
  await bottomLink(page, "待办").click();
  await page.getByRole("button", { name: "快速新建" }).click();
  await page.getByRole("button", { name: "关闭快速新建", exact: true }).click();

  await page.getByRole("button", { name: "打开待办清单" }).click();
  const drawer = page.getByRole("dialog", { name: "待办清单" });
  await drawer.getByRole("link", { name: "明天" }).click();
  await expect(page).toHaveURL(/view=tomorrow$/);
  await expect(drawer).toHaveCount(0);

  await page.getByRole("button", { name: "快速新建" }).click();
  await page.getByRole("button", { name: "新建日程" }).click();
  const editor = page.getByRole("dialog", { name: "新建日程" });
  await expect(editor).toBeVisible();

  for (const before of [/#\/calendar$/, /view=tomorrow$/, /#\/todos$/, /#\/notes$/]) {
    await page.goBack();
    await expect(page).toHaveURL(before);
    await expect(editor).toHaveCount(0);
  }
});

test("the back gesture leads out of a conversation, and then to the page before it", async ({
  page,
  backend,
  account,
}) => {
  const thread = await backend.call<{ id: number }>(account, "/agent-workspace/threads", {});
  await page.goto("/#/habits");
  await expect(bottomLink(page, "待办")).toBeVisible();
  await page.evaluate((id) => (location.hash = `/agent?thread=${id}`), thread.id);
  await expect(page.getByPlaceholder("发送消息…")).toBeVisible();
  await page.goBack();
  await expect(page).toHaveURL(/#\/agent$/);

  // The same after it was opened from there.
  await page.getByRole("button", { name: "打开工作台导航" }).click();
  const drawer = page.getByRole("dialog", { name: "Agent 工作台导航" });
  await drawer
    .getByRole("button", { name: /新对话/ })
    .last()
    .click();
  await expect(page.getByPlaceholder("发送消息…")).toBeVisible();
  await expect(drawer).toHaveCount(0);
  for (const before of [/#\/agent$/, /#\/habits$/]) {
    await page.goBack();
    await expect(page).toHaveURL(before);
  }
});

test("a page opened while the entry of a closed sheet is being taken away stays", async ({ page }) => {
  for (const delay of [0, 1, 2, 4, 8]) {
    await page.goto("/#/todos");
    await page.getByRole("button", { name: "快速新建" }).click();
    await page.getByRole("button", { name: "关闭快速新建", exact: true }).evaluate((close, wait) => {
      const calendar = document.querySelector<HTMLElement>('a[href="#/calendar"]');
      (close as HTMLElement).click();
      setTimeout(() => calendar?.click(), wait);
    }, delay);
    await expect(bottomLink(page, "日历")).toHaveAttribute("aria-current", "page");
    await page.waitForTimeout(50);
    await expect(page).toHaveURL(/#\/calendar$/);
    await expect(bottomLink(page, "日历")).toHaveAttribute("aria-current", "page");
  }
});

test("Escape closes the topmost layer alone, and none while a word is being composed", async ({ page }) => {
  await page.goto("/#/todos");
  await page.getByRole("button", { name: "全部" }).click();
  await page.getByRole("button", { name: "编辑" }).click();
  await page.getByRole("button", { name: "拖动日历" }).press("Space");
  await page.keyboard.press("Escape");
  await expect(page.getByText("已取消拖动").first()).toBeVisible();
  const sheet = page.getByRole("dialog", { name: "全部" });
  await expect(sheet).toBeVisible();

  const pressEscape = (isComposing: boolean) =>
    page.evaluate((composing) => {
      const event = new KeyboardEvent("keydown", {
        key: "Escape",
        isComposing: composing,
        bubbles: true,
        cancelable: true,
      });
      return !document.body.dispatchEvent(event);
    }, isComposing);
  expect(await pressEscape(true)).toBe(false);
  await expect(sheet).toBeVisible();
  expect(await pressEscape(false)).toBe(true);
  await expect(sheet).toHaveCount(0);
  expect(await pressEscape(false)).toBe(false);
});

test("a sheet holds the focus, gives it back and closes when pulled down", async ({ page }) => {
  await page.goto("/#/todos");
  const opener = page.getByRole("button", { name: "快速新建" });
  await opener.focus();
  await opener.press("Enter");
  const sheet = page.getByRole("dialog", { name: "快速新建" });
  const close = sheet.getByRole("button", { name: "关闭快速新建" });
  await expect(close).toBeFocused();
  await page.keyboard.press("Shift+Tab");
  await expect(sheet.getByRole("button").last()).toBeFocused();
  await page.keyboard.press("Tab");
  await expect(close).toBeFocused();
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await page.keyboard.press("Tab");
  await expect(close).toBeFocused();
  await page.keyboard.press("Escape");
  await expect(opener).toBeFocused();

  await opener.click();
  for (const { distance, open } of [
    { distance: 65, open: 1 },
    { distance: 66, open: 0 },
  ]) {
    const handle = sheet.locator(".mobile-sheet-handle");
    // Waits until the sheet stands still.
    await handle.hover();
    const { x = 0, y = 0 } = (await handle.boundingBox()) ?? {};
    await page.mouse.move(x + 100, y + 8);
    await page.mouse.down();
    await page.mouse.move(x + 100, y + 8 + distance);
    await page.mouse.up();
    await expect(sheet).toHaveCount(open);
  }
});

test("a menu takes the focus, follows the arrow keys and gives the focus back", async ({
  page,
  backend,
  account,
}) => {
  await backend.call(account, "/notes", { content: "周末去爬山" });
  await page.goto("/#/notes");
  const opener = page.getByRole("button", { name: "随手记更多操作" });
  const items = page.getByRole("menu").getByRole("menuitem");
  await opener.press("Enter");
  await expect(items.first()).toBeFocused();
  await page.keyboard.press("ArrowUp");
  await expect(items.last()).toBeFocused();
  await page.keyboard.press("Escape");
  await expect(opener).toBeFocused();
});
