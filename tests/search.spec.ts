/*
 * Opens the global search dialog in a browser and compares what it lists with records made through
 * the API, while requests for books and mail are answered or cut off by the tests. The locators
 * are functions of the page and are looked up again at each use, so they follow the list as it
 * changes. The usual path is to create records, open the dialog by button or keys, type, and then
 * check the options, the selection and the address that a choice leads to.
 */
import type { Page } from "@playwright/test";
import { compose } from "./support/compose";
import { expect, test } from "./support/test";

const dialog = (page: Page) => page.getByRole("dialog", { name: "全局搜索" });
const field = (page: Page) => page.getByRole("combobox", { name: "搜索软件中的内容" });
const hits = (page: Page) => page.getByRole("listbox", { name: "搜索结果" }).getByRole("option");
/**
 * Narrowed to the result options, so that something else on the page marked as selected is not
 * counted. An expectation for one text also fails if two options are selected at once.
 */
const selected = (page: Page) => hits(page).and(page.locator("[aria-selected=true]"));

/** The page listens for the keys once its frame stands. */
async function openWithKeys(page: Page) {
  // Pressing a key does not wait for a listener, so without this the shortcut could go unheard.
  await expect(page.getByRole("button", { name: "全局搜索" })).toBeVisible();
  await page.keyboard.press("Control+k");
}

test("finds tasks, notes, events, books and mail, filters them and opens one", async ({
  page,
  backend,
  account,
}) => {
  const user = account.user.id;
  await backend.call(account, "/todos", { title: "季度预算", due_date: "2026-03-02", due_time: "09:30" });
  await backend.call(account, "/notes", { content: "# 季度总结\n别忘了" });
  // The title lacks the typed word and only the description has it, so this hit shows that
  // descriptions are searched too.
  const event = await backend.call<{ id: number }>(account, "/calendar-events", {
    title: "评审会",
    description: "看季度数字",
    start_time: "2026-03-02T10:00:00+08:00",
  });
  const note = await backend.call<{ id: number }>(account, "/cloud-notes/linked-notes", {
    type: "event",
    target_id: event.id,
    title: "季度",
  });
  // These two answers do not depend on the query, and neither holds the typed word, so their hits
  // show that the page lists what a source returns. The empty author and subject bring out the
  // fallback texts.
  await page.route("**/api/reading/books?*", (route) =>
    route.fulfill({ json: [{ id: 1, title: "大衰退", author: "", progress: 40 }] }),
  );
  await page.route("**/api/mail/emails?*", (route) =>
    route.fulfill({ json: [{ id: 7, subject: "", from_name: "", from_address: "hr@example.com" }] }),
  );

  await page.goto("/#/habits");
  await page.getByRole("button", { name: "全局搜索" }).click();
  await expect(field(page)).toBeFocused();
  await page.keyboard.type("季度");
  await expect(hits(page)).toHaveText([
    "季度云笔记 · 我的笔记",
    "季度预算待办 · 2026-03-02 09:30",
    "季度总结 别忘了随手记",
    "评审会日程 · 3/2 10:00",
    "大衰退阅读 · 未知作者 · 40%",
    "无主题邮件邮件 · hr@example.com",
  ]);
  await page.keyboard.press("ArrowUp");
  await expect(selected(page)).toHaveText(/无主题邮件/);
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("ArrowDown");
  await expect(selected(page)).toHaveText(/季度预算/);
  await expect(field(page)).toHaveAttribute("aria-activedescendant", "global-search-result-1");

  await page.getByRole("button", { name: "笔记 2" }).click();
  await expect(hits(page)).toHaveCount(2);
  await page.keyboard.press("Enter");
  await expect(page).toHaveURL(new RegExp(`#/cloud-notes\\?note=${note.id}$`));
  await expect(dialog(page)).toHaveCount(0);

  await page.keyboard.press("Control+k");
  // This button is the recent search kept from the first visit. Running it again must not store
  // the word twice, as the stored list shows below.
  await dialog(page).getByRole("button", { name: "季度" }).click();
  await expect(field(page)).toBeFocused();
  await page.getByRole("option", { name: /无主题邮件/ }).click();
  await expect(page).toHaveURL(/#\/mail\/email\/7$/);
  const stored = await page.evaluate((key) => localStorage.getItem(key), `global_search_recent:${user}`);
  expect(stored).toBe('["季度"]');
});

test("Enter right after typing opens what was typed, not a hit of the letters before", async ({
  page,
  backend,
  account,
}) => {
  await backend.call(account, "/todos", { title: "会" });
  const note = await backend.call<{ id: number }>(account, "/cloud-notes", { title: "会议纪要" });
  await page.goto("/#/habits");
  await page.getByRole("button", { name: "全局搜索" }).click();
  await field(page).pressSequentially("会");
  await expect(selected(page)).toHaveText(/待办/);
  await field(page).pressSequentially("议纪要");
  await page.keyboard.press("Enter");
  await expect(page).toHaveURL(new RegExp(`#/cloud-notes\\?note=${note.id}$`));
});

test("a source that fails leaves the others' hits; all failing is an error", async ({
  page,
  backend,
  account,
}) => {
  await backend.call(account, "/todos", { title: "合同" });
  await page.route("**/api/mail/emails?*", (route) => route.abort());
  await page.goto("/#/habits");
  await openWithKeys(page);
  // Without waiting for the field, as a user types who knows the keys.
  await page.keyboard.type("合同");
  await expect(hits(page)).toHaveText(["合同待办"]);
  await expect(dialog(page).getByText("1 个来源暂时不可用，已展示其余结果")).toBeVisible();

  // The lookahead spares paths that begin with auth, so the session survives the reload. A later
  // route goes before an earlier one, so mail is answered with 503 here as well.
  await page.route(/\/api\/(?!auth)/, (route) => route.fulfill({ status: 503, json: {} }));
  await page.reload();
  await openWithKeys(page);
  await field(page).fill("合同");
  await expect(dialog(page).getByText("所有搜索来源都暂时不可用", { exact: true })).toBeVisible();
  await expect(dialog(page).getByRole("button", { name: /全部/ })).toHaveCount(0);
});

test("Enter and Escape first belong to the input method; Escape then gives the focus back", async ({
  page,
  backend,
  account,
}) => {
  await backend.call(account, "/todos", { title: "会议" });
  await page.goto("/#/habits");
  const opener = page.getByRole("button", { name: "全局搜索" });
  await opener.click();
  await field(page).fill("会");
  await expect(hits(page)).toHaveCount(1);
  const accept = await compose(page, "yi");
  // The count is 1 already, so checking it at once would prove nothing. The pause gives a search
  // for the half-composed text time to change the list.
  await page.waitForTimeout(400);
  await expect(hits(page)).toHaveCount(1);
  await accept();
  await expect(dialog(page).getByText("当前来源没有匹配内容")).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(dialog(page)).toHaveCount(0);
  await expect(opener).toBeFocused();
});

test.describe("on a phone", () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });

  test("opens from all features and closes with the back action", async ({ page }) => {
    await page.goto("/#/habits");
    await page.getByRole("button", { name: "全部" }).tap();
    await page.getByRole("button", { name: "搜索" }).tap();
    await expect(field(page)).toBeFocused();
    // The address is still that of the habits page afterwards, so going back has used up the
    // dialog and not the page beneath it.
    await page.goBack();
    await expect(dialog(page)).toHaveCount(0);
    await expect(page).toHaveURL(/#\/habits$/);
  });
});
