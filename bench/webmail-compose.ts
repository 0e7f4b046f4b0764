/*
 * Times two things in the mail client: opening the composer, against opening a thread, and typing
 * into a heavy reply, against typing into an empty new mail. One account with a filled mailbox and
 * a thread of 50 messages serves all pages. The openings come first and leave their composer
 * closed, so that the same page can then hold the new mail for the typing.
 */
import type { Page } from "@playwright/test";
import type { Account } from "../tests/support/backend";
import { register } from "../tests/support/test";
import { connectMailbox, openMailClient, threadRows } from "../tests/support/webmail";
import {
  aimAt,
  inputToPaint,
  interleaved,
  openPage,
  type Pair,
  type Row,
  ratioRow,
  showing,
  type Tools,
} from "./tools";
import { openThread } from "./webmail-list";

const TEXT = "[data-composer] .composer-text";
const INBOX = "/mail/inbox";
/** Enough for several autosaves to fall among them. */
const KEYS = 200;

async function deliverLongThread({ backend }: Tools, account: Account) {
  for (let number = 1; number <= 50; number++) {
    // Chains the mails into one thread: the third answers the second and refers to the first,
    // while the first has neither header.
    const answers =
      number > 1 ? [`In-Reply-To: <${number - 1}@example.com>`, "References: <1@example.com>"] : [];
    const head = [
      "From: zhang@example.com",
      "Subject: Re: Long thread",
      `Message-ID: <${number}@example.com>`,
      ...answers,
    ];
    // The empty text gives the blank line that ends the headers. The body has 8 × 200 = 1,600
    // characters.
    const raw = [...head, "Content-Type: text/plain; charset=utf-8", "", "关于方案的意见。".repeat(200)].join(
      "\r\n",
    );
    await backend.lever("mail/deliver", { user: account.user.id, raw });
  }
}

async function inbox(tools: Tools, account: Account) {
  const page = await openPage(tools, account);
  await openMailClient(page, tools.backend, account, INBOX);
  await threadRows(page).first().waitFor();
  return page;
}

const writeButton = (page: Page) => page.getByRole("button", { name: "写邮件" });

async function newMail(page: Page) {
  await writeButton(page).click();
  await page.locator(TEXT).click();
  return page;
}

async function heavyReply(page: Page) {
  await threadRows(page).filter({ hasText: "Long thread" }).click();
  // `nth` counts from 0, so this waits for the last of the 50 messages.
  await page.locator("[id^=thread-message-]").nth(49).waitFor();
  await page.locator("#mail-reader").getByRole("button", { name: "回复", exact: true }).first().click();
  const file = { name: "方案.pdf", mimeType: "application/pdf", buffer: Buffer.alloc(10 * 2 ** 20, "方案") };
  await page.locator("[data-composer] [type=file]").setInputFiles(file);
  await page.locator(TEXT).click();
  return page;
}

function typeKey(page: Page, run: number) {
  const shown = showing(({ text, length }) => document.querySelector(text)?.textContent?.length === length, {
    text: TEXT,
    length: run + 1,
  });
  return inputToPaint(page, () => page.keyboard.press("k"), shown);
}

async function openComposer(page: Page) {
  const time = await inputToPaint(page, await aimAt(writeButton(page)), TEXT);
  await page.keyboard.press("Escape");
  // A composer still on the page would satisfy the next run's wait for `TEXT` before its click did
  // anything.
  await page.locator(TEXT).waitFor({ state: "detached" });
  return time;
}

export async function webmailCompose(tools: Tools): Promise<Row[]> {
  const account = await register(tools.backend);
  await connectMailbox(tools.backend, account, "bench");
  await tools.backend.lever("mail/fill", { user: account.user.id, count: 100 });
  await deliverLongThread(tools, account);

  const [reading, writing] = [await inbox(tools, account), await inbox(tools, account)];
  // The first opening of each fetches its code.
  await openThread(reading, 0);
  await openComposer(writing);
  // The thread comes first because the row compares the second of a pair with the first. `run + 1`
  // passes over the thread position that the unmeasured opening used.
  const openings: Pair<(run: number) => Promise<number>> = [
    (run) => openThread(reading, run + 1),
    () => openComposer(writing),
  ];
  const opening = await interleaved(9, openings, (open, run) => open(run));

  const composers: Pair<Page> = [await newMail(writing), await heavyReply(await inbox(tools, account))];
  const typing = await interleaved(KEYS, composers, typeKey);
  for (const page of [reading, ...composers]) await page.context().close();

  return [
    ratioRow(
      "Mail client: typing in a reply to 50 messages with 10 MB attached, against an empty new mail",
      typing,
      1.3,
    ),
    ratioRow("Mail client: opening the composer, fetched ahead, against opening a thread", opening, 2),
  ];
}
