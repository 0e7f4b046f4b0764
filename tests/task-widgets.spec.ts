import type { Page } from "@playwright/test";
import { compose } from "./support/compose";
import { expect, test } from "./support/gallery";

const open = (page: Page, pane: string) => page.goto(`/tests/gallery/tasks.html?pane=${pane}`);

/** What the pieces told their page since the last call. */
const reports = (page: Page) =>
  page.evaluate(() => (window as unknown as { reports: string[] }).reports.splice(0));

const row = (page: Page, id: number) => page.locator(`[data-task-id="${id}"]`);

const options = (page: Page) => page.locator('div[role="option"]');

test("ticking a task draws its row alone and opens nothing", async ({ page }) => {
  await open(page, "rows");
  await page.getByRole("button", { name: "完成任务：取快递，紧急不重要" }).click();
  await expect(page.getByRole("button", { name: "恢复任务：取快递" })).toBeVisible();
  expect(await reports(page)).toEqual(["drawn 3"]);

  // A subtask counts in its parent's row too.
  await page.getByRole("button", { name: "完成任务：统计人数" }).click();
  await expect(row(page, 9).getByRole("button", { name: "2/2" })).toBeVisible();
  expect((await reports(page)).sort()).toEqual(["drawn 11", "drawn 9"]);
});

test("a row says what it is and sends only its own keys to the page", async ({ page }) => {
  await open(page, "rows");
  const name = /^整理发票.*，不紧急不重要，.+，标签 飞书、工作\/报销、财务、月底，清单 工作$/;
  await expect(page.getByRole("button", { name })).toHaveAttribute("data-task-id", "4");
  await expect(row(page, 13)).toHaveAttribute("draggable", "false");
  await row(page, 1).focus();
  await page.keyboard.press("ArrowDown");
  await page.getByRole("button", { name: /^完成任务：给客户/ }).press("Enter");
  await expect(page.getByRole("button", { name: /^恢复任务：给客户/ })).toBeVisible();
  expect(await reports(page)).toEqual(["key ArrowDown 1", "drawn 1"]);
});

test("renaming in place", async ({ page }) => {
  await open(page, "rows");
  const field = page.getByRole("textbox", { name: /^重命名任务/ });
  const rename = async (text: string, key: string) => {
    await row(page, 3).getByText("取快递").dblclick();
    await expect(field).toBeFocused();
    await reports(page);
    await field.fill(text);
    await field.press(key);
    await expect(field).toHaveCount(0);
    await expect(row(page, 3)).toBeFocused();
    return (await reports(page)).filter((report) => !report.startsWith("drawn"));
  };
  expect(await rename("不要这个", "Escape")).toEqual(["cancel"]);
  expect(await rename("   ", "Enter")).toEqual(["cancel"]);
  expect(await rename(" 取快递 ", "Enter")).toEqual(["cancel"]);

  await row(page, 3).getByText("取快递").dblclick();
  const commit = await compose(page, "寄快递");
  await page.keyboard.press("Enter");
  await page.keyboard.press("Escape");
  await expect(field).toHaveValue("寄快递");
  await commit();
  await row(page, 1).click();
  await expect(row(page, 3)).toContainText("寄快递");
  expect(await reports(page)).toContain("rename 寄快递");
});

test("subtasks fold, grow and move up", async ({ page }) => {
  await open(page, "rows");
  await page.getByPlaceholder("添加子任务...").first().fill("  订餐 ");
  await page.keyboard.press("Enter");
  await row(page, 12).hover();
  await row(page, 12).getByRole("button", { name: "提升一级" }).click();
  await row(page, 9).getByRole("button", { name: "1/2" }).click();
  await expect(row(page, 10)).toHaveCount(0);
  expect((await reports(page)).filter((report) => !report.startsWith("drawn"))).toEqual([
    "add 订餐 11",
    "promote 12",
  ]);
});

test("tags are added by Enter and comma, never while composing, and never submit the form", async ({
  page,
}) => {
  await open(page, "pickers");
  const field = page.getByPlaceholder("添加标签").locator("xpath=preceding::input[1]");
  const chips = page.getByRole("button", { name: /^删除标签/ });
  const tags = async () => (await chips.all()).map((chip) => chip.getAttribute("aria-label"));
  await field.click();
  await expect(options(page)).toHaveText(["工作", "工资", "家", "旅行"]);

  const commit = await compose(page, "gong");
  await page.keyboard.press("Enter");
  await page.keyboard.press(",");
  await page.keyboard.press("Backspace");
  await expect(chips).toHaveCount(1);
  await commit();
  await field.fill("工");
  await expect(options(page)).toHaveText(["工作", "工资"]);
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("Enter");
  await field.fill("工作/周报");
  await page.keyboard.press("Enter");
  await expect(field).toHaveValue("工作/周报");
  await field.fill("采购");
  await page.keyboard.press(",");
  await field.pressSequentially("报销，");
  await expect(field).toHaveValue("");
  expect(await Promise.all(await tags())).toEqual(
    ["工作/周报", "工资", "采购", "报销"].map((tag) => `删除标签 ${tag}`),
  );
  await field.press("Backspace");
  await expect(chips).toHaveCount(3);
  await field.fill("旅");
  await page.keyboard.press("Escape");
  await expect(options(page)).toHaveCount(0);
  await expect(field).toHaveValue("");
  expect(await reports(page)).toEqual([]);
});

test("the list picker offers editable lists by name, folder and owner", async ({ page }) => {
  await open(page, "pickers");
  await page.getByRole("button", { name: "移动到清单…" }).first().click();
  const search = page.getByPlaceholder("搜索清单或文件夹");
  await expect(search).toBeFocused();
  await expect(options(page)).toHaveText(["工作项目", "家里的事", "装修由 林晓 共享"]);
  await search.fill("项目");
  await expect(options(page)).toHaveText(["工作项目"]);
  await search.fill("公告");
  await expect(page.getByText("没有匹配的可编辑清单")).toBeVisible();
  await search.fill("");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await expect(search).toHaveCount(0);
  expect(await reports(page)).toEqual(["list 家里的事"]);

  await page.getByRole("button", { name: "收集箱" }).click();
  await expect(page.getByText("没有其他可编辑清单")).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(page.getByText("没有其他可编辑清单")).toHaveCount(0);
});

test("the agenda folds its groups and hands over the occurrence", async ({ page }) => {
  await open(page, "agenda");
  const tasks = page.getByRole("button", { name: /^待办，\d+ 项$/ });
  await expect(tasks).toHaveAttribute("aria-expanded", "true");
  await page.getByRole("button", { name: /^团队周会/ }).click();
  await page.getByRole("button", { name: "日程加载失败，点击重试" }).click();
  await tasks.click();
  await expect(row(page, 1)).toHaveCount(0);
  await expect(page.getByRole("button", { name: /^技术分享/ })).toBeVisible();
  expect(await reports(page)).toEqual(["event 团队周会", "retry"]);
});

test("a snapshot is read by its own user and in its own form alone", async ({ page }) => {
  await open(page, "rows");
  const read = await page.evaluate(async () => {
    const { readTodoSnapshot, writeTodoSnapshot } =
      window as unknown as typeof import("@/tasks/state/snapshot-store");
    const snapshot = (userId: number, schemaVersion: number) =>
      ({
        userId,
        schemaVersion,
        savedAt: "now",
        todos: [],
        lists: [],
        folders: [],
        sections: [],
        todoTags: [],
      }) as never;
    await writeTodoSnapshot(snapshot(1, 1));
    await writeTodoSnapshot(snapshot(2, 2));
    const answers = [await readTodoSnapshot(1), await readTodoSnapshot(2), await readTodoSnapshot(3)];
    Object.defineProperty(window, "indexedDB", { value: undefined });
    await writeTodoSnapshot(snapshot(1, 1));
    return [...answers, await readTodoSnapshot(1)].map((answer) => answer?.savedAt ?? null);
  });
  expect(read).toEqual(["now", null, null, null]);
});
