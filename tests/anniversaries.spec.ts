import { expect, test } from "./support/test";

// West of UTC, where a date read as UTC is a day early.
test.use({ timezoneId: "America/Sao_Paulo" });

test("lunar birthdays in a leap month and on the 30th count down, remind, and follow midnight", async ({
  page,
  backend,
  account,
}) => {
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const card = (title: string) => page.locator("main article", { hasText: title });
  const featured = page.getByRole("region", { name: "最近的纪念日" });
  const { id } = await backend.call<{ id: number }>(account, "/anniversaries", {
    title: "外婆",
    date: "2024-02-09",
    calendar_type: "lunar",
    lunar_year: 2023,
    lunar_month: 12,
    lunar_day: 30,
    reminder_days: 0,
  });
  await page.clock.setFixedTime(new Date("2025-01-27T23:59:00-03:00"));
  await page.goto(`/#/anniversaries?anniversary=${id}`);
  await expect(page.getByLabel("纪念日名称")).toHaveValue("外婆");
  await expect(page.getByLabel("纪念日名称")).toBeFocused();
  await page.keyboard.press("Escape");
  await expect(card("外婆")).toContainText("下次公历 2025.01.28还有1天");

  await button("新建纪念日").click();
  await page.keyboard.insertText("妈妈");
  await button("农历").click();
  await page.getByLabel("农历年份").selectOption("2023");
  await page.getByLabel("农历月份").selectOption("闰二月");
  await page.getByLabel("农历日期").selectOption("初一");
  await expect(page.getByText("对应公历：2023.03.22")).toBeVisible();
  await page.route(
    "**/api/anniversaries",
    (route) => route.fulfill({ status: 400, json: { error: "没有存上" } }),
    { times: 1 },
  );
  await button("保存纪念日").click();
  await expect(page.getByText("没有存上")).toBeVisible();
  await button("保存纪念日").click();
  await expect(card("妈妈")).toContainText("下次公历 2025.02.28还有32天");

  await page.clock.setFixedTime(new Date("2025-01-28T00:01:00-03:00"));
  await page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await expect(featured).toContainText("今天，值得好好纪念");
  await button("置顶：妈妈").click();
  await expect(page.locator("main article h3")).toHaveText(["妈妈", "外婆"]);
  await expect(page.getByText("就是今天，记得好好庆祝")).toBeVisible();
  await button("知道了").click();

  await button("删除：外婆").click();
  await expect(button("取消")).toBeFocused();
  await button("确认删除").click();
  await expect(card("外婆")).toHaveCount(0);
  await page.clock.setFixedTime(new Date("2025-02-26T08:00:00-03:00"));
  await page.reload();
  await expect(page.getByText("引用的纪念日已不可用")).toBeVisible();
  await expect(featured).toContainText("2025.02.28 · 2 周年");
  await expect(button("知道了")).toBeVisible();
});
