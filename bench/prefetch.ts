import type { Page } from "@playwright/test";
import type { Account } from "../tests/support/backend";
import { register } from "../tests/support/test";
import { openPage, type Row, type Tools } from "./tools";

const RUNS = 5;
/** Room for what two measurements of the same thing differ by. */
const TIMES_LONGER = 1.1;
/** A phone's connection, on which what is fetched ahead could stand in the way. */
const CONNECTION = { offline: false, latency: 40, downloadThroughput: 1e6, uploadThroughput: 5e5 };

/** Goes to the quick notes. Gives the time since the page began to load, or since then, until they show. */
async function untilNotesShow(fromStart: boolean) {
  const start = fromStart ? 0 : performance.now();
  location.hash = "#/notes";
  while (!document.querySelector("article")) await new Promise(requestAnimationFrame);
  return performance.now() - start;
}

const CASES: Record<string, (page: Page, prefetching: boolean) => Promise<number>> = {
  async "Quick notes as the first page"(page) {
    await page.goto("/#/notes");
    return page.evaluate(untilNotesShow, true);
  },
  /** At the worst moment: the largest answer of the warm-up has just been asked for. */
  async "Quick notes as the second page"(page, prefetching) {
    const moment = prefetching
      ? page.waitForRequest("**/api/todos")
      : page.waitForResponse("**/api/settings");
    await Promise.all([page.goto("/#/habits"), moment]);
    await page.getByRole("main").waitFor();
    return page.evaluate(untilNotesShow, false);
  },
};

async function openSlowPage(tools: Tools, account: Account, prefetching: boolean) {
  const page = await openPage(tools, account);
  // The warm-up waits for an idle moment, which then never comes.
  if (!prefetching) await page.addInitScript("window.requestIdleCallback = () => 0");
  const session = await page.context().newCDPSession(page);
  await session.send("Network.enable");
  await session.send("Network.emulateNetworkConditions", CONNECTION);
  return page;
}

export async function prefetch(tools: Tools): Promise<Row[]> {
  const account = await register(tools.backend);
  const user = account.user.id;
  await tools.backend.lever("tasks", { user, lists: 40, tasks: 5000 });
  await tools.backend.lever("notes", { user, notes: 10_000 });

  const rows: Row[] = [];
  for (const [what, measure] of Object.entries(CASES)) {
    const times = { with: [] as number[], without: [] as number[] };
    for (let run = 0; run < RUNS; run++) {
      for (const prefetching of [false, true]) {
        const page = await openSlowPage(tools, account, prefetching);
        times[prefetching ? "with" : "without"].push(await measure(page, prefetching));
        await page.context().close();
      }
    }
    // The shortest run counts: whatever else the machine does only adds to it.
    const alone = Math.min(...times.without);
    const limit = Math.round(alone * TIMES_LONGER);
    rows.push(
      { what: `${what}, without prefetch`, value: alone, unit: "ms" },
      { what: `${what}, with prefetch`, value: Math.min(...times.with), unit: "ms", limit },
    );
  }
  return rows;
}
