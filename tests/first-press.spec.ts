import type { Page } from "@playwright/test";
import { expect, test } from "./support/test";

const button = (page: Page, name: string) =>
  page.getByRole("main").getByRole("button", { name, exact: true });

/** Presses what lies under the pointer, as if in another window until now: first the focus comes, then news, then the end. */
async function pressFromElsewhere(page: Page, news: RegExp, focusComesAt = "pointerdown") {
  await page.evaluate((type) => {
    const wake = () => window.dispatchEvent(new Event("focus"));
    window.addEventListener(type, wake, { capture: true, once: true });
  }, focusComesAt);
  const answer = page.waitForResponse(news);
  await page.mouse.down();
  await (await answer).finished();
  await page.evaluate(
    () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
  );
  const sent = page.waitForResponse((response) => response.request().method() !== "GET");
  await page.mouse.up();
  await (await sent).finished();
}

const RENT = { title: "交房租", due_date: "2027-03-10" };
for (const { what, path, record, address, name, news } of [
  {
    what: "a task in the calendar",
    path: "/todos",
    record: RENT,
    address: "/#/calendar",
    name: "标记完成",
    news: /todos\?/,
  },
  {
    what: "the open task",
    path: "/todos",
    record: RENT,
    address: "/#/todos?view=today",
    name: "完成任务",
    news: /todos$/,
  },
  {
    what: "the open event",
    path: "/calendar-events",
    record: { title: "交房租", start_time: "2027-03-10T14:00" },
    address: "/#/todos?view=today",
    name: "完成日程",
    news: /calendar-events\/\d+$/,
  },
])
  test(`${what} that was ticked elsewhere is not opened again by the press that brings its window to the front`, async ({
    page,
    backend,
    account,
  }) => {
    await page.clock.setFixedTime("2027-03-10T10:00:00+08:00");
    const { id } = await backend.call<{ id: number }>(account, path, record);
    await page.goto(address);
    if (address !== "/#/calendar") await page.getByRole("main").getByText("交房租").first().click();
    await button(page, name).hover();
    await backend.call(account, `${path}/${id}`, { title: "交房租和水费", completed: true }, "PUT");
    // What the page has asked for before is old by now.
    await page.clock.setFixedTime("2027-03-10T10:06:00+08:00");
    await pressFromElsewhere(page, news);
    expect(await backend.call(account, `${path}/${id}`)).toMatchObject({ completed: true });
    await expect(page.getByRole("main").getByText("交房租和水费").first()).toBeVisible();
  });

test("a message sent by the press that brings its window to the front does not stop an answer from elsewhere", async ({
  page,
  backend,
  account,
}) => {
  const [thread] = await Promise.all([
    page.waitForResponse(/\/threads\/\d+\/runs$/),
    (async () => {
      await page.goto("/#/agent");
      await page.getByRole("textbox", { name: /发送消息/ }).fill("你好");
      await page.keyboard.press("Enter");
    })(),
  ]);
  await expect(page.getByLabel("第 1 轮对话")).toHaveAttribute("data-status", "completed");
  const { id } = await thread.json();
  const question = page.getByRole("textbox", { name: /继续对话/ });
  await question.fill("再来");
  await button(page, "发送消息").hover();
  await backend.call(account, `/agent-workspace/threads/${id}/runs`, { input: "演示慢速回答" });
  // In Safari the press comes first.
  await pressFromElsewhere(page, /threads\/\d+$/, "mousedown");
  await expect(page.getByText("请先停止生成或处理待确认操作，再发送消息。")).toBeVisible();
  await expect(page.getByLabel("第 2 轮对话")).toHaveAttribute("data-status", "running");
  await expect(question).toHaveValue("再来");
});
