import type { Page } from "@playwright/test";
import { sampleEvent } from "@/tasks/testing";
import { expect, test } from "./support/test";

const event = (id: number, title: string, start: string, more = {}) =>
  sampleEvent({ id, title, start_time: `${start}:00+08:00`, external_source: "feishu", ...more });

const EVENTS = [
  event(1, "季度复盘", "2026-03-02T10:00"),
  event(2, "发布演练", "2026-03-05T22:00", {
    end_time: "2026-03-06T02:00:00+08:00",
    description: "带上\n门禁卡",
  }),
  event(3, "团队建设", "2026-03-05T00:00", { all_day: true }),
  event(4, "我自己的事", "2026-03-05T09:00", { external_source: null }),
  event(5, "排球", "2026-03-06T19:00", { external_source: "俱乐部" }),
];

/** Serves the events; the returned list holds a line for each request. */
async function open(page: Page, answer: { status: number } = { status: 200 }) {
  const requests: string[] = [];
  await page.clock.setFixedTime("2026-03-05T08:00:00+08:00");
  await page.route(/\/api\/(calendar-events|feishu\/automation\/calendar)$/, async (route) => {
    const path = new URL(route.request().url()).pathname;
    requests.push(path);
    await new Promise((resolve) => setTimeout(resolve, 50));
    if (path.endsWith("calendar")) return route.fulfill({ json: { enabled: true } });
    return route.fulfill({ status: answer.status, json: EVENTS });
  });
  await page.goto("/#/todos?calendar=feishu");
  await expect(page.getByRole("heading", { name: "飞书" })).toBeVisible();
  return requests;
}

test("a subscribed calendar lists its events by day, finds and shows them", async ({ page }) => {
  await open(page);
  await expect(page.getByRole("button", { name: /个日程$/ })).toHaveText(["飞书3", "俱乐部1"]);
  const today = page.getByRole("region", { name: "今天，3月5日，星期四" });
  await expect(today.getByRole("button")).toHaveText([/星期四2$/, "团队建设全天", "发布演练22:00"]);
  await expect(page.getByText("我自己的事")).toHaveCount(0);
  await expect(page.getByRole("region", { name: "3月6日" })).toHaveCount(0);

  await today.getByRole("button", { name: "发布演练" }).click();
  const detail = page.getByRole("complementary", { name: "订阅日程详情" });
  await expect(detail).toContainText("2026年3月5日 22:00 – 3月6日 02:00");
  await expect(detail.getByText("带上 门禁卡")).toHaveCSS("white-space", /pre-wrap/);
  await page.keyboard.press("Escape");
  await expect(detail).toHaveCount(0);

  const search = page.getByRole("searchbox", { name: "搜索订阅日程" });
  await search.fill(" 门禁 ");
  await expect(today.getByRole("button")).toHaveCount(2);
  await search.fill("没有的");
  await expect(page.getByText("没有匹配的日程")).toBeVisible();

  await page.getByRole("button", { name: "俱乐部，1 个日程" }).click();
  await expect(search).toHaveValue("");
  await expect(page.getByRole("button", { name: "排球" })).toBeVisible();
  await page.getByRole("button", { name: "收集箱" }).click();
  await expect(page.getByRole("heading", { name: "收集箱" })).toBeVisible();
  await expect(page).toHaveURL(/#\/todos$/);
});

test("a failed refresh keeps what was there and can be repeated", async ({ page }) => {
  const answer = { status: 200 };
  const requests = await open(page, answer);
  answer.status = 503;
  requests.length = 0;
  // The answers of the first load are cached for a while.
  await page.clock.setFixedTime("2026-03-05T08:10:00+08:00");
  const refresh = page.getByRole("button", { name: "刷新日历订阅" });
  await refresh.evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  const failure = page.getByRole("button", { name: "日历订阅加载失败，请重试" });
  await expect(failure).toHaveCount(2);
  expect(requests).toHaveLength(2);
  await expect(page.getByText("团队建设")).toBeVisible();

  answer.status = 200;
  await failure.first().click();
  await expect(failure).toHaveCount(0);
});

test("adding a task leads from a subscribed calendar back to the tasks", async ({ page }) => {
  await open(page);
  await page.keyboard.press("n");
  await expect(page.getByRole("textbox", { name: "任务名称" })).toBeFocused();
  await expect(page.getByRole("heading", { name: "今天", level: 1 })).toBeVisible();
  await expect(page).toHaveURL(/todos$/);
});
