import type { Page } from "@playwright/test";
import type { Todo } from "common/tasks";
import { expect, test } from "./support/test";

const cards = (page: Page) => page.getByRole("region", { name: "到期提醒" }).getByRole("listitem");
const toast = (page: Page, text: string) => page.getByRole("status").getByText(text, { exact: true });

/** Writes down the system notifications, which no test browser shows. */
async function noteNotifications(page: Page) {
  await page.addInitScript(() => {
    const shown: string[] = [];
    class Notification {
      static permission = "default";
      static async requestPermission() {
        Notification.permission = "granted";
        return "granted";
      }
      constructor(title: string, { body }: { body: string }) {
        shown.push(`${title} ${body}`);
      }
    }
    Object.assign(window, { Notification, shownNotifications: shown });
  });
  return () =>
    page.evaluate(() => (window as unknown as { shownNotifications: string[] }).shownNotifications);
}

test("a task reminds at its time, after a snooze, and again once it was put off", async ({
  page,
  backend,
  account,
}) => {
  const todo = await backend.call<Todo>(account, "/todos", {
    title: "交周报",
    due_date: "2027-03-05",
    due_time: "09:00",
    reminder: "15m,0",
  });
  const shown = await noteNotifications(page);
  await page.clock.install({ time: new Date("2027-03-05T08:30:00+08:00") });
  await page.goto("/#/todos");
  await expect(page.locator("[data-task-id]")).toHaveText(/交周报/);
  const pass = (minutes: number) => page.clock.runFor(minutes * 60_000);

  await pass(13);
  await expect(cards(page)).toHaveCount(0);
  await pass(3);
  await expect(cards(page)).toHaveText(/交周报/);
  expect(await shown()).toEqual(["任务提醒 交周报"]);
  await cards(page).getByRole("button", { name: "稍后10分钟" }).click();
  await expect(cards(page)).toHaveCount(0);
  await pass(8);
  await expect(cards(page)).toHaveCount(0);
  await pass(2);
  await expect(cards(page)).toHaveCount(1);
  await pass(5);
  expect(await shown()).toHaveLength(3);
  await cards(page).getByRole("button", { name: "关闭提醒" }).click();

  await backend.call(account, `/todos/${todo.id}`, { due_time: "11:00" }, "PUT");
  // As after a night with the lid closed: no timer ran, and the page is looked at again.
  await page.clock.setSystemTime(new Date("2027-03-05T10:40:00+08:00"));
  await page.evaluate(() => window.dispatchEvent(new Event("online")));
  await expect(page.locator("[data-task-id]")).toHaveText(/11:00/);
  await pass(1);
  await page.clock.setSystemTime(new Date("2027-03-05T12:00:00+08:00"));
  await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
  await expect(cards(page)).toHaveCount(1);
  expect(await shown()).toHaveLength(4);
});

test("finishing a task from its card does not open a finished one again", async ({
  page,
  backend,
  account,
}) => {
  for (const title of ["交周报", "回电话"])
    await backend.call(account, "/todos", {
      title,
      due_date: "2027-03-05",
      due_time: "09:00",
      reminder: "0",
    });
  await page.clock.install({ time: new Date("2027-03-05T09:00:30+08:00") });
  await page.goto("/#/todos");
  await expect(cards(page)).toHaveCount(2);

  await page.locator("[data-task-id]", { hasText: "交周报" }).getByRole("button", { name: /^完成/ }).click();
  await expect(toast(page, "任务已完成")).toBeVisible();
  for (const title of ["交周报", "回电话"])
    await cards(page).filter({ hasText: title }).getByRole("button", { name: "完成" }).click();
  await expect(cards(page)).toHaveCount(0);
  const todos = await backend.call<Todo[]>(account, "/todos");
  expect(todos.map(({ completed }) => completed)).toEqual([true, true]);
});

test("a task reminds where one arrives", async ({ page, context, backend, account }) => {
  const shown = await noteNotifications(page);
  await context.grantPermissions(["geolocation"]);
  await context.setGeolocation({ latitude: 31.24, longitude: 121.47 });
  await backend.call(account, "/todos", {
    title: "取快递",
    location_name: "公司",
    location_lat: 31.23,
    location_lng: 121.47,
    location_radius: 200,
    location_trigger: "enter",
  });
  await page.goto("/#/todos?view=all");
  const seen = () =>
    page.evaluate((id) => localStorage.getItem(`kelvadore:todo-location-state:${id}`), account.user.id);
  await expect.poll(seen).toContain('"inside":false');
  await expect(cards(page)).toHaveCount(0);

  await context.setGeolocation({ latitude: 31.2301, longitude: 121.47 });
  await expect(cards(page)).toHaveText(/已到达「公司」：取快递/);
  expect(await shown()).toEqual(["任务提醒 已到达「公司」：取快递"]);
});
