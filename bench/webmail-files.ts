/*
 * Measures what large files cost the mail client and the server. First one page opens threads with
 * a scan of 20 MB while another opens threads without, and both type a reply in the last one
 * opened. Then a mail with 30 MB is sent, while a second account keeps asking the server for
 * something unrelated. The rows compare the two pages, give the longest standstill of the sending
 * page, and set the other account's waiting times against those from before the sending.
 */
import { randomBytes } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "@playwright/test";
import type { Account } from "../tests/support/backend";
import { register } from "../tests/support/test";
import { connectMailbox, openMailClient, threadRows } from "../tests/support/webmail";
import {
  aimAt,
  inputToPaint,
  interleaved,
  longestTaskOf,
  openPage,
  type Pair,
  percentile95,
  type Row,
  ratioRow,
  showing,
  type Tools,
  timesDuring,
} from "./tools";

const MEGABYTE = 2 ** 20;
const OPENINGS = 5;
/** Enough for several autosaves to fall among them. */
const KEYS = 200;
const TEXT = "[data-composer] .composer-text";
/** Shows every row of the list, so that none has to be scrolled to. */
const WHOLE_LIST = { viewport: { width: 1440, height: 3600 } };

/**
 * A thread of one mail for each opening, with and without a scan of 20 MB. Between them stands one that nobody opens:
 * the list fetches the neighbours of an open thread ahead.
 */
async function deliver({ backend }: Tools, user: number) {
  // Random bytes leave nothing to compress. Base64 makes about 28 million characters of them,
  // broken after every 76 as mail requires.
  const scan = randomBytes(20 * MEGABYTE)
    .toString("base64")
    .replace(/.{76}/g, "$&\r\n");
  const part = `Content-Type: application/pdf\r\nContent-Disposition: attachment; filename="scan.pdf"
Content-Transfer-Encoding: base64\r\n\r\n${scan}\r\n`;
  for (let number = 0; number < OPENINGS; number++)
    for (const [name, parts] of [
      ["plain", ""],
      ["scanned", `--b\r\n${part}`],
    ]) {
      // The first part has no headers of its own, which by the MIME rules makes it plain text. For
      // a plain mail `parts` is empty and the closing boundary follows directly.
      const raw = `From: zhang@example.com\r\nSubject: ${name} ${number}
Content-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n\r\ntext of ${name} ${number}\r\n${parts}--b--\r\n`;
      await backend.lever("mail/deliver", { user, raw });
      await backend.lever("mail/deliver", { user, subject: "Another", text: "…" });
    }
}

async function inbox(tools: Tools, account: Account) {
  const page = await openPage(tools, account, WHOLE_LIST);
  await openMailClient(page, tools.backend, account, "/mail/inbox");
  await threadRows(page).first().waitFor();
  return page;
}

async function openThread(page: Page, name: string) {
  // The lookahead keeps "plain 1" from finding "plain 10", should there ever be more than ten
  // openings.
  const row = threadRows(page)
    .filter({ hasText: new RegExp(`${name}(?!\\d)`) })
    .first();
  // The mail's text stands in a shadow root, which `querySelectorAll` does not enter, so the roots
  // are searched one by one. A scanned mail counts as shown once its attachment is there too.
  const shown = showing(
    (text: string) =>
      [...document.querySelectorAll("#mail-reader *")].some(({ shadowRoot }) =>
        shadowRoot?.textContent?.includes(text),
      ) &&
      (!text.includes("scanned") || document.querySelector("#mail-reader [title='scan.pdf']")),
    `text of ${name}`,
  );
  return inputToPaint(page, await aimAt(row), shown);
}

async function reply(page: Page) {
  await page.locator("#mail-reader").getByRole("button", { name: "回复", exact: true }).first().click();
  await page.locator(TEXT).click();
}

function typeKey(page: Page, run: number) {
  // Counts on an empty reply: after the key of run 0 the text must have one character, after that
  // of run 1 two.
  const shown = showing(({ text, length }) => document.querySelector(text)?.textContent?.length === length, {
    text: TEXT,
    length: run + 1,
  });
  return inputToPaint(page, () => page.keyboard.press("k"), shown);
}

/** From the choice of the file to the mail's departure. Gives the longest time for which the page stood still. */
async function sendFile(page: Page, path: string) {
  await page.getByRole("button", { name: "写邮件" }).click();
  await page.getByLabel("To:").fill("bench@demo.quorvane.test");
  await page.keyboard.press("Enter");
  await page.getByLabel("Subject:").fill("30 MB");
  return longestTaskOf(page, async () => {
    await page.locator("[data-composer] [type=file]").setInputFiles(path);
    await page.getByRole("button", { name: "Send", exact: true }).click();
    // The composer's disappearance stands for the mail's departure. All 30 MB have to go through
    // before it, hence the two minutes.
    await page.locator("[data-composer]").waitFor({ state: "detached", timeout: 120_000 });
  });
}

export async function webmailFiles(tools: Tools): Promise<Row[]> {
  const { backend } = tools;
  // `other` has no part in the mail, so a delay in its requests comes from what the accounts
  // share, the server.
  const [account, other] = [await register(backend), await register(backend)];
  await connectMailbox(backend, account, "bench");
  await deliver(tools, account.user.id);

  const pages: Pair<Page> = [await inbox(tools, account), await inbox(tools, account)];
  const names: Pair<string> = ["plain", "scanned"];
  // The first opening fetches its code.
  for (const page of pages) await openThread(page, "plain 0");
  // Indexes instead of pages, because the page and the name of the thread have to change together.
  // Runs 0 to 3 open the threads 1 to 4, since both pages have opened "plain 0" by now.
  const sides: Pair<0 | 1> = [0, 1];
  const opening = await interleaved(OPENINGS - 1, sides, (side, run) =>
    openThread(pages[side], `${names[side]} ${run + 1}`),
  );
  // Both pages still show their last thread, "plain 4" and "scanned 4", and the replies belong to
  // those.
  for (const page of pages) await reply(page);
  const typing = await interleaved(KEYS, pages, typeKey);
  for (const page of pages) await page.context().close();

  const ask = () => backend.call(other, "/todos");
  // Has to be over before the sending starts, as it is the measure for the times taken during it.
  const usual = await timesDuring(wait(3000), ask);
  const sender = await inbox(tools, account);
  const folder = mkdtempSync(join(tmpdir(), "bench-"));
  const path = join(folder, "scan.pdf");
  writeFileSync(path, randomBytes(30 * MEGABYTE));
  // Not awaited here, so that the requests run beside it. The same promise ends their series and
  // later yields the standstill.
  const sending = sendFile(sender, path);
  const meanwhile = await timesDuring(sending, ask);
  const standstill = await sending;
  await sender.context().close();
  rmSync(folder, { recursive: true });

  return [
    ratioRow("Mail client: opening a thread with a file of 20 MB, against one without", opening, 1.3),
    ratioRow("Mail client: a key in its reply, likewise (95th percentile)", typing, 1.3, {
      of: percentile95,
    }),
    {
      what: "Mail client: longest standstill of the page while 30 MB are sent",
      value: standstill,
      unit: "ms",
      limit: 100,
    },
    ratioRow(
      "Mail client: other requests meanwhile, against before (95th percentile)",
      [usual, meanwhile],
      3,
      {
        of: percentile95,
      },
    ),
  ];
}
