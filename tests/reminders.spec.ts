/*
 * Checks the reminder cards that lie over the app: what they show, what their buttons do, and
 * where they make room. The data is put in through the API or a lever, then the page is opened and
 * `comeBack` makes it ask the server without waiting for its next poll. System notifications are
 * replaced by a class that writes them down. Where the cards lie is judged by the top edge of one
 * of them: more than 400 pixels down means the corner, less means that they have moved up.
 */
import type { Page } from "@playwright/test";
import type { Anniversary } from "common/anniversaries";
import { plusDays } from "common/days";
import { lunarLabelOfDate, solarToLunar } from "common/lunar";
import { expect, test } from "./support/test";
import { connectMailbox, openMailFrame, threadRows } from "./support/webmail";

const followups = (page: Page) => page.getByRole("complementary", { name: "到期的 AI 跟进" });
const card = (page: Page, title: string) => page.getByRole("article").filter({ hasText: title });

/** Coming back to the window asks the server at once. */
async function comeBack(page: Page) {
  // The sidebar shows that the app is running. A focus event sent before that would find no
  // listener and be lost.
  await expect(page.getByRole("complementary", { name: "侧边栏" })).toBeVisible();
  await page.evaluate(() => window.dispatchEvent(new Event("focus")));
}

/** Notifications as a user sees them who has allowed them. */
async function recordNotifications(page: Page) {
  // Runs at the start of each document, so it has to be set up before the page is opened, and a
  // reload begins with an empty list.
  await page.addInitScript(() => {
    const shown: string[] = [];
    class Recorded {
      static permission = "granted";
      onclick = () => {};
      constructor(title: string, { body, tag }: { body: string; tag: string }) {
        // Only the part of the tag before the first hyphen is kept, as the rest is not the same
        // for each reminder: a tag such as "anniversary-12" becomes "anniversary".
        shown.push(`${title}｜${body}｜${tag.split("-")[0]}`);
      }
      close() {}
    }
    Object.assign(window, { Notification: Recorded, shown });
  });
  return () => page.evaluate(() => (window as unknown as { shown: string[] }).shown);
}

test("near anniversaries show as cards until the user has noted them", async ({ page, backend, account }) => {
  // The browser's time zone, in a locale that writes dates as we do.
  const today = new Intl.DateTimeFormat("sv-SE", { timeZone: "Asia/Shanghai" }).format();
  // With 7 days' notice the anniversaries 0, 2 and 5 days ahead are all due. `fields` comes last
  // and can replace any of the defaults.
  const add = (title: string, daysAhead: number, fields: Partial<Anniversary> = {}) => {
    const date = plusDays(today, daysAhead);
    return backend.call(account, "/anniversaries", { title, date, reminder_days: 7, ...fields });
  };
  const soon = plusDays(today, 2);
  // The lunar birthday is worked out from the solar day, so that it falls two days from now
  // whenever the test runs.
  const { year, month, day, is_leap } = solarToLunar(soon);
  await add("领证纪念日", 0);
  await add("妈妈的生日", 2, {
    calendar_type: "lunar",
    lunar_year: year,
    lunar_month: month,
    lunar_day: day,
    lunar_is_leap: is_leap,
  });
  await add("搬进新家", 5);

  const notifications = await recordNotifications(page);
  await page.goto("/#/notes");
  await comeBack(page);
  await expect(card(page, "领证纪念日")).toContainText("就是今天，记得好好庆祝");
  await expect(card(page, "妈妈的生日")).toContainText("还有 2 天，提前准备一份心意");
  await expect(card(page, "妈妈的生日")).toContainText(
    `${lunarLabelOfDate({ calendar_type: "lunar" }, soon)} · 公历 ${soon}`,
  );
  // There is room for two cards, nearest first, and the third is only counted in the button. The
  // system notifications know no such limit and name all three.
  await expect(card(page, "搬进新家")).toHaveCount(0);
  const more = page.getByRole("button", { name: "另有 1 个纪念日即将到来" });
  expect(await notifications()).toEqual([
    "纪念日提醒｜领证纪念日 · 就是今天｜anniversary",
    "纪念日提醒｜妈妈的生日 · 还有 2 天｜anniversary",
    "纪念日提醒｜搬进新家 · 还有 5 天｜anniversary",
  ]);

  // A refused dismissal must show the server's message and leave the card where it is, since the
  // same button is pressed again once the route is gone.
  await page.route("**/dismiss", (route) =>
    route.fulfill({ status: 503, json: { error: "服务器正在维护" } }),
  );
  await card(page, "领证纪念日").getByRole("button", { name: "知道了" }).click();
  await expect(page.getByText("服务器正在维护")).toBeVisible();
  await page.unroute("**/dismiss");
  await card(page, "领证纪念日").getByRole("button", { name: "知道了" }).click();
  await expect(card(page, "搬进新家")).toBeVisible();
  await expect(more).toHaveCount(0);

  // A second check brings the two remaining anniversaries again. They stay as cards but are not
  // announced anew, so there are still three notifications.
  const checked = page.waitForResponse("**/reminders/check");
  await comeBack(page);
  await checked;
  await expect(page.getByRole("article")).toHaveCount(2);
  expect(await notifications()).toHaveLength(3);
  await card(page, "搬进新家").getByRole("button", { name: "查看纪念日" }).click();
  await expect(page).toHaveURL(/#\/anniversaries$/);
});

test("due follow-ups are completed, or handed back to the assistant", async ({ page, backend, account }) => {
  const add = (title: string, note?: string) =>
    backend.lever<{ id: number }>("followups", { user: account.user.id, title, note });
  const { id } = await add("确认供应商报价", "周五前要定下来");
  for (const title of ["整理会议纪要", "续订域名", "核对发票"]) await add(title);
  await page.goto("/#/notes");
  await comeBack(page);
  // Of the four follow-ups three are shown as cards and one is counted here.
  await expect(page.getByText("另有 1 项，可在 AI 助手中查看")).toBeVisible();
  await expect(card(page, "确认供应商报价")).toContainText("周五前要定下来");

  await page.getByRole("button", { name: "关闭提醒：整理会议纪要" }).click();
  await card(page, "续订域名").getByRole("button", { name: "标记完成" }).click();
  await expect(page.getByText("跟进事项已完成")).toBeVisible();
  // One was closed and one completed. The fourth, which had only been counted, has moved up beside
  // the first.
  await expect(page.getByRole("article")).toHaveCount(2);

  // Not awaited yet: the listener must be waiting in the page before the button is pressed, and
  // the promise is settled by the event that the press sends.
  const asked = page.evaluate(
    () =>
      new Promise((resolve) =>
        window.addEventListener("open-ai-assistant", (event) => resolve((event as CustomEvent).detail)),
      ),
  );
  await card(page, "确认供应商报价").getByRole("button", { name: "继续处理" }).click();
  expect(await asked).toEqual({
    prompt: `请继续处理跟进事项 #${id}「确认供应商报价」。先检查当前状态，再告诉我下一步。`,
  });
  await expect(page).toHaveURL(/#\/agent$/);
  // The follow-up that was handed over has left the cards, so only "核对发票" remains.
  await expect(page.getByRole("article")).toHaveCount(1);

  // The cards belong to the user who signs out.
  await page.evaluate(() => {
    localStorage.clear();
    // The browser tells only other tabs of a change to the storage. The event is therefore sent by
    // hand, with the null key that stands for a cleared storage.
    window.dispatchEvent(new StorageEvent("storage", { key: null }));
  });
  await expect(followups(page)).toHaveCount(0);
});

test("the cards make way for a reply, also for one in the mail client's frame", async ({
  page,
  backend,
  account,
}) => {
  await connectMailbox(backend, account, "own");
  for (const title of ["确认供应商报价", "续订域名"])
    await backend.lever("followups", { user: account.user.id, title });
  const frame = await openMailFrame(page);
  await threadRows(frame).first().click();
  await comeBack(page);
  await expect(card(page, "续订域名")).toBeVisible();
  await frame.getByRole("button", { name: "回复", exact: true }).first().click();
  // Whatever lay over it would take the click.
  const text = frame.getByRole("textbox", { name: "正文" });
  const { width, height } = (await text.boundingBox()) ?? { width: 0, height: 0 };
  // The click goes 5 pixels inside the lower right corner of the text, the end nearest to where
  // the cards usually lie.
  await text.click({ position: { x: width - 5, y: height - 5 } });
  await page.keyboard.insertText("已收到");
  await expect(text).toHaveText("已收到");
  // The cards must have moved and not vanished: the whole of this one is still in view.
  await expect(card(page, "续订域名")).toBeInViewport({ ratio: 1 });

  // On the next page they are in their corner again.
  await page.evaluate("location.hash = '/habits'");
  // Without a card the result is undefined, which fails the comparison, so the poll goes on until
  // the card is there.
  const top = async () => (await card(page, "续订域名").boundingBox())?.y;
  await expect.poll(top).toBeGreaterThan(400);
});

test("the cards are back in their corner once the form that they made way for has closed", async ({
  page,
  backend,
  account,
}) => {
  await page.setViewportSize({ width: 1200, height: 800 });
  for (const title of ["确认供应商报价", "续订域名"])
    await backend.lever("followups", { user: account.user.id, title });
  await page.goto("/#/calendar");
  await comeBack(page);
  const top = async () => (await card(page, "续订域名").boundingBox())?.y ?? 0;
  // Confirms the corner as the starting point. Only then does the smaller value below mean that
  // the cards have moved up for the form.
  await expect.poll(top).toBeGreaterThan(400);
  await page.getByRole("button", { name: "添加日程" }).first().click();
  const note = page.getByRole("textbox", { name: "描述" });
  await note.click();
  await expect.poll(top).toBeLessThan(400);
  await page.keyboard.press("Escape");
  // The position is looked at only after the form has gone, as the cards may return no sooner.
  await expect(note).toHaveCount(0);
  await expect.poll(top).toBeGreaterThan(400);
});

test("on a phone the cards leave the round button free", async ({ page, backend, account }) => {
  await backend.lever("followups", { user: account.user.id, title: "确认供应商报价" });
  await page.goto("/#/notes");
  await comeBack(page);
  await page.setViewportSize({ width: 390, height: 844 });
  await expect(card(page, "确认供应商报价")).toBeVisible();
  // Presses close to the button's upper edge, where a card lying above it would overlap first.
  // Playwright refuses a click that another element would receive.
  await page.getByRole("button", { name: "快速新建" }).click({ position: { x: 28, y: 2 } });
  await expect(page.getByRole("dialog", { name: "快速新建" })).toBeVisible();
});

test("the administration console reminds of nothing", async ({ page, backend }) => {
  const asked: string[] = [];
  page.on("request", (request) => asked.push(new URL(request.url()).pathname));
  const { token, user } = backend.administrator;
  // Token and user are in the storage before the page's own code runs, so it starts signed in as
  // the administrator.
  await page.addInitScript(
    (entries) => {
      for (const [key, value] of entries) localStorage.setItem(key, value);
    },
    [
      ["token", token],
      ["auth_user_cache", JSON.stringify(user)],
    ] as const,
  );
  await page.clock.install();
  // The ordinary page serves as the counter-check: it must poll within the same ten seconds, or
  // the silence of the console would prove nothing.
  for (const address of ["/#/notes", "/?admin-preview#/admin/dashboard"]) {
    // Emptied in place, because the request listener goes on writing to this same array.
    asked.length = 0;
    await page.goto(address);
    await page.reload();
    await expect(page.getByRole("heading").first()).toBeVisible();
    for (let second = 0; second < 10; second++) {
      await page.clock.runFor(1000);
      // The page's timers run on the replaced clock but its requests on real time, so each second
      // is followed by a short pause for them.
      await page.waitForTimeout(50);
    }
    const polls = asked.filter((path) => /reminders\/check|followups\/due/.test(path));
    expect(polls.length > 0, address).toBe(address === "/#/notes");
  }
});
