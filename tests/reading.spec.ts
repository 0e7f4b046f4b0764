/*
 * Plays a user of the reading area in a browser, while the backend fixture sets the scene.
 * `backend.lever` puts the simulated reading service into a state, and `backend.call` speaks to
 * the API as the signed-in account. Most tests pull their lever before the page loads, so that the
 * first request already meets that state, and then go on through the interface alone. Failing
 * answers, a longer shelf and a desktop shell are put in by the tests themselves. Waits for events
 * are set up before the action that causes them, as an event that has passed is not reported
 * again.
 */
import { readFileSync } from "node:fs";
import type { Locator, Page } from "@playwright/test";
import type { ReadingBook, ReadingItemPage, ReadingWorkspaceState } from "../common/reading";
import { expect, test } from "./support/test";

/**
 * A string has to match the whole accessible name, which keeps "已读" from also finding a longer
 * name that contains it. For a regular expression Playwright ignores `exact`.
 */
const button = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole("button", { name, exact: true });
const tab = (page: Page, name: string) => button(page.getByRole("navigation", { name: "读书导航" }), name);
/**
 * A locator is looked up anew at each use, so one call can stand for the cards before and after a
 * filter or a reload.
 */
const cards = (page: Page) => page.locator("main article");

test("the desk's code connects, and the first sync is followed, paused and resumed, and an expiry shows", async ({
  page,
  backend,
  account,
}) => {
  await page.goto("/#/reading");
  await expect(page.getByText("模拟服务：未连接真实的微信读书")).toBeVisible();
  await expect(button(page, "同步书架")).toBeDisabled();
  const [desk] = await Promise.all([
    page.context().waitForEvent("page"),
    page.getByText("打开模拟服务台").click(),
  ]);
  await button(desk, "获取授权码").click();
  // The code goes to the API directly and not through a form, so the open page learns of the
  // connection only by the reload below.
  await backend.call(account, "/reading/connection", { api_key: await desk.locator("code").textContent() });

  // Holding the sync after 3 books gives the page a state that stands still, "3/12", in which to
  // be paused. The later call without `after` lets it run on to 12/12.
  await backend.lever("weread-hold", { user: account.user.id, after: 3 });
  await page.reload();
  await expect(button(page, "同步详情")).toHaveText("同步中 3/12");
  await expect(cards(page).first()).toContainText("进度 64% · 28 条划线与想法");
  await button(page, "同步详情").click();
  await button(page, "暂停同步").click();
  await expect(page.getByText("同步已暂停")).toBeVisible();

  await backend.lever("weread-hold", { user: account.user.id });
  await button(page, "继续同步").click();
  await expect(page.getByText("已同步 · 12/12")).toBeVisible();
  await expect(cards(page).last()).toContainText("11 条划线与想法");
  await button(page, "分组：小说").click();
  await button(page, "已读").click();
  // An array asks for exactly as many cards as it has entries, so the group and the status
  // together must leave one book.
  await expect(cards(page)).toHaveText([/南方的雨季/]);

  await button(desk, "让授权过期").click();
  await expect(desk.getByRole("status")).toContainText("已过期");
  await tab(page, "足迹").click();
  await expect(page.getByRole("link", { name: "前往连接微信读书" })).toBeVisible();
});

test("notes are searched, tagged, cited and exported, and the global search finds them", async ({
  page,
  backend,
  account,
}) => {
  await backend.lever("weread", { user: account.user.id });
  await page.goto("/#/reading/notes");
  await button(page, "加载更多笔记").click();
  await expect(cards(page)).toHaveCount(60);
  // The handler has to be there before the click, since Playwright dismisses a dialog that nobody
  // listens for. The answer mixes a Latin comma with a space, a Chinese comma and a repeated tag,
  // and must come out as two tags: "#待整理#金句".
  page.once("dialog", (prompt) => prompt.accept("待整理, 金句，待整理"));
  await button(cards(page).nth(40), "标签").click();
  await expect(cards(page).nth(40)).toContainText("#待整理#金句");
  await page.getByRole("searchbox", { name: "搜索阅读笔记" }).fill("金句");
  await expect(cards(page)).toHaveCount(1);

  // The same search through the API yields the ids for a direct link. If it found nothing, the
  // dialog would be looked for as "来源 undefined" and the test would fail there.
  const [item] = (await backend.call<ReadingItemPage>(account, "/reading/workspace/items?q=金句")).items;
  await page.goto(`/#/reading?book=${item?.book_id}&item=${item?.id}`);
  await expect(page.getByRole("dialog", { name: `来源 ${item?.id}` })).toContainText(`${item?.content}`);
  await button(page, "关闭来源").click();
  await expect(page.getByRole("heading", { level: 1, name: item?.book_title })).toBeVisible();
  // `path()` waits until the download has finished, so the file can be read at once. In the file a
  // space parts the tags, which on the card stand side by side.
  const [download] = await Promise.all([page.waitForEvent("download"), button(page, "导出整书笔记").click()]);
  expect(readFileSync(await download.path(), "utf8")).toContain("#待整理 #金句");

  await button(page, "目录").click();
  await expect(page.getByRole("region", { name: "目录" }).getByRole("listitem")).toHaveCount(6);
  await button(page, "共读观点").click();
  await button(page, "查看书评").click();
  await button(page, "更多点评").click();
  await expect(cards(page)).toHaveCount(10);
  await tab(page, "足迹").click();
  await button(page, "总计").click();
  await expect(page.getByRole("list", { name: "各周期阅读与收听分钟数" }).getByRole("listitem")).toHaveCount(
    3,
  );

  await page.keyboard.press("ControlOrMeta+k");
  // This types into whatever has the focus, so it also shows that the shortcut put the focus into
  // the search field.
  await page.keyboard.insertText("地图");
  await expect(page.getByRole("dialog").getByText("阅读 · 江一苇 · 23%")).toBeVisible();
  await expect(page.getByRole("dialog").getByText("阅读摘录 · ").first()).toBeVisible();
});

test("the year plan works without a connection, and asks before another page drops a change", async ({
  page,
}) => {
  await page.goto("/#/reading");
  await tab(page, "年度计划").click();
  await button(page, "记录第一本").click();
  const editor = page.getByRole("dialog");
  await editor.getByLabel("书名", { exact: true }).fill("瓦尔登湖");
  await editor.getByLabel("状态").selectOption("已读完");
  await editor.getByLabel("读完月份").fill("2024-03");
  await button(editor, "4 星").click();

  // A step back in the history and a new hash are different ways out of the page, and both have to
  // ask. Dismissing the question must leave the address and the filled form as they were, because
  // the same form is saved afterwards.
  for (const way of ["history.back()", "location.hash = '/habits'"]) {
    const refused = page.waitForEvent("dialog").then((question) => question.dismiss());
    await page.evaluate(way);
    await refused;
    await expect(page).toHaveURL(/reading\/year$/);
  }
  await button(editor, "保存记录").click();
  await expect(editor).toBeHidden();
  await page.reload();
  // The card's texts follow each other without spaces. The month entered as "2024-03" reads
  // "2024年3月读完", and the author left empty is named as not recorded.
  await expect(cards(page)).toHaveText([/瓦尔登湖已读作者未记录2024年3月读完/]);
  await expect(cards(page).getByRole("img", { name: "4 星" })).toBeVisible();

  await button(page, "编辑《瓦尔登湖》阅读记录").click();
  page.once("dialog", (question) => question.accept());
  await button(editor, "删除").click();
  await expect(page.getByText("还没有阅读记录")).toBeVisible();
});

test("a shelf that does not load is not said to be empty, and a known one stays", async ({
  page,
  backend,
  account,
}) => {
  await backend.lever("weread", { user: account.user.id });
  // The last `*` takes in a query but no further slash, so only the list of books fails and the
  // rest of the API still answers.
  const fail = () => page.route("**/api/reading/books*", (route) => route.fulfill({ status: 500, json: {} }));
  await fail();
  await page.goto("/#/reading/year");
  await button(page, "从书架选择").click();
  const picker = page.getByRole("dialog", { name: "从微信书架选择" });
  await expect(picker.getByText("书架加载失败")).toBeVisible();
  await expect(picker).not.toContainText("书架还没有书籍");
  await page.unrouteAll();
  await button(picker, "重试").click();
  await expect(picker.getByRole("listitem").first()).toBeVisible();
  await button(picker, "关闭选书").click();

  await fail();
  // The failed answer must have arrived before the picker opens. Otherwise the books seen there
  // could simply be those from before the failure.
  const failure = page.waitForResponse("**/api/reading/books*");
  await button(page, "同步微信读书").click();
  await failure;
  await button(page, "从书架选择").click();
  await expect(picker.getByRole("listitem").first()).toBeVisible();
});

test("on a phone a record is matched to the shelf, takes its status and leads to its notes", async ({
  page,
  backend,
  account,
}) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await backend.lever("weread", { user: account.user.id });
  const { id } = await backend.call<{ id: number }>(account, "/reading/year-records", {
    year: 2023,
    title: "山间的邮差",
  });
  // With the record's id in the address its editor opens without a click.
  await page.goto(`/#/reading/year?year=2023&record=${id}`);
  const editor = page.getByRole("dialog", { name: "编辑阅读记录" });
  await editor.locator("summary", { hasText: "关联微信读书" }).click();
  await button(editor, "自动匹配").click();
  await expect(editor.getByText("已自动匹配书架中的书")).toBeVisible();
  // The link is pressed, and the browser stays here.
  await page.evaluate(`addEventListener("click", (event) => event.preventDefault(), { once: true })`);
  await editor.getByRole("link", { name: "打开网页版" }).click();
  // Stands for the user's return from the reader's web page. On it the shelf is synced again, and
  // the matched book's progress appears in the editor.
  await page.evaluate(`dispatchEvent(new Event("focus"))`);
  await expect(editor.getByText("已同步书架，微信读书进度为 64%")).toBeVisible();
  await button(editor, "保存记录").click();
  await button(page, "更新为在读").click();
  await expect(button(page, "在读 1")).toBeVisible();

  await button(cards(page), "笔记").click();
  await expect(page).toHaveURL(/reading\/notes$/);
  // The button leads to the notes of the matched book only. The 28 here and the 64% above are the
  // figures that the first card of the shelf shows in the first test.
  await expect(cards(page)).toHaveCount(28);
  await button(page, "加入年度计划").click();
  const adding = page.getByRole("dialog", { name: "新增阅读记录" });
  await expect(adding.getByLabel("作者")).toHaveValue("林晚舟");
  await adding.getByLabel("状态").selectOption("计划待读");
  await button(adding, "保存记录").click();
  await expect(adding).toBeHidden();
  await button(page, "从书架选择").click();
  await button(page, "查看完整书架").click();
  await expect(cards(page)).toHaveCount(12);
  await expect(page).toHaveURL(/reading$/);
  await page.getByLabel("更多书架筛选").selectOption("本地待读");
  await expect(cards(page)).toHaveText([/山间的邮差/]);
});

test("on a phone, Back leads from a book to its place on the shelf, and from a linked one to the link", async ({
  page,
  backend,
  account,
}) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await backend.lever("weread", { user: account.user.id });
  let linked = 0;
  // The pattern ends at "workspace", so requests for its items pass by. The real answer is fetched
  // and lengthened by 40 copies of its first book, with ids from 10001 to 10040, which makes the
  // shelf too long to be shown at once. `linked` keeps the id of the real book for the link at the
  // end.
  await page.route("**/api/reading/workspace", async (route) => {
    const response = await route.fetch();
    const workspace: ReadingWorkspaceState = await response.json();
    const [book] = workspace.books as [ReadingBook];
    linked = book.id;
    for (let id = 1; id <= 40; id++)
      workspace.books.push({ ...book, id: 10_000 + id, external_id: `${id}`, title: `第${id}本` });
    await route.fulfill({ response, json: workspace });
  });
  // Puts a page into the history that lies before the shelf, so that the last step back has
  // somewhere to lead.
  await page.goto("/#/todos");
  await page.goto("/#/reading");
  const last = cards(page).filter({ hasText: "第40本" });
  // The rest of the list comes when its first part ends.
  await cards(page).nth(29).scrollIntoViewIfNeeded();
  await last.scrollIntoViewIfNeeded();

  for (const way of ["查看《第40本》的笔记", "继续阅读"]) {
    await button(last, way).click();
    await expect(last).toBeHidden();
    await page.evaluate("history.back()");
    // It is not enough that the card exists again: the list must have been filled as far as before
    // and scrolled to the same place.
    await expect(last).toBeInViewport();
  }
  // One step suffices only if neither of the two visits to the book left an entry behind.
  await page.evaluate("history.back()");
  await expect(page).toHaveURL(/todos$/);

  await page.goto(`/#/reading?book=${linked}`);
  await expect(button(page, "导出整书笔记")).toBeVisible();
  // A book opened by a link has no shelf before it, so Back goes to the page on which the link was
  // followed.
  await page.evaluate("history.back()");
  await expect(page).toHaveURL(/todos$/);
});

test("the desktop reader follows the reading area, and a browser is offered the web instead", async ({
  page,
  backend,
  account,
}) => {
  const url = "https://weread.qq.com/web/reader/demo";
  await backend.lever("weread", { user: account.user.id, readerLink: url });
  await page.goto("/#/reading");
  // There is no desktop bridge in the page yet, so the book opens with the hint at the desktop
  // app.
  await button(cards(page).first(), "继续阅读").click();
  await expect(page.getByText("在桌面端软件内阅读")).toBeVisible();
  await button(page, "返回读书").click();
  // Coming back from reading syncs the one book, hence 1/1 and not the 12/12 of the whole shelf.
  await expect(page.getByText("已同步 · 1/1")).toBeVisible();

  // Stands in for the desktop shell. Whatever the page asks of its reader is merged into
  // `window.view`, and the listener that it registers is kept as `window.report`, so that the test
  // can speak as the shell. The outer braces keep the two constants out of the page's global
  // scope.
  await page.evaluate(`{
    const view = (window.view = {});
    const set = async (change) => Object.assign(view, change);
    window.desktopBridge = { wereadReader: {
      onState: (report) => ((window.report = report), () => {}),
      open: (opening) => set({ ...opening, isOpen: true }),
      setBounds: (bounds) => set({ bounds }),
      close: () => set({ isOpen: false }),
    } };
  }`);
  // The page sets the bounds in its own time, so the view is polled. The expected area, however,
  // is measured once, before the polling starts; the layout must have settled by then.
  const view = () => expect.poll(() => page.evaluate("window.view"));
  const area = () => page.locator("[data-reading-area]").boundingBox();
  await button(cards(page).first(), "继续阅读").click();
  await view().toEqual({ url, userId: account.user.id, bounds: await area(), isOpen: true });
  await button(page, "阅读笔记").click();
  // Waits for the notes to be filled in, so that the area is measured beside them and not before.
  await expect(cards(page)).toHaveCount(12);
  await view().toMatchObject({ bounds: await area() });
  await button(cards(page).first(), "查看来源").click();
  // While a dialog is open the reader gets an empty rectangle, and its area again once the dialog
  // has closed. The global search below is held to the same rule.
  await view().toMatchObject({ bounds: { x: 0, y: 0, width: 0, height: 0 } });
  await button(page, "关闭来源").click();
  await view().toMatchObject({ bounds: await area() });
  await page.keyboard.press("ControlOrMeta+k");
  await view().toMatchObject({ bounds: { x: 0, y: 0, width: 0, height: 0 } });
  await page.keyboard.press("Escape");
  await view().toMatchObject({ bounds: await area() });

  await page.evaluate(`window.report({ status: "error", error: "页面加载失败" })`);
  await expect(page.getByRole("alert").filter({ hasText: "页面加载失败" })).toBeVisible();
  await button(page, "返回读书").click();
  await view().toMatchObject({ isOpen: false });
});
