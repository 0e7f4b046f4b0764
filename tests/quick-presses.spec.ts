/*
 * Each test presses one fixed place several times in quick succession and checks after every press
 * whether it counted. A case in CASES says how to reach the situation, what to press and what must
 * hold after each press, so the length of its after list is the number of presses. The loop at the
 * end measures the target once and sends raw mouse events to that spot, whatever has moved there
 * since. The cases are grouped by what a repeated press should mean.
 */
import type { Locator, Page } from "@playwright/test";
import type { Account, Backend } from "./support/backend";
import { expect, test } from "./support/test";
import { connectMailbox, openMailClient, threadRows } from "./support/webmail";

/**
 * Takes the first match, so a pattern such as /^完成任务/ may fit several buttons. A string matches as
 * part of a name unless exact is set, which is why "回复" and "添加" ask for it.
 */
const button = (page: Page, name: string | RegExp, exact = false) =>
  page.getByRole("button", { name, exact }).first();
const mail = (page: Page, subject: string) => threadRows(page).filter({ hasText: subject });
const isOpen = (page: Page, subject: string) =>
  expect(mail(page, subject)).toHaveAttribute("aria-current", "true");

async function openMails(page: Page, backend: Backend, account: Account) {
  await connectMailbox(backend, account, "one");
  // Delivered one by one, so 周报 is the newest. The reader case below relies on the order 周报, 合同,
  // 发票.
  for (const subject of ["发票", "合同", "周报"])
    await backend.lever("mail/deliver", { user: account.user.id, subject, text: `${subject}的正文` });
  await openMailClient(page, backend, account, "/mail/inbox");
}

/**
 * Leaves a filled reply open. The sending case takes the disappearance of its 正文 field as the sign
 * that the press counted.
 */
async function openReply(page: Page, backend: Backend, account: Account) {
  await openMails(page, backend, account);
  await mail(page, "周报").click();
  await button(page, "回复", true).click();
  await page.getByRole("textbox", { name: "正文" }).fill("收到");
}

/**
 * The target is looked up after open has finished, and only to hover and measure it. It may
 * therefore vanish or change its name after the first press without disturbing the later ones.
 */
interface Case {
  what: string;
  open(page: Page, backend: Backend, account: Account): Promise<unknown>;
  target(page: Page): Locator;
  /** What comes between the press and its release. */
  meanwhile?(page: Page): Promise<unknown>;
  /** What holds after each press. */
  after: ((page: Page) => Promise<unknown>)[];
}

const CASES: Case[] = [
  // Something else has come under the pointer: the second press is none.
  {
    what: "a mail of the list is archived",
    async open(page, backend, account) {
      await openMails(page, backend, account);
      await mail(page, "周报").hover();
    },
    target: (page) => mail(page, "周报").getByRole("button", { name: "归档" }),
    after: [
      (page) => expect(mail(page, "周报")).toHaveCount(0),
      async (page) => {
        // The mail that is left must be neither archived nor opened by the second press, and the
        // empty reader shows the latter.
        await expect(mail(page, "合同")).toBeVisible();
        await expect(page.getByText("选择一封邮件开始阅读")).toBeVisible();
      },
    ],
  },
  {
    what: "a task of the matrix is done",
    async open(page, backend, account) {
      for (const title of ["甲", "乙", "丙"]) await backend.call(account, "/todos", { title });
      await page.goto("/#/matrix");
    },
    // Of three tasks two remain after the first press. The button of the next task also fits this
    // pattern, and a second press that counted would leave one.
    target: (page) => button(page, /^完成任务/),
    after: [
      (page) => expect(page.getByText("共 2 个未完成任务")).toBeVisible(),
      (page) => expect(page.getByText("共 2 个未完成任务")).toBeVisible(),
    ],
  },
  {
    what: "an event is saved",
    async open(page) {
      await page.goto("/#/calendar?compose=event");
      await page.getByLabel("日程标题").fill("体检");
    },
    target: (page) => button(page, "保存"),
    after: [
      (page) => expect(page.getByLabel("日程标题")).toHaveCount(0),
      (page) => expect(page.getByLabel("日程标题")).toHaveCount(0),
    ],
  },
  {
    what: "a task is added",
    async open(page) {
      await page.goto("/#/todos");
      await page.getByLabel("任务名称").fill("取快递");
    },
    // The second check reads the label of the switch for importance and urgency, which would name
    // another state if the press had reached it.
    target: (page) => button(page, "添加", true),
    after: [
      (page) => expect(button(page, /^完成任务：取快递/)).toBeVisible(),
      (page) => expect(button(page, "切换重要和紧急（当前：不紧急不重要）")).toBeVisible(),
    ],
  },
  {
    what: "the sidebar is unfolded",
    async open(page) {
      await page.goto("/#/habits");
      await button(page, "收起侧边栏").click();
    },
    // The address must stay at habits, so the second press follows no entry of the unfolded
    // sidebar.
    target: (page) => button(page, "展开侧边栏"),
    after: [
      (page) => expect(button(page, "收起侧边栏")).toBeVisible(),
      (page) => expect(page).toHaveURL(/#\/habits$/),
    ],
  },
  {
    what: "a quick note is written on a phone",
    async open(page) {
      await page.setViewportSize({ width: 390, height: 844 });
      await page.goto("/#/notes?compose=note");
      await page.getByRole("textbox").first().click();
      await page.keyboard.type("想法");
    },
    target: (page) => button(page, "记录", true),
    after: [
      (page) => expect(button(page, "记录", true)).toHaveCount(0),
      (page) => expect(page.getByRole("dialog")).toHaveCount(0),
    ],
  },

  // The button stays and now does something else, which the second press does not mean, and the third one does.
  {
    what: "a mail is archived in the reader",
    async open(page, backend, account) {
      await openMails(page, backend, account);
      await mail(page, "周报").click();
    },
    // The first press archives 周报 and opens 合同, the second changes nothing, and the third archives
    // 合同 and opens 发票.
    target: (page) => page.locator("#mail-reader").getByRole("button", { name: "归档" }),
    after: [(page) => isOpen(page, "合同"), (page) => isOpen(page, "合同"), (page) => isOpen(page, "发票")],
  },
  {
    what: "the agent is asked",
    async open(page) {
      const question = page.getByRole("textbox", { name: /发送消息|继续对话/ });
      await page.goto("/#/agent");
      await question.fill("你好");
      await question.press("Enter");
      // The first round has to be over before the next question is written, so that the button
      // sends again. The slow answer then keeps the second round running until the third press can
      // cancel it.
      await expect(page.getByLabel("第 1 轮对话")).toHaveAttribute("data-status", "completed");
      await question.fill("演示慢速回答");
    },
    target: (page) => page.locator("main").getByRole("button", { name: "发送消息" }),
    after: [
      (page) => expect(button(page, "停止生成")).toBeEnabled(),
      (page) => expect(button(page, "停止生成")).toBeEnabled(),
      (page) => expect(page.getByLabel("第 2 轮对话")).toHaveAttribute("data-status", "cancelled"),
    ],
  },
  {
    what: "a cloud note is made",
    open: (page) => page.goto("/#/cloud-notes"),
    target: (page) => button(page, "新建云笔记"),
    after: [
      (page) => expect(button(page, "新建云笔记")).toBeEnabled(),
      async (page) => {
        // The keys go to whatever has the focus, so the new note must have it. A list with one
        // pattern demands exactly one note, so the second press made no other.
        await page.keyboard.type("river");
        await expect(page.locator("li[data-note-id]")).toHaveText([/^river/]);
      },
    ],
  },

  // The first press turns the page to a month of more weeks, and the second one still means the same day.
  {
    what: "an event is made on a day of the next month",
    async open(page) {
      // In weeks from Monday, April 2027 takes five rows, from 29 March to 2 May, and May takes
      // six, from 26 April to 6 June. So 2 May moves from the last row to the first, and the old
      // spot lies over another day when the second press comes.
      await page.clock.setFixedTime("2027-04-10T10:00:00+08:00");
      await page.goto("/#/calendar");
    },
    target: (page) => button(page, "选择2027年5月2日"),
    after: [
      (page) => expect(button(page, "选择2027年6月6日")).toBeVisible(),
      (page) => expect(page.getByRole("dialog", { name: "新建日程" })).toContainText("5月2日"),
    ],
  },

  // What passes over the button, or changes in it, takes no press.
  {
    what: "a message comes over the button that sends",
    async open(page, backend, account) {
      await openReply(page, backend, account);
      // So the message stays, and just where it appears.
      await page.evaluate(() => Object.defineProperty(document, "hidden", { value: true }));
      const browser = await page.context().newCDPSession(page);
      await browser.send("Animation.enable");
      // At rate 0 animations stand still, so the message neither slides on nor fades away.
      await browser.send("Animation.setPlaybackRate", { playbackRate: 0 });
      await page.getByLabel("To:", { exact: true }).focus();
      // The space ends each entry, and the second, being the same, brings up the message.
      for (const _ of [1, 2]) await page.keyboard.type("li@demo.quorvane.test ");
      await expect(page.getByText("This email is already in the list")).toBeAttached();
    },
    target: (page) => button(page, "Send", true),
    after: [(page) => expect(page.getByRole("textbox", { name: "正文" })).toHaveCount(0)],
  },
  {
    what: "a file arrives",
    async open(page, backend, account) {
      await openReply(page, backend, account);
      // Holds the upload until the pointer goes down in the page, so the file can arrive only
      // between press and release. The route must exist before the file is chosen.
      await page.route("**/uploads/*", async (route) => {
        await page.evaluate(
          () => new Promise((resolve) => addEventListener("pointerdown", resolve, { once: true })),
        );
        await route.continue();
      });
      const buffer = Buffer.alloc(200_000, "预算");
      await page
        .locator("[data-composer] [type=file]")
        .setInputFiles({ name: "预算.pdf", mimeType: "application/pdf", buffer });
      await expect(button(page, "View 1 attached file").locator(".animate-spin")).toBeVisible();
    },
    target: (page) => button(page, "View 1 attached file"),
    // The release waits until the spinner is gone. The button has then changed under a held
    // pointer, and the press must still open the attachments.
    meanwhile: (page) => expect(button(page, "View 1 attached file").locator(".animate-spin")).toHaveCount(0),
    after: [(page) => expect(page.getByRole("dialog", { name: "Attachments" })).toBeVisible()],
  },

  // Quick presses on what stays the same all count.
  {
    what: "a habit is done twice",
    async open(page, backend, account) {
      // With a target of two, the first two presses fill the count and the third finds it full.
      await backend.call(account, "/habits", { name: "喝水", target_count: 2 });
      await page.goto("/#/habits");
    },
    target: (page) => button(page, /^喝水：/),
    after: [
      (page) => expect(page.getByText("今日 1/2")).toBeVisible(),
      (page) => expect(page.getByText("今日 2/2")).toBeVisible(),
      // But none takes back what the one before has completed.
      async (page) => {
        await expect(button(page, /^喝水：/)).toHaveAttribute("aria-disabled", "false");
        await expect(page.getByText("今日 2/2")).toBeVisible();
      },
    ],
  },
  {
    what: "notes are turned over",
    async open(page, backend, account) {
      // Four notes leave room for two steps forward, to the second and the third.
      for (const content of ["甲", "乙", "丙", "丁"]) await backend.call(account, "/notes", { content });
      await page.goto("/#/notes");
      await button(page, "每日回顾").click();
    },
    target: (page) => button(page, "下一条"),
    after: [
      (page) => expect(page.getByText(/2\/\d$/)).toBeVisible(),
      (page) => expect(page.getByText(/3\/\d$/)).toBeVisible(),
    ],
  },
  {
    what: "the words beside a checkbox are pressed",
    async open(page) {
      await page.goto("/#/todos");
      await button(page, "分组与排序").click();
    },
    // A press on the words acts on their checkbox. It starts out checked, so three presses that
    // all count turn it off, on and off.
    target: (page) => page.getByText("负责人", { exact: true }),
    after: [
      (page) => expect(page.getByLabel("负责人")).not.toBeChecked(),
      (page) => expect(page.getByLabel("负责人")).toBeChecked(),
      (page) => expect(page.getByLabel("负责人")).not.toBeChecked(),
    ],
  },
];

for (const { what, open, target, meanwhile, after } of CASES)
  test(`quick presses at one place, when ${what}`, async ({ page, backend, account }) => {
    await open(page, backend, account);
    // Hovering scrolls the target into view and waits until it stands still, so the box measured
    // next is where the presses will land.
    await target(page).hover();
    const box = await target(page).boundingBox();
    if (!box) throw new Error("Nothing is there to press");
    // They carry one time, since a busy machine brings the later ones late.
    const place = { x: box.x + box.width / 2, y: box.y + box.height / 2, timestamp: Date.now() / 1000 };
    const browser = await page.context().newCDPSession(page);
    for (const [earlier, holds] of after.entries()) {
      // The count runs 1, 2, 3, as a browser reports real presses in quick succession at one
      // place.
      const press = { ...place, button: "left", clickCount: earlier + 1 } as const;
      await browser.send("Input.dispatchMouseEvent", { type: "mousePressed", ...press });
      await meanwhile?.(page);
      await browser.send("Input.dispatchMouseEvent", { type: "mouseReleased", ...press });
      // What it does at once is drawn by then.
      await page.evaluate(() => new Promise(requestAnimationFrame));
      await holds(page);
    }
  });
