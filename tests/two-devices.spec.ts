import type { Page } from "@playwright/test";
import { expect, test } from "./support/test";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

interface Place {
  path: string;
  /** Of the record, beside its text. */
  record: object;
  /** The field that both devices write into, as the server calls it. */
  key: string;
  /** Leads to that field. */
  open(page: Page, id: number): Promise<unknown>;
  label: string;
  /** Has the page send what was typed. */
  save(page: Page): Promise<unknown>;
}

const EVENT = { path: "/calendar-events", record: { start_time: new Date().toISOString() }, key: "title" };
const PLACES: Record<string, Place> = {
  "an event beside the tasks": {
    ...EVENT,
    async open(page) {
      await page.goto("/#/todos?view=today");
      await page.getByRole("main").getByText("旧").first().click();
    },
    label: "日程标题",
    save: (page) => page.getByLabel("日程描述").click(),
  },
  "an event of the calendar": {
    ...EVENT,
    open: (page, id) => page.goto(`/#/calendar?event=${id}`),
    label: "日程标题",
    save: (page) => button(page, "保存").click(),
  },
  "a habit": {
    path: "/habits",
    record: {},
    key: "name",
    async open(page) {
      await page.goto("/#/habits");
      await button(page, "查看 旧 的记录").click();
      await button(page, "编辑习惯").click();
    },
    label: "习惯名称",
    save: (page) => button(page, "保存修改").click(),
  },
  "an anniversary": {
    path: "/anniversaries",
    record: { date: "2015-03-12" },
    key: "title",
    open: (page, id) => page.goto(`/#/anniversaries?anniversary=${id}`),
    label: "纪念日名称",
    save: (page) => button(page, "保存纪念日").click(),
  },
  "a year record": {
    path: "/reading/year-records",
    record: { year: 2023 },
    key: "title",
    open: (page, id) => page.goto(`/#/reading/year?year=2023&record=${id}`),
    label: "书名",
    save: (page) => button(page, "保存记录").click(),
  },
  "a project": {
    path: "/agent-workspace/projects",
    record: {},
    key: "name",
    async open(page, id) {
      await page.goto(`/#/agent?project=${id}`);
      await button(page, "项目设置").click();
    },
    label: "项目名称",
    save: (page) => button(page, "保存设置").click(),
  },
};

for (const [what, { path, record, key, open, label, save }] of Object.entries(PLACES))
  test(`${what} that another device changes during a slow save waits for a choice`, async ({
    page,
    backend,
    account,
  }) => {
    const { id } = await backend.call<{ id: number }>(account, path, { ...record, [key]: "旧" });
    const change = (text: string) => backend.call(account, `${path}/${id}`, { [key]: text }, "PUT");
    await open(page, id);
    const field = page.getByRole("textbox", { name: label, exact: true });
    await field.fill("在这里写的");
    await page.route(`**/api${path}/${id}`, async (route) => {
      if (route.request().method() === "PUT") await change("在手机上写的");
      await route.continue();
    });
    await save(page);
    const question = page.getByRole("alert").filter({ hasText: "在另一设备或窗口也改过" });
    await expect(question).toContainText("在手机上写的");
    await expect(field).toHaveValue("在这里写的");
  });

const SENT_AGAIN: Record<string, { place: string; record?: object; edit(page: Page): Promise<unknown> }> = {
  "a whole day, which has no hours": {
    place: "an event of the calendar",
    edit: (page) => page.getByLabel("全天", { exact: true }).check(),
  },
  "weekdays out of their order": {
    place: "a habit",
    record: { frequency: "custom:1,3" },
    async edit(page) {
      await button(page, "周日").click();
      await button(page, "周二").click();
    },
  },
  "a book that is read no more": {
    place: "a year record",
    record: { status: "finished", finished_on: "2023-04" },
    edit: (page) => page.getByLabel("状态", { exact: true }).selectOption("reading"),
  },
};
for (const [what, { place, record, edit }] of Object.entries(SENT_AGAIN))
  test(`${what}, is no change by others once its answer was lost`, async ({ page, backend, account }) => {
    const { path, key, open, save, ...known } = PLACES[place] as Place;
    const { id } = await backend.call<{ id: number }>(account, path, {
      ...known.record,
      ...record,
      [key]: "旧",
    });
    await open(page, id);
    await edit(page);
    const address = `**/api${path}/${id}`;
    await page.route(address, async (route) => {
      if (route.request().method() !== "PUT") return route.continue();
      await route.fetch();
      await route.abort();
    });
    await save(page);
    await expect(page.getByText("网络连接失败")).toBeVisible();
    await page.unroute(address);
    const answer = page.waitForResponse((response) => response.request().method() === "PUT");
    await save(page);
    expect((await answer).status()).toBe(200);
  });
