/*
 * Checks the matrix of four quadrants on the page and, through `backend.call`, what is stored
 * behind it. Tasks are created directly in the backend before the page opens, then dragged, ticked
 * or moved by menu. Requests and settings are compared too, because the board may look right
 * before anything is saved.
 */
import type { Page } from "@playwright/test";
import type { Todo } from "common/tasks";
import { day, drag } from "./support/task-page";
import { expect, test } from "./support/test";

/**
 * `exact` is needed because "紧急不重要" is also part of "不紧急不重要"; without it the locator would match
 * two regions and Playwright would refuse to act.
 */
const quadrant = (page: Page, title: string) => page.getByRole("region", { name: title, exact: true });
const card = (page: Page, title: string) => page.getByRole("listitem").filter({ hasText: title });

test("tasks stand in their quadrant, move by dragging, are ticked off and opened", async ({
  page,
  backend,
  account,
}) => {
  const add = (title: string, fields: Partial<Todo> = {}) =>
    backend.call<Todo>(account, "/todos", { title, ...fields });
  const report = await add("写周报", { importance: "high", urgency: "high", due_date: "2020-01-01" });
  await add("列提纲", { parent_id: report.id, importance: "high", urgency: "high" });
  const dropped = await add("学滑雪");
  await backend.call(account, `/todos/${dropped.id}`, { abandoned: true }, "PUT");
  const trashed = await add("旧任务");
  await backend.call(account, `/todos/${trashed.id}`, undefined, "DELETE");
  const done = await add("交房租", { importance: "high", urgency: "low" });
  await backend.call(account, `/todos/${done.id}`, { completed: true }, "PUT");

  await page.goto("/#/matrix");
  await expect(page.getByText(/共 1 个未完成任务/)).toBeVisible();
  // Five tasks were created, but one link is left: the subtask, the abandoned and the deleted task
  // do not appear, and the finished one is folded away in its quadrant.
  await expect(page.getByRole("listitem").getByRole("link")).toHaveText(["写周报"]);
  await expect(quadrant(page, "重要不紧急").getByText("暂无任务")).toHaveCount(0);
  await quadrant(page, "重要不紧急")
    .getByRole("button", { name: /已完成 \(1\)/ })
    .click();
  await expect(quadrant(page, "重要不紧急").getByRole("link")).toHaveText("交房租");

  // Collects the body of each change the page sends from here on. The first drag drops the card on
  // the quadrant it is already in and must send nothing, so two bodies remain: the move and the
  // tick.
  const writes: unknown[] = [];
  page.on("request", (request) => {
    if (request.method() === "PUT" && request.url().includes("/todos/")) writes.push(request.postDataJSON());
  });
  await drag(page, card(page, "写周报"), quadrant(page, "重要且紧急"));
  await drag(page, card(page, "写周报"), quadrant(page, "紧急不重要"));
  await expect(page.getByText("已移动到紧急不重要")).toBeVisible();
  await expect(quadrant(page, "紧急不重要").getByRole("link")).toHaveText("写周报");
  await expect(quadrant(page, "重要且紧急").getByText("暂无任务")).toBeVisible();

  await card(page, "写周报")
    .getByRole("button", { name: /^完成任务/ })
    .click();
  await expect(page.getByText("任务已完成")).toBeVisible();
  expect(writes).toEqual([{ importance: "low", urgency: "high" }, { completed: true }]);

  await quadrant(page, "紧急不重要")
    .getByRole("button", { name: /已完成/ })
    .click();
  await card(page, "写周报").click();
  await expect(page).toHaveURL(/#\/todos\?todo=\d+$/);
});

test("tasks that move up under the pointer are ticked one after the other", async ({
  page,
  backend,
  account,
}) => {
  for (const title of ["甲", "乙", "丙"]) await backend.call(account, "/todos", { title });
  await page.goto("/#/matrix");
  // The pointer is placed once and then stays. After each tick the next task has to move up
  // beneath it, and the count falls from 3 to 2, 1 and 0.
  await page
    .getByRole("button", { name: /^完成任务/ })
    .first()
    .hover();
  // A browser counts quick clicks at one place, whatever they hit. Those of a double click are closer than this.
  for (const clickCount of [1, 2, 3]) {
    await page.waitForTimeout(400);
    await page.mouse.down({ clickCount });
    await page.mouse.up({ clickCount });
    await expect(page.getByText(`共 ${3 - clickCount} 个未完成任务`)).toBeVisible();
  }
});

test("a card left open overnight names its day anew", async ({ page, backend, account }) => {
  await backend.call(account, "/todos", { title: "写周报", due_date: day(1) });
  // Replaced before loading, so that the timer that renews the day runs on this clock and fires
  // when it jumps 24 hours.
  await page.clock.install();
  await page.goto("/#/matrix");
  await expect(card(page, "写周报")).toContainText("明天");
  await page.clock.fastForward("24:00:00");
  await expect(card(page, "写周报")).toContainText("今天");
});

test("the board stays chosen; on a phone the flag moves a task", async ({
  browser,
  baseURL,
  storageState,
  backend,
  account,
}) => {
  await backend.call(account, "/todos", { title: "写周报" });
  const context = await browser.newContext({
    baseURL,
    storageState,
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
  });
  const page = await context.newPage();
  await page.goto("/#/matrix");
  const layout = page.getByRole("group", { name: "选择四象限显示模式" });
  await layout.getByRole("button", { name: "看板" }).tap();
  await expect(page.getByText("← 紧急")).toHaveCount(0);
  // The choice is saved in the background. Reloading before the backend has it could bring back
  // the old layout.
  await expect.poll(() => backend.call(account, "/settings")).toMatchObject({ matrixViewMode: "board" });
  await page.reload();
  await expect(layout.getByRole("button", { name: "看板" })).toHaveAttribute("aria-pressed", "true");

  const places = await Promise.all(
    ["重要且紧急", "重要不紧急", "紧急不重要", "不紧急不重要"].map((title) =>
      quadrant(page, title).boundingBox(),
    ),
  );
  // Each quadrant must begin more than 270px to the right of the one before, which means they
  // stand in a row; the first is compared with 0. A quadrant without a box gives `undefined` and
  // fails.
  for (const [index, place] of places.entries())
    expect(place?.x).toBeGreaterThan(index ? (places[index - 1]?.x ?? 0) + 270 : 0);

  await page.getByRole("button", { name: "移动到其他象限：写周报" }).tap();
  await page.getByRole("menuitemcheckbox", { name: "重要且紧急" }).tap();
  await expect(quadrant(page, "重要且紧急").getByRole("link")).toHaveText("写周报");
  // The card has been moved to another region, yet its flag button must have the focus again, so
  // that keyboard use can go on from there.
  await expect(page.getByRole("button", { name: "移动到其他象限：写周报" })).toBeFocused();
  await context.close();
});
