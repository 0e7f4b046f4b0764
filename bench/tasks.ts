import type { Page } from "@playwright/test";
import type { Account } from "../tests/support/backend";
import { register } from "../tests/support/test";
import {
  aimAt,
  drawsOf,
  inputToPaint,
  interleaved,
  median,
  memoryOf,
  openPage,
  openToPaint,
  type Pair,
  type Row,
  ratioRow,
  scriptTimeOf,
  showing,
  type Tools,
  withNewPage,
  workOf,
} from "./tools";

const SIZES = [
  { lists: 8, tasks: 100 },
  { lists: 40, tasks: 5000 },
] as const;
const AGAINST = "5,000 tasks against 100";
const ALL = "/#/todos?view=all";
const ROW = "[data-task-id]";
/** By then a tick is saved and stored, its sound is over and its row has left the list. Never a part of a time. */
const AFTERMATH_MS = 1200;
/** By then a new page has fetched what it fetches ahead. */
const WARM_UP_MS = 6000;

const VIEWS = [
  { label: "未来7天", title: "未来7天" },
  { label: "全部", title: "全部任务" },
] as const;

/** The first plain open task, ready to be ticked. One that repeats loads everything again, and then comes back. */
async function aimAtTask(page: Page) {
  const plain = `section > .task:not(:has(.task-subtasks, [title=重复任务])) > ${ROW}:not([data-done])`;
  // Found by the browser itself: a locator with ":has" walks all rows in script, and the page would pay for its garbage.
  const id = await page.evaluate(
    (selector) => document.querySelector<HTMLElement>(selector)?.dataset.taskId,
    plain,
  );
  const click = await aimAt(page.locator(`[data-task-id="${id}"] > .task-check`));
  return {
    click,
    done: `[data-task-id="${id}"][data-done]`,
    async clickAndRest() {
      await click();
      await page.waitForTimeout(AFTERMATH_MS);
    },
  };
}

type Size = (typeof SIZES)[number];

async function accountWith({ backend }: Tools, size: Size) {
  const account = await register(backend);
  await backend.lever("tasks", { user: account.user.id, ...size });
  return account;
}

async function openTasks(tools: Tools, size: Size) {
  const account = await accountWith(tools, size);
  const page = await openPage(tools, account);
  await openToPaint(page, ALL, ROW);
  await page.waitForTimeout(WARM_UP_MS);

  const entry = (name: string) =>
    page.getByRole("region", { name: "智能清单" }).getByRole("button", { name });
  // A view has come when all the rows are there that it has at rest, not only the first ones.
  const rowsAtRest: number[] = [];
  for (const { label } of VIEWS) {
    await entry(label).click();
    await page.waitForTimeout(AFTERMATH_MS);
    rowsAtRest.push(await page.locator(ROW).count());
  }

  async function switchTo(view: 0 | 1) {
    const { label, title } = VIEWS[view];
    const whole = showing(
      ({ title, rows }) =>
        document.querySelector("main h1")?.textContent === title &&
        document.querySelectorAll("[data-task-id]").length === rows,
      { title, rows: rowsAtRest[view] },
    );
    return inputToPaint(page, await aimAt(entry(label)), whole);
  }
  return { account, page, switchTo };
}

async function typeTenLetters(page: Page) {
  const field = page.getByRole("textbox", { name: "任务名称" });
  await field.fill("");
  let time = 0;
  for (const letter of "abcdefghij") {
    const typed = showing(
      (last) => (document.activeElement as HTMLInputElement).value.endsWith(last),
      letter,
    );
    time += await inputToPaint(page, () => page.keyboard.press(letter), typed);
  }
  return time;
}

/** The page's first tick against its later ones. By the wall clock: waiting for the sound device computes nothing. */
async function firstTick(page: Page): Promise<Pair<number>> {
  await openToPaint(page, ALL, ROW);
  await page.waitForTimeout(WARM_UP_MS);
  const tick = async () => workOf(page, (await aimAtTask(page)).clickAndRest, "timeTicks");
  const first = await tick();
  return [median([await tick(), await tick(), await tick()]), first];
}

/** While much of the page is still on its way. */
const useAtOnce = (tools: Tools, account: Account) =>
  withNewPage(tools, account, async (page) => {
    await openToPaint(page, ALL, ROW);
    await page.waitForTimeout(AFTERMATH_MS);
    await page.reload({ waitUntil: "commit" });
    await page.evaluate("window.painted");
    const { click, done } = await aimAtTask(page);
    const ticking = await inputToPaint(page, click, done);
    const title = page.locator(`${ROW}:not([data-done]) .task-title`).first();
    return ticking + (await inputToPaint(page, await aimAt(title), "[aria-label=任务标题]"));
  });

/** The kB of the first list, and of all that comes in two minutes of the page's own clock in which nobody does anything. */
async function twoIdleMinutes(page: Page): Promise<Pair<number>> {
  const arrivals: Promise<{ isList: boolean; size: number }>[] = [];
  page.on("request", (request) => {
    if (!request.url().includes("/api/")) return;
    const isList = request.url().endsWith("/api/todos");
    arrivals.push(request.sizes().then(({ responseBodySize: size }) => ({ isList, size })));
  });
  await page.clock.install();
  await page.goto(ALL);
  await page.locator(ROW).first().waitFor();
  await page.waitForTimeout(WARM_UP_MS);
  const [list] = (await Promise.all(arrivals.splice(0))).filter(({ isList }) => isList);

  // In steps, each with all its answers: a question that is still open keeps the next one from being asked.
  for (let seconds = 0; seconds < 120; seconds += 5) {
    await page.clock.runFor(5000);
    await Promise.all(arrivals);
  }
  const polls = await Promise.all(arrivals);
  const received = polls.reduce((sum, { size }) => sum + size, 0);
  // Who no longer asks each minute receives little, but hears nothing of other devices either.
  const isFollowing = polls.filter(({ isList }) => isList).length >= 2;
  return [(list?.size ?? 0) / 1000, isFollowing ? received / 1000 : Number.NaN];
}

export async function tasks(tools: Tools): Promise<Row[]> {
  const both = await Promise.all([openTasks(tools, SIZES[0]), openTasks(tools, SIZES[1])]);
  const [few, many] = both;

  // Before any other tick: a browser that has just played a sound has its sound device open.
  const [later, first] = await withNewPage(tools, await accountWith(tools, SIZES[0]), firstTick);

  const opening = await interleaved(7, both, ({ account }) =>
    withNewPage(tools, account, (page) => openToPaint(page, ALL, ROW)),
  );
  // With accounts of its own: the other pages' rows are counted.
  const others = [await accountWith(tools, SIZES[0]), await accountWith(tools, SIZES[1])] as Pair<Account>;
  const atOnce = await interleaved(7, others, (account) => useAtOnce(tools, account));
  const [firstList, idle] = await withNewPage(tools, others[1], twoIdleMinutes);
  const switching = await interleaved(15, both, async ({ switchTo }) => {
    return ((await switchTo(0)) + (await switchTo(1))) / 2;
  });
  // Before the ticks, which are news. Where the cache answers this one, the poll of the next minute is waited for.
  const pollDraws = await drawsOf(many.page, async () => {
    const answer = many.page.waitForResponse("**/api/todos", { timeout: 130_000 });
    await many.page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
    await (await answer).finished();
    await many.page.waitForTimeout(AFTERMATH_MS);
  });
  // Before the other ticks, each of which makes the small list smaller still.
  // The frames of an animation cost the same in both cases, and would hide the rest.
  for (const { page } of both) await page.emulateMedia({ reducedMotion: "reduce" });
  const tickWork = await interleaved(13, both, async ({ page }) =>
    workOf(page, (await aimAtTask(page)).clickAndRest),
  );
  const tickScript = await interleaved(3, both, async ({ page }) =>
    scriptTimeOf(page, (await aimAtTask(page)).clickAndRest),
  );
  // The large list shows twice as many rows: a tick that drew the list would draw twice as much there.
  const tickDraws = await interleaved(
    3,
    both,
    async ({ page }) => (await drawsOf(page, (await aimAtTask(page)).clickAndRest)).components,
  );
  for (const { page } of both) await page.emulateMedia({ reducedMotion: null });
  const ticking = await interleaved(11, both, async ({ page }) => {
    const { click, done } = await aimAtTask(page);
    const time = await inputToPaint(page, click, done);
    await page.waitForTimeout(AFTERMATH_MS);
    return time;
  });
  const typing = await interleaved(9, both, ({ page }) => typeTenLetters(page));

  return [
    ratioRow(`Opening the task page, ${AGAINST}`, opening, 3),
    ratioRow(`A tick and opening a task right after a reload, to the paint, ${AGAINST}`, atOnce, 1.5),
    ratioRow(`Switching its view, until all rows are painted, ${AGAINST}`, switching, 2),
    ratioRow(`A tick, to the paint, ${AGAINST}`, ticking, 1.3),
    ratioRow(`A tick, all the work that it sets off, ${AGAINST}`, tickWork, 1.3),
    ratioRow(`Of that, script alone, ${AGAINST}`, tickScript, undefined),
    ratioRow("The first tick against later ones, all its work", [[later], [first]], 2),
    ratioRow(`Ten letters typed into quick add, ${AGAINST}`, typing, 1.3),
    ratioRow(`Components that a tick draws, ${AGAINST}`, tickDraws, 1.3, { unit: "" }),
    ratioRow("What two idle minutes bring, against the first 5,000 tasks", [[firstList], [idle]], 0.1, {
      unit: "kB",
    }),
    { what: "Changes on screen by a poll with no news", value: pollDraws.mutations, unit: "", limit: 0 },
    { what: "Memory of the task page, 100 tasks", value: await memoryOf(few.page), unit: "MB" },
    { what: "Memory of the task page, 5,000 tasks", value: await memoryOf(many.page), unit: "MB" },
  ];
}
