/*
 * Tests the task page in its three forms, list, board and timeline, together with its keys,
 * templates, task menu and trash. The `openList` fixture builds a list with sections and tasks
 * through the backend, opens it in the wanted form and returns ids and a `stored` reader. A test
 * then acts in the browser and checks both what is drawn and what the server holds, polling where
 * saving may lag behind the display. Anything that must hold from the start, such as window size,
 * settings or init scripts, is set before `openList` loads the page.
 */
import type { Locator, Page } from "@playwright/test";
import type { Todo, TodoList, TodoSection } from "common/tasks";
import { drawn } from "./support/dragging";
import { noteAnnouncements } from "./support/noteAnnouncements";
import { day, drag, openTitle, task } from "./support/task-page";
import { test as base, expect } from "./support/test";

const column = (page: Page, name: string) => page.getByRole("region", { name, exact: true });
/**
 * A message may be a status or an alert, so both roles are searched.
 */
const toast = (page: Page, text: string) =>
  page.getByRole("status").or(page.getByRole("alert")).getByText(text, { exact: true });

/** Shows a list with tasks, each in the section with the given place, in one of its forms. */
type OpenList = (
  view: "列表" | "看板" | "时间线",
  todos: Partial<Todo>[],
  sectionNames?: string[],
) => Promise<{ sections: TodoSection[]; ids: number[]; stored(id: number | undefined): Promise<Todo> }>;

const test = base.extend<{ openList: OpenList }>({
  // The fixture hands out a function, so nothing is created until the test calls it. That leaves
  // the test time to prepare the window or the settings.
  openList: async ({ page, backend, account }, use) =>
    use(async (view, todos, sectionNames = []) => {
      const list = await backend.call<TodoList>(account, "/todo-lists", { name: "产品发布" });
      const sections: TodoSection[] = [];
      for (const name of sectionNames)
        sections.push(await backend.call(account, `/todo-lists/${list.id}/sections`, { name }));
      const ids: number[] = [];
      for (const todo of todos.toReversed()) {
        // Here `section_id` is a position in `sectionNames`, not an id: 1 means the second
        // section. A task without one looks up position -1, finds nothing and gets null.
        const section_id = sections[todo.section_id ?? -1]?.id ?? null;
        // `section_id` comes after the spread so that the real id replaces the position.
        const body = { list_id: list.id, ...todo, section_id };
        ids.unshift((await backend.call<Todo>(account, "/todos", body)).id);
      }
      await page.goto(`/#/todos?list=${list.id}`);
      await page.getByRole("group", { name: "清单视图" }).getByRole("button", { name: view }).click();
      // `stored` asks the server anew at each call, so it tells what was saved and not what the
      // page shows.
      return { sections, ids, stored: (id) => backend.call<Todo>(account, `/todos/${id}`) };
    }),
});

test("in a window that is not wide the rows have its width until a task opens, and stay where they are", async ({
  page,
  openList,
  backend,
  account,
}) => {
  await page.setViewportSize({ width: 1024, height: 768 });
  // The widths of the sidebars decide how much room the rows get, so they are fixed before the
  // page loads.
  await backend.call(account, "/settings", { sidebarWidth: "250", todoSidebarWidth: "320" }, "PUT");
  await openList("列表", [
    { title: "写公告", due_date: day(1) },
    { title: "录视频", due_date: day(1) },
  ]);
  const row = task(page, "录视频");
  // Waits until the page has come to rest.
  await row.click({ trial: true });
  const before = await row.boundingBox();
  await row.click();
  await expect(openTitle(page)).toHaveValue("录视频");
  const beside = await row.boundingBox();
  // Opening the task may take width from the row but must not shift it or change its height, or
  // the row would slip away under the pointer.
  expect(beside).toMatchObject({ x: before?.x, y: before?.y, height: before?.height });
  expect(beside?.width).toBeLessThan(before?.width ?? 0);
  const close = page.getByRole("button", { name: "关闭任务详情" });
  await expect(close).toBeInViewport({ ratio: 1 });
  await close.press("Enter");
  await expect(row).toBeFocused();
  // The row has to regain its exact box; polling leaves time for the layout to settle.
  await expect.poll(() => row.boundingBox()).toEqual(before);
});

test.describe("board", () => {
  test("cards change their section and their order by dragging", async ({ page, openList }) => {
    const { stored, ids, sections } = await openList(
      "看板",
      [
        { title: "写公告", section_id: 0, tags: "手动,文案", due_date: day(1) },
        { title: "录视频", section_id: 1 },
        { title: "拍照片", section_id: 1 },
        { title: "订场地" },
      ],
      ["待开始", "进行中", "完成"],
    );
    await expect(column(page, "完成")).toContainText("拖动任务到这里");
    // The date and the tags run together in the text. Of the two tags the card shows 文案 right
    // after the date, so 手动 is not drawn there.
    await expect(task(page, "写公告")).toContainText("明天#文案");

    // With 0.2 the card lands before 拍照片 and not after it, hence the order 录视频, 写公告, 拍照片 below.
    await drag(page, task(page, "写公告"), task(page, "拍照片"), 0.2);
    await expect(toast(page, "任务已移入分区")).toBeVisible();
    await expect(column(page, "进行中").locator("[data-task-id]")).toHaveText([/录视频/, /写公告/, /拍照片/]);
    // The card may be drawn in its new column before the server knows of it, so the saved section
    // is polled.
    await expect.poll(async () => (await stored(ids[0])).section_id).toBe(sections[1]?.id);

    await drag(page, task(page, "录视频"), column(page, "待开始"), 0.8);
    await expect(column(page, "待开始").locator("[data-task-id]")).toHaveText([/录视频/]);
    // After a reload the page has lost what it held in memory, so section and order must both have
    // been kept.
    await page.reload();
    await expect(column(page, "进行中").locator("[data-task-id]")).toHaveText([/写公告/, /拍照片/]);
    await expect(column(page, "待开始").locator("[data-task-id]")).toHaveText([/录视频/]);
  });

  test("sections are added, renamed and moved", async ({ page, openList, backend }) => {
    await openList("看板", [], ["待开始", "完成"]);
    const names = page.getByRole("region", { name: "看板" }).getByRole("heading");
    await page.getByRole("button", { name: "+ 添加分区" }).click();
    await expect(page.getByRole("textbox", { name: "分区名称" })).toBeFocused();
    await page.keyboard.insertText("进行中");
    // An impatient second Enter makes no second section.
    await backend.lever("answers", [{ path: "/api/todo-lists/*/sections", delay: 300, count: 1 }]);
    await page.keyboard.press("Enter");
    await page.keyboard.press("Enter");
    // Exactly four headings: a second 进行中 would make five. 无分区 stays last although a section was
    // added after it existed.
    await expect(names).toHaveText(["待开始", "完成", "进行中", "无分区"]);
    await page.keyboard.press("Escape");

    await column(page, "进行中").hover();
    await column(page, "进行中").getByRole("button", { name: "左移分区" }).click();
    await expect(names).toHaveText(["待开始", "进行中", "完成", "无分区"]);
    // The new name is asked for in a browser dialog. The handler has to be in place before the
    // click, because Playwright dismisses dialogs nobody listens for.
    page.once("dialog", (dialog) => dialog.accept("发布后"));
    await column(page, "完成").getByRole("button", { name: "重命名分区" }).click();
    await expect(names).toHaveText(["待开始", "进行中", "发布后", "无分区"]);
  });

  test("has the whole width until a card is opened, which then stays in sight", async ({
    page,
    openList,
  }) => {
    await page.setViewportSize({ width: 1024, height: 700 });
    const names = ["待开始", "进行中", "完成"];
    // The card is put in the last column, the one that is first to be pushed out of sight when the
    // details take their width.
    await openList("看板", [{ title: "写公告", section_id: 2 }], names);
    for (const name of names) await expect(column(page, name)).toBeInViewport({ ratio: 1 });
    await task(page, "写公告").click();
    await expect(openTitle(page)).toHaveValue("写公告");
    await expect(task(page, "写公告")).toBeInViewport({ ratio: 1 });
    await page.getByRole("button", { name: "关闭任务详情" }).click();
    for (const name of names) await expect(column(page, name)).toBeInViewport({ ratio: 1 });
  });

  test("the menu of a card stays while the board makes way for its task, until the user scrolls", async ({
    page,
    openList,
  }) => {
    await page.setViewportSize({ width: 1024, height: 700 });
    await openList("看板", [{ title: "写公告", section_id: 2 }], ["待开始", "进行中", "完成"]);
    const board = page.getByRole("region", { name: "看板" });
    const scrolled = () => board.evaluate((element) => element.scrollLeft);
    expect(await scrolled()).toBe(0);
    await task(page, "写公告").click({ button: "right" });
    // The right click also opens the task, and the board scrolls by itself to keep the card in
    // view. That scroll must not close the menu.
    await expect.poll(scrolled).toBeGreaterThan(0);
    await drawn(page);
    const menu = page.getByRole("menu", { name: "写公告" });
    await expect(menu).toBeVisible();
    await board.hover({ position: { x: 20, y: 400 } });
    // The wheel turns to the left because the board has just scrolled to the right and has room to
    // go back. This scroll comes from the user and closes the menu.
    await page.mouse.wheel(-50, 0);
    await expect(menu).toHaveCount(0);
  });

  test("on a phone a card changes its section through its menu", async ({ page, openList }) => {
    await page.setViewportSize({ width: 390, height: 844 });
    const { stored, ids, sections } = await openList("看板", [{ title: "写公告" }], ["进行中"]);
    await page.getByRole("button", { name: "任务操作" }).click();
    // Choosing the section in the menu does what dragging does on a wide screen, and it must be
    // saved in the same way.
    await page.getByRole("combobox", { name: "分区" }).selectOption("进行中");
    await expect(column(page, "进行中")).toContainText("写公告");
    await expect.poll(async () => (await stored(ids[0])).section_id).toBe(sections[0]?.id);
  });
});

test.describe("timeline", () => {
  const bar = (page: Page, title: string) => page.locator(".timeline-bar").filter({ hasText: title });

  /** Drags something sideways by days, with the mouse. */
  async function dragByDays(page: Page, from: Locator, days: number, { drop = true } = {}) {
    // The row of days spans 14 days, so one day is a fourteenth of its width: at 700 pixels, two
    // days are 100 pixels.
    const days14 = await page.locator(".timeline-days").first().boundingBox();
    const box = await from.boundingBox();
    // `boundingBox` gives null for something that is not visible; without this check the mouse
    // would be sent to meaningless coordinates.
    if (!days14 || !box) throw new Error("There is no bar to drag");
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
    await page.mouse.move(x, y);
    await page.mouse.down();
    await page.mouse.move(x + (days * days14.width) / 14, y, { steps: 5 });
    // With `drop: false` the button stays pressed, and the caller has to release it.
    if (drop) await page.mouse.up();
  }

  test("bars are moved and stretched by whole days", async ({ page, openList }) => {
    // 复盘 lies 40 days ahead and is the one task outside the shown days. 想名字 has no date, so it is
    // not counted there and gets no bar.
    const { stored, ids } = await openList("时间线", [
      { title: "写公告", due_date: day(3) },
      { title: "录视频", start_date: day(2), due_date: day(5) },
      { title: "复盘", due_date: day(40) },
      { title: "想名字" },
    ]);
    await expect(page.getByText("另有 1 项在当前区间外")).toBeVisible();
    // 录视频 starts on day 2 and so stands above 写公告 on day 3, although it was given second.
    await expect(page.locator(".timeline-title")).toHaveText(["录视频", "写公告"]);
    const dates = async (index: number) => {
      const { start_date, due_date } = await stored(ids[index]);
      return [start_date, due_date];
    };

    await dragByDays(page, bar(page, "写公告"), 2);
    // A task with just a due date moves from day 3 to day 5 and does not gain a start date.
    await expect.poll(() => dates(0)).toEqual([null, day(5)]);
    await bar(page, "录视频").hover();
    await dragByDays(page, bar(page, "录视频").getByRole("button", { name: "调整结束日期" }), 3);
    // Pulling the end by 3 days takes it from day 5 to day 8 and leaves the start alone.
    await expect.poll(() => dates(1)).toEqual([day(2), day(8)]);
    await dragByDays(page, bar(page, "录视频").getByRole("button", { name: "调整开始日期" }), 12);
    // Twelve days from day 2 would be day 14, past the end. The start stops at day 8, so a bar
    // never gets shorter than one day.
    await expect.poll(() => dates(1)).toEqual([day(8), day(8)]);
    // None of the three drags may count as a click, which would have opened a task.
    await expect(openTitle(page)).toHaveCount(0);

    // Less than half a day is a click, and Escape puts the bar back.
    await dragByDays(page, bar(page, "写公告"), 0.4);
    await expect(openTitle(page)).toHaveValue("写公告");
    await dragByDays(page, bar(page, "录视频"), -4, { drop: false });
    await page.keyboard.press("Escape");
    await page.mouse.up();
    // The open task is still 写公告, so letting go after Escape was not taken for a click on 录视频
    // either.
    await expect(openTitle(page)).toHaveValue("写公告");
    expect(await dates(1)).toEqual([day(8), day(8)]);

    await page.getByRole("button", { name: "想名字" }).click();
    await expect(openTitle(page)).toHaveValue("想名字");
    await page.getByRole("button", { name: "后 14 天" }).click();
    // The dated tasks now lie on days 5, 8 and 40, so the next 14 days hold none of them.
    await expect(page.getByText("当前 14 天没有已排期任务")).toBeVisible();
  });

  test.describe("on a phone", () => {
    test.use({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true });

    test("a finger scrolls the days, and moves a bar that it holds", async ({ page, openList }) => {
      const { stored, ids } = await openList("时间线", [
        { title: "写公告", start_date: day(1), due_date: day(4) },
      ]);
      const scrolled = () => page.locator(".timeline").evaluate((element) => element.scrollLeft);
      // Playwright's own touchscreen can only tap, so the finger is driven through the Chrome
      // DevTools protocol.
      const touch = await page.context().newCDPSession(page);
      // `pause` is how long the finger rests before it moves. This alone decides between moving
      // the bar and scrolling the days.
      async function swipe(pause: number) {
        const box = await bar(page, "写公告").boundingBox();
        if (!box) throw new Error("There is no bar to swipe");
        // The finger starts 100 pixels inside the bar, so the bar must be longer than that; `x` is
        // the way travelled from there.
        const at = (x: number) => [{ x: box.x + 100 + x, y: box.y + box.height / 2 }];
        await touch.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: at(0) });
        await page.waitForTimeout(pause);
        // The way is sent in parts, as a real finger would move, and ends 88 pixels to the left.
        for (const x of [-20, -50, -88])
          await touch.send("Input.dispatchTouchEvent", { type: "touchMove", touchPoints: at(x) });
        await touch.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
      }

      await swipe(500);
      // After a rest of 500 the bar is held, and the 88 pixels come to two whole days: due day 4
      // becomes day 2. The days themselves do not scroll meanwhile.
      await expect.poll(async () => (await stored(ids[0])).due_date).toBe(day(2));
      expect(await scrolled()).toBe(0);
      // The same movement without a rest scrolls the days and leaves the due date as it was.
      await swipe(0);
      await expect.poll(scrolled).toBeGreaterThan(40);
      expect((await stored(ids[0])).due_date).toBe(day(2));
    });
  });
});

test.describe("keys", () => {
  const field = (page: Page) => page.locator("[data-quick-add]");
  const palette = (page: Page) => page.getByRole("dialog", { name: "命令面板" });
  // Waiting for the focus matters, since the text inserted next goes to whatever is focused.
  async function openPalette(page: Page) {
    await page.keyboard.press("ControlOrMeta+k");
    await expect(palette(page).getByRole("combobox")).toBeFocused();
  }

  test("the focused task obeys its keys, and the buttons inside it theirs", async ({
    page,
    openList,
    backend,
    account,
  }) => {
    // Listening begins before the page is opened, so that no announcement is missed.
    const told = await noteAnnouncements(page, '[role="status"], [aria-live="polite"]');
    await openList("列表", [{ title: "甲" }, { title: "乙" }, { title: "丙" }, { title: "丁" }]);
    // Gives an object from title to state: a tick for a finished task, otherwise its due date or
    // null. Titles must differ, as a later one would overwrite an earlier one.
    const stored = async () => {
      const todos = await backend.call<Todo[]>(account, "/todos");
      return Object.fromEntries(
        todos.map(({ title, completed, due_date }) => [title, completed ? "✓" : due_date]),
      );
    };
    const [second, third] = [task(page, "乙"), task(page, "丙")];

    await task(page, "甲").focus();
    await page.keyboard.press("ArrowDown");
    // The arrow moves the focus and also opens the task it arrives at.
    await expect(second).toBeFocused();
    await expect(openTitle(page)).toHaveValue("乙");
    await page.keyboard.press("Enter");
    await page.keyboard.press("ControlOrMeta+0");
    await expect(toast(page, "已设为今天")).toBeVisible();
    await page.keyboard.press("ControlOrMeta+d");
    await expect(task(page, "乙 (复制)")).toBeVisible();

    // The row that goes leaves the focus to the next one.
    await page.keyboard.press("Space");
    await expect(third).toBeFocused();
    await page.keyboard.press("ControlOrMeta+Backspace");
    await expect(third).toHaveCount(0);
    await expect(task(page, "丁")).toBeFocused();
    // 乙 is finished, its copy has kept today's date, and 丙 is missing because it was deleted. 甲
    // and 丁 were never touched.
    await expect.poll(stored).toEqual({ 甲: null, 乙: "✓", "乙 (复制)": day(0), 丁: null });
    const words = await told();
    // The words of the message and of its undo button are read as one text.
    expect(words).toContain("任务已完成撤销");
    // The arrows open tasks, too, and there the row is read out.
    expect(words.filter((one) => one === "任务已打开")).toHaveLength(1);

    await page.keyboard.press("F2");
    // The inserted text replaces 丁 as a whole, so F2 must have selected the old title.
    await page.keyboard.insertText("戊");
    await page.keyboard.press("Enter");
    await expect(task(page, "戊")).toBeFocused();
    await page.keyboard.press("Escape");
    await expect(openTitle(page)).toHaveCount(0);
    // Enter on the button inside the row must finish the task and not reach the row, where it
    // would open it.
    await task(page, "戊")
      .getByRole("button", { name: /^完成任务/ })
      .press("Enter");
    await expect.poll(stored).toMatchObject({ 戊: "✓" });
    await expect(openTitle(page)).toHaveCount(0);
  });

  test("whoever works by keys goes on at the next row, marked ones first", async ({ page, openList }) => {
    await openList(
      "列表",
      ["甲", "乙", "丙", "丁", "戊", "己", "庚"].map((title) => ({ title })),
    );
    // 丙 lies between the two marked tasks and is left unmarked, to show that it is skipped.
    for (const title of ["乙", "丁"]) await task(page, title).click({ modifiers: ["ControlOrMeta"] });
    await task(page, "乙").focus();
    await page.keyboard.press("Delete");
    // From 乙 the focus jumps over 丙 to the other marked task. Once no marked one is left, it goes
    // to the row below, 戊.
    await expect(task(page, "丁")).toBeFocused();
    await page.keyboard.press("Delete");
    await expect(task(page, "戊")).toBeFocused();

    await page.keyboard.press("Shift+F10");
    await expect(page.getByRole("menu")).toBeVisible();
    // End goes to the last entry of the menu, which deletes the task; the focus then moves on as
    // it does after the Delete key.
    await page.keyboard.press("End");
    await page.keyboard.press("Enter");
    await expect(task(page, "己")).toBeFocused();
    const box = (title: string) => task(page, title).getByRole("button", { name: /^完成任务/ });
    await box("己").press("Space");
    await expect(task(page, "庚")).toBeFocused();

    // After a press of the mouse a blank ticks no other task.
    await box("庚").click();
    await expect(task(page, "庚")).toHaveCount(0);
    await page.keyboard.press("Space");
    // Of seven tasks, 乙, 丁 and 戊 were deleted, 己 and 庚 finished. The Space after the mouse click
    // changed nothing, or 甲 or 丙 would be missing too.
    await expect(page.locator("[data-task-id]")).toHaveText([/甲/, /丙/]);
  });

  test("Escape deselects, but not while a word is being composed", async ({ page, openList }) => {
    await openList("列表", [{ title: "甲" }, { title: "乙" }]);
    await task(page, "甲").click();
    await openTitle(page).click();
    const input = await page.context().newCDPSession(page);
    // Leaves the letters in the field as an unfinished composition. The Escape that follows
    // belongs to the input method and must not close the task.
    await input.send("Input.imeSetComposition", { text: "jia", selectionStart: 3, selectionEnd: 3 });
    await page.keyboard.press("Escape");
    await expect(openTitle(page)).toBeVisible();
    // Inserting the final character ends the composition, so the next Escape closes the task and
    // gives the focus back to its row.
    await input.send("Input.insertText", { text: "加" });
    await page.keyboard.press("Escape");
    await expect(openTitle(page)).toHaveCount(0);
    await expect(task(page, "甲")).toBeFocused();

    for (const title of ["甲", "乙"]) await task(page, title).click({ modifiers: ["ControlOrMeta"] });
    await expect(page.getByText("已选 2 项")).toBeVisible();
    await page.keyboard.press("Escape");
    await expect(page.getByText("已选 2 项")).toHaveCount(0);
  });

  test("letters are typed in fields and are commands elsewhere", async ({ page, openList }) => {
    // In Safari before 18.4 the focus follows the caret.
    await page.addInitScript(() => {
      const { setSelectionRange } = HTMLTextAreaElement.prototype;
      HTMLTextAreaElement.prototype.setSelectionRange = function (...range) {
        this.focus();
        setSelectionRange.apply(this, range);
      };
    });
    await openList("列表", [{ title: "甲" }]);
    await page.reload();
    await expect(task(page, "甲")).toBeVisible();
    await page.keyboard.press("n");
    await expect(field(page)).toBeFocused();
    // The same key now types a letter, because the field has the focus.
    await page.keyboard.press("n");
    await expect(field(page)).toHaveValue("n");
    await page.reload();
    await field(page).press("m");
    // The n typed before the reload is still there, and the caret stands behind it.
    await expect(field(page)).toHaveValue("nm");

    await openPalette(page);
    await page.keyboard.insertText("分组");
    await expect(palette(page).getByRole("option")).toHaveCount(6);
    await page.keyboard.insertText("什么");
    await expect(palette(page)).toContainText("没有匹配的命令");
    // The key that opens the palette also closes it, and the focus returns to the field it came
    // from.
    await page.keyboard.press("ControlOrMeta+k");
    await expect(palette(page)).toHaveCount(0);
    await expect(field(page)).toBeFocused();

    await openPalette(page);
    await page.keyboard.insertText("明天");
    await page.keyboard.press("Enter");
    await expect(page.getByRole("heading", { name: "明天", level: 1 })).toBeVisible();
  });

  test("keys can be chosen, and stay chosen", async ({ page, openList }) => {
    await openList("列表", [{ title: "甲" }]);
    await task(page, "甲").focus();
    await openPalette(page);
    await page.getByRole("button", { name: "设置快捷键" }).click();
    const newTask = palette(page).getByRole("button", { name: /^快速添加任务/ });
    await newTask.click();
    // Shift alone is no shortcut, so the button goes on waiting for a full one.
    await page.keyboard.press("Shift");
    await page.keyboard.press("ControlOrMeta+k");
    await expect(toast(page, "快捷键已用于“打开命令面板”")).toBeVisible();
    // A key that is taken is refused without ending the wait; the next key is still captured.
    await expect(newTask).toHaveText("请按新快捷键…");
    // While a key is awaited, Escape just cancels that and the palette stays. The later Escape,
    // with nothing awaited, closes it.
    await page.keyboard.press("Escape");
    await expect(newTask).toHaveText("N");
    await newTask.click();
    await page.keyboard.press("t");
    await expect(newTask).toHaveText("T");
    await page.keyboard.press("Escape");
    await expect(palette(page)).toHaveCount(0);

    // Until the change has reached the server.
    await page.waitForResponse(
      (response) => response.url().endsWith("/settings") && response.request().method() === "PUT",
    );
    await page.reload();
    await task(page, "甲").focus();
    await page.keyboard.press("n");
    // N was replaced and not kept beside T, so it must do nothing now.
    await expect(field(page)).not.toBeFocused();
    await page.keyboard.press("t");
    await expect(field(page)).toBeFocused();
  });
});

test("templates fill quick add again", async ({ page, openList, backend, account }) => {
  await openList("列表", []);
  const field = page.locator("[data-quick-add]");
  const names = page.getByRole("list", { name: "任务模板" }).getByRole("listitem");
  await page.getByRole("button", { name: "更多任务选项" }).click();
  await page.getByRole("button", { name: "存为模板" }).click();
  // Both a name and a title are needed, and here both are empty.
  await expect(toast(page, "请先填写模板名称和任务标题")).toBeVisible();

  for (const name of ["周报", "月报"]) {
    await field.fill(`交${name} #汇报`);
    // 明天 is also the name of a place in the sidebar; the last button of that name is the one of
    // quick add.
    await page.getByRole("button", { name: "明天", exact: true }).last().click();
    await page.getByRole("textbox", { name: "模板名称" }).fill(name);
    await page.keyboard.press("Enter");
  }
  await expect(names).toHaveText(["周报", "月报"]);
  await drag(page, names.nth(1), names.nth(0));
  await expect(names).toHaveText(["月报", "周报"]);
  // The templates are kept as a JSON text in the settings; an account without any counts as an
  // empty list.
  const stored = async () => {
    const settings = await backend.call<{ todoTaskTemplates?: string }>(account, "/settings");
    return JSON.parse(settings.todoTaskTemplates ?? "[]") as { name: string }[];
  };
  await expect.poll(async () => (await stored()).map(({ name }) => name)).toEqual(["月报", "周报"]);
  // Another device saves one too.
  const todoTaskTemplates = JSON.stringify([
    ...(await stored()),
    { id: "phone", name: "年报", title: "交年报" },
  ]);
  // This write goes past the page, which still knows just 月报 and 周报.
  await backend.call(account, "/settings", { todoTaskTemplates }, "PUT");
  await page.getByRole("button", { name: "删除模板 月报" }).click();
  // 年报 appears although the page had not loaded it before. Deleting must therefore work on what is
  // stored now; writing back the page's own list would have lost it.
  await expect(names).toHaveText(["周报", "年报"]);

  await field.fill("买牛奶");
  await names.getByRole("button", { name: "周报", exact: true }).click();
  // Text already in the field is kept, and the template goes on a line of its own below it.
  await expect(field).toHaveValue("买牛奶\n交周报 #汇报");

  await field.fill("");
  await names.getByRole("button", { name: "周报", exact: true }).click();
  await expect(field).toBeFocused();
  await page.keyboard.press("Enter");
  // The template brings its date along: 明天 was chosen when it was saved and is not part of the
  // title.
  await expect(task(page, "交周报")).toContainText("明天");
});

test("the task menu changes a task in place", async ({ page, openList, backend, account }) => {
  for (const name of ["家", "重要"]) await backend.call(account, "/todo-tags", { name });
  await backend.call(account, "/todo-lists", { name: "搬家" });
  const { stored, ids } = await openList("列表", [{ title: "甲", due_date: day(0), tags: "家" }]);
  const menu = page.getByRole("menu", { name: "甲" });
  const open = () => task(page, "甲").click({ button: "right" });

  await open();
  await expect(menu.getByRole("menuitem", { name: "标记完成" })).toBeFocused();
  // Going up from the first entry wraps round to the last one.
  await page.keyboard.press("ArrowUp");
  await expect(menu.getByRole("menuitem", { name: "删除任务" })).toBeFocused();
  await menu.getByRole("menuitem", { name: "清除日期" }).click();
  await expect(toast(page, "已设为无日期")).toBeVisible();
  await open();
  // One choice sets three fields: `priority`, `importance` and `urgency` all become high, as
  // checked below.
  await menu.getByRole("combobox", { name: "优先级" }).selectOption("高 · 重要且紧急");
  await expect(menu).toHaveCount(0);
  await open();
  // The task already bears 家, so nothing is changed and the menu stays open. 重要 is new, so it is
  // added and the menu closes.
  await menu.getByRole("combobox", { name: "加标签" }).selectOption("家");
  await expect(menu).toBeVisible();
  await menu.getByRole("combobox", { name: "加标签" }).selectOption("重要");
  await expect(menu).toHaveCount(0);
  await expect
    .poll(() => stored(ids[0]))
    .toMatchObject({
      due_date: null,
      priority: "high",
      importance: "high",
      urgency: "high",
      tags: "家,重要",
    });

  await open();
  // The button carries the name of the current list, here the one `openList` has made.
  await menu.getByRole("button", { name: "产品发布" }).click();
  await page.getByRole("option", { name: "搬家" }).click();
  await expect(toast(page, "已移到「搬家」")).toBeVisible();
  // The page still shows 产品发布, so the moved task leaves the view.
  await expect(task(page, "甲")).toHaveCount(0);
});

for (const view of ["列表", "看板"] as const)
  test(`a task that is pinned leaves the ${view} where it is`, async ({ page, openList }) => {
    // Thirty tasks do not fit in the window, so the 28th can only be reached by scrolling.
    await openList(
      view,
      Array.from({ length: 30 }, (_, place) => ({ title: `第${place + 1}件` })),
    );
    const pinned = task(page, "第28件");
    await pinned.scrollIntoViewIfNeeded();
    // A menu closes when its page scrolls, and the browser tells of that a moment later.
    await expect(pinned).toBeInViewport();
    await pinned.click({ button: "right" });
    await page.getByRole("menuitem", { name: "置顶任务" }).click();
    // Pinning may carry the task out of sight, so its mark has to exist but need not be visible.
    // The neighbour 第27件 shows that the view has not followed it.
    await expect(pinned.getByRole("img", { name: "已置顶" })).toBeAttached();
    await expect(task(page, "第27件")).toBeInViewport();
  });

test("the trash gives back or forgets", async ({ page, openList, backend, account }) => {
  const { ids } = await openList(
    "列表",
    ["甲", "乙", "丙"].map((title) => ({ title })),
  );
  for (const id of ids) await backend.call(account, `/todos/${id}`, undefined, "DELETE");
  // The first request for the trash fails once, so the dialog must offer 重试, and the second
  // attempt gets through.
  await backend.lever("answers", [{ path: "/api/todos/trash", status: 500, count: 1 }]);
  const trash = page.getByRole("dialog", { name: "回收站" });
  await page.getByRole("button", { name: "回收站" }).click();
  await trash.getByRole("button", { name: "重试" }).click();
  const row = (title: string) => trash.getByRole("listitem").filter({ hasText: title });

  await row("甲").getByRole("button", { name: "恢复" }).click();
  await expect(task(page, "甲")).toBeVisible();
  // The second click of a double click does not erase the task that has moved up.
  const rows = trash.getByRole("listitem");
  await rows.first().getByRole("button", { name: "永久删除" }).click();
  await expect(rows).toHaveCount(1);
  // The pointer has not moved, so this second press lands where the remaining task has just come
  // to stand. `clickCount: 2` marks it as part of a double click.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  // Waiting until the button can be used again means that a deletion set off by the second click
  // would show in the count below.
  await expect(rows.getByRole("button", { name: "永久删除" })).toBeEnabled();
  expect(await backend.call(account, "/todos/trash")).toHaveLength(1);
  await trash.getByRole("button", { name: "清空" }).click();
  await expect(trash).toContainText("回收站是空的");
  await page.keyboard.press("Escape");
  await trash.getByRole("button", { name: "关闭", exact: true }).click();
  await expect(trash).toHaveCount(0);
  // 甲, the restored task, is the one left; 乙 and 丙 are gone for good.
  expect(await backend.call<Todo[]>(account, "/todos")).toHaveLength(1);
});
