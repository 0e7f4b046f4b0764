/*
 * Measures whether the mail list stays quick and small as a mailbox grows from 500 mails to
 * 50,000. Opening, switching folders and searching run in new profiles, where nothing is stored;
 * opening threads, starring and archiving run on pages that stay open, since they need a list
 * already shown. Further rows cover a first visit with and without early requests, a second visit
 * from stored data, elements and memory after long scrolling, and the amount of script. The small
 * account comes first in the pairs, as the measure for the large one.
 */
import { chromium, type Page } from "@playwright/test";
import { launchOptions } from "../scripts/chromium.mjs";
import { RARE_WORD } from "../server/mail/sampleMail";
import { TYPING_PAUSE_MS } from "../src/ferrow/mail/search-terms";
import type { Account } from "../tests/support/backend";
import { register } from "../tests/support/test";
import { connectMailbox, launchAddress } from "../tests/support/webmail";
import {
  aimAt,
  drawsOf,
  inputToPaint,
  interleaved,
  memoryOf,
  openPage,
  openToPaint,
  type Pair,
  type Row,
  ratioRow,
  scriptsUntil,
  showing,
  type Tools,
  withNewPage,
} from "./tools";

const ROW = "#mail-list [data-thread-id]";
const INBOX = "/ferrow/mail/inbox";
const CASES = "50,000 mails against 500";

async function accountWith({ backend }: Tools, count: number) {
  const account = await register(backend);
  await connectMailbox(backend, account, "bench");
  await backend.lever("mail/fill", { user: account.user.id, count });
  return account;
}

/** Leaves the cookie of the mail session in the page's profile. */
async function launch({ backend }: Tools, account: Account, page: Page) {
  // `page.request` shares its cookies with the page's browser context, so the page has the session
  // without ever showing this address.
  await page.request.get(await launchAddress(page, backend, account));
  return page;
}

/** In a new profile, so that no stored list stands in for the server's answer. */
const freshly = (tools: Tools, measure: (page: Page) => Promise<number>) => (account: Account) =>
  withNewPage(tools, account, async (page) => measure(await launch(tools, account, page)));

async function switchFolder(page: Page) {
  await page.goto("/ferrow/mail/unified?folder=sent");
  // The empty folder takes all rows off the page. Without this wait an old row could pass for the
  // first one of the folder switched to.
  await page.getByText("此文件夹暂无邮件").waitFor();
  return inputToPaint(page, await aimAt(page.getByText("所有收件箱", { exact: true }).first()), ROW);
}

/** Each run takes a thread that no earlier one has fetched as its neighbour. */
export async function openThread(page: Page, run: number) {
  const row = page.locator(ROW).nth(5);
  // Run 0 scrolls to 312 pixels, run 1 to 624, run 2 to 936, and the sixth row present in the page
  // is taken there.
  await page.locator("#mail-list-scroll").evaluate((list, top) => list.scrollTo({ top }), run * 312 + 312);
  // A timeout set within an animation frame fires after that frame's work, so the list has had its
  // chance to draw the rows for the new position before one is read.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
  const [beginning] = /第 \d+ 封/.exec(await row.innerText()) ?? [];
  // Without its number the mail could not be told from the one still open in the reader. The text
  // found includes the characters around the number, so 第 1 封 does not match within 第 11 封.
  if (!beginning) throw new Error("The row shows no sample mail");
  const shown = showing(
    (text: string) =>
      [...document.querySelectorAll("#mail-reader *")].some(({ shadowRoot }) =>
        shadowRoot?.textContent?.includes(text),
      ),
    beginning,
  );
  return inputToPaint(page, await aimAt(row), shown);
}

async function aimAtRowAction(page: Page, name: string) {
  // The locator is resolved anew at each use. The id is therefore read before the click: once the
  // row is archived, the fourth row is another thread.
  const row = page.locator(ROW).nth(3);
  await row.hover();
  return {
    id: await row.getAttribute("data-thread-id"),
    click: await aimAt(row.getByRole("button", { name })),
  };
}

async function archive(page: Page) {
  const { id, click } = await aimAtRowAction(page, "归档");
  return inputToPaint(
    page,
    click,
    showing((id) => !document.querySelector(`[data-thread-id="${id}"]`), id),
  );
}

/** From the end of the pause that typing waits for, which is the same for both and would flatter the ratio. */
const search = (text: string, result: RegExp) => async (page: Page) => {
  await openToPaint(page, INBOX, ROW);
  await page.getByLabel("搜索邮件").focus();
  // The expression travels as its source and is built again in the page, so flags on it would be
  // lost. With rows present the first one must match; with none, the text of the whole list, such
  // as the notice that there is no mail.
  const found = showing((result: string) => {
    const list = document.querySelector("#mail-list");
    return new RegExp(result).test((list?.querySelector("[data-thread-id]") ?? list)?.textContent ?? "");
  }, result.source);
  // `insertText` enters the whole text in one input event, so the typing pause runs once and can
  // be subtracted once.
  return (await inputToPaint(page, () => page.keyboard.insertText(text), found)) - TYPING_PAUSE_MS;
};

async function scrolling(page: Page): Promise<Row[]> {
  const sizes = async () => [await page.locator("*").count(), await memoryOf(page)] as const;
  // As many steps as below, among the first threads: what they compile would else count as the long list's memory.
  await page.locator("#mail-list-scroll").evaluate(async (list) => {
    // The positions go 0, 3, 2, 1, 0 and so on in heights of the list, 501 steps in all. The last
    // step is 0, which leaves the list at the top for the sizes taken next.
    for (let step = 500; step >= 0; step--) {
      list.scrollTo(0, (step % 4) * list.clientHeight);
      await new Promise(requestAnimationFrame);
    }
  });
  const [elementsAtTop, memoryAtTop] = await sizes();
  await page.locator("#mail-list-scroll").evaluate(async (list) => {
    const rowHeight = list.querySelector("[data-thread-id]")?.clientHeight ?? Number.NaN;
    // Where more threads are still being fetched, the loop tries again on the next frame. It needs
    // an account with well over 5,000 threads, as it ends only at that depth. Without a row the
    // height is NaN and the comparison false, so it does not start.
    while (list.scrollTop < 5000 * rowHeight) {
      list.scrollBy(0, list.clientHeight);
      await new Promise(requestAnimationFrame);
    }
  });
  const [elements, memory] = await sizes();
  await page.locator("#mail-list-scroll").evaluate(async (list) => {
    const height = list.scrollHeight;
    list.scrollTo(0, 0);
    const isFetching = () => document.querySelector(".mail-list-spinner");
    // Being at the top is not enough: the memory is read once the list has become shorter than it
    // was at depth and no spinner is left.
    while (list.scrollHeight >= height || isFetching()) await new Promise(requestAnimationFrame);
  });
  const memoryOnReturn = await memoryOf(page);
  const what = "after scrolling through 5,000 threads against as long among the first 50";
  return [
    ratioRow(`Mail client: elements ${what}`, [[elementsAtTop], [elements]], 1.5, { unit: "elements" }),
    ratioRow(`Mail client: memory ${what}`, [[memoryAtTop], [memory]], 1.5, { unit: "MB" }),
    ratioRow("Mail client: memory back at the top against before", [[memoryAtTop], [memoryOnReturn]], 1.5, {
      unit: "MB",
    }),
  ];
}

async function rowsDrawnByStar(page: Page): Promise<Row> {
  const { id, click } = await aimAtRowAction(page, "标记为星标");
  // Set up after the hover and before the click, so that what the hover changed is not counted.
  // The set counts a row once, however many changes it has.
  const changed = await page.evaluateHandle(() => {
    const ids = new Set<string | undefined>();
    new MutationObserver((records) => {
      for (const { target } of records)
        ids.add((target as HTMLElement).closest?.<HTMLElement>("[data-thread-id]")?.dataset.threadId);
    }).observe(document.querySelector("#mail-list") as Node, {
      subtree: true,
      childList: true,
      attributes: true,
    });
    return ids;
  });
  const { components } = await drawsOf(page, () =>
    inputToPaint(page, click, `[data-thread-id="${id}"] [aria-label="已加星标"]`),
  );
  const detail = `${await changed.evaluate(({ size }) => size)} of ${await page.locator(ROW).count()} rows changed`;
  return {
    what: "Mail client: components drawn by starring a row, with its toast",
    value: components,
    unit: "",
    limit: 50,
    detail,
  };
}

/** As if the host page asked for nothing: the scripts run once it has been read. */
function refuseEarlyRequests() {
  // Playwright runs this in the page before the page's own scripts, so it can use nothing from
  // this module. The state is looked up at each request: those made during parsing fail, later
  // ones reach the real `fetch`.
  const ask = window.fetch;
  window.fetch = (...request) =>
    document.readyState === "loading" ? Promise.reject(new Error("Refused")) : ask(...request);
}

async function firstVisit({ backend }: Tools, account: Account): Promise<Row> {
  // In a watched page the first `Error` that a library makes has all scripts parsed again, which no user waits for.
  const { args, ...options } = launchOptions();
  // The arguments are taken out of the options and extended, since a plain `args` would replace
  // those that the launch needs.
  const browser = await chromium.launch({
    ...options,
    args: [...args, "--js-flags=--no-enable-lazy-source-positions"],
  });
  const tools = { backend, browser };
  const times = await interleaved(15, [true, false], (asksEarly) =>
    withNewPage(tools, account, async (page) => {
      if (!asksEarly) await page.addInitScript(refuseEarlyRequests);
      return openToPaint(await launch(tools, account, page), INBOX, ROW);
    }),
  );
  await browser.close();
  // Turned round for the row, which sets the second against the first. Late rows after 1,000 ms
  // and early ones after 900 give 0.9, within the 0.95.
  const [early, late] = times;
  return ratioRow(
    "Mail client: a first visit's rows, asked for with the scripts against after them",
    [late, early],
    0.95,
  );
}

/** No procedure answers: what shows was stored. */
async function secondVisit(page: Page): Promise<Row> {
  // The handler neither answers nor aborts, so the requests stay pending and the page sees no
  // failure that it could react to.
  await page.route("**/ferrow/api/trpc/**", () => {});
  const value = await openToPaint(page, "/ferrow/mail/unified", ROW);
  return { what: "Mail client: the stored list on a second visit, before any answer", value, unit: "ms" };
}

export async function webmailList(tools: Tools): Promise<Row[]> {
  // Filled once and used by all measurements below, so the archiving further down takes threads
  // from these same accounts.
  const accounts: Pair<Account> = [await accountWith(tools, 500), await accountWith(tools, 50_000)];
  const inProfiles = (measure: (page: Page) => Promise<number>) =>
    interleaved(7, accounts, freshly(tools, measure));
  const rows = [
    ratioRow(
      `Mail client: opening the inbox, ${CASES}`,
      await inProfiles((page) => openToPaint(page, INBOX, ROW)),
      1.3,
    ),
    ratioRow(`Mail client: switching a folder, ${CASES}`, await inProfiles(switchFolder), 1.3),
    ratioRow(`Mail client: a search, ${CASES}`, await inProfiles(search(RARE_WORD, /第 \d*01 封/)), 3),
    // The one above may stop at its first full page; this one has to rule out every mail.
    ratioRow(
      `Mail client: a search without a hit, ${CASES}`,
      await inProfiles(search("海豚", /暂无邮件/)),
      3,
    ),
  ];

  // Waits for a row, so that the measurements on the page begin with a list that is already there.
  async function openAt(account: Account, address: string) {
    const page = await launch(tools, account, await openPage(tools, account));
    await page.goto(address);
    await page.locator(ROW).first().waitFor();
    return page;
  }
  const [small, large] = accounts;
  // A page and profile apart from `pages`: this visit stores the unified list that `secondVisit`
  // later shows without an answer from the server.
  const returning = await openAt(small, "/ferrow/mail/unified");
  const pages: Pair<Page> = [await openAt(small, INBOX), await openAt(large, INBOX)];
  // Archiving comes last because it removes rows, while the two before it leave the list's threads
  // in place.
  rows.push(
    ratioRow(`Mail client: opening a thread, ${CASES}`, await interleaved(11, pages, openThread), 1.3),
    await rowsDrawnByStar(pages[1]),
    ratioRow(`Mail client: archiving, ${CASES}`, await interleaved(15, pages, archive), 1.3),
  );
  for (const page of pages) await page.context().close();

  const scripts = await scriptsUntil(tools, small, (page) => launchAddress(page, tools.backend, small), ROW);
  // The entries are awaited in turn, so these measurements do not overlap. Scrolling gets a new
  // page of the large account, whose memory holds nothing from the threads opened before.
  return [
    ...rows,
    await firstVisit(tools, small),
    await secondVisit(returning),
    ...(await scrolling(await openAt(large, INBOX))),
    { what: "Mail client: JavaScript until the list shows", value: scripts, unit: "kB", limit: 300 },
  ];
}
