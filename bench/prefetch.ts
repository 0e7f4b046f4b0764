import type { Page } from "@playwright/test";
import { register } from "../tests/support/test";
import { inputToPaint, interleaved, openToPaint, type Row, ratioRow, type Tools, withNewPage } from "./tools";

const RUNS = 7;
/** Room for what two measurements of the same thing differ by. */
const TIMES_LONGER = 1.1;
/** A phone's connection, on which what is fetched ahead could stand in the way. */
const CONNECTION = { offline: false, latency: 40, downloadThroughput: 1e6, uploadThroughput: 5e5 };

/** The quick notes wait this long before they ask, with or without prefetch: no part of any time. */
const PAUSE_MS = 180;

const CASES: Record<string, (page: Page, prefetching: boolean) => Promise<number>> = {
  "Quick notes as the first page": (page) => openToPaint(page, "/#/notes", "article"),
  /** At the worst moment: the largest answer of the warm-up has just been asked for. */
  async "Quick notes as the second page"(page, prefetching) {
    const moment = prefetching
      ? page.waitForRequest("**/api/todos")
      : page.waitForResponse("**/api/settings");
    await Promise.all([page.goto("/#/habits"), moment]);
    // By key: a pointer on the link would fetch ahead in both cases, for as long as it rests there.
    const link = page.getByRole("link", { name: "随手记" });
    return inputToPaint(page, () => link.press("Enter"), "article");
  },
};

async function slowDown(page: Page, prefetching: boolean) {
  // The warm-up waits for an idle moment, which then never comes.
  if (!prefetching) await page.addInitScript("window.requestIdleCallback = () => 0");
  const session = await page.context().newCDPSession(page);
  await session.send("Network.enable");
  await session.send("Network.emulateNetworkConditions", CONNECTION);
}

export async function prefetch(tools: Tools): Promise<Row[]> {
  const account = await register(tools.backend);
  const user = account.user.id;
  await tools.backend.lever("tasks", { user, lists: 40, tasks: 5000 });
  await tools.backend.lever("notes", { user, notes: 10_000 });

  const rows: Row[] = [];
  for (const [what, measure] of Object.entries(CASES)) {
    const times = await interleaved(RUNS, [false, true], (prefetching) =>
      withNewPage(tools, account, async (page) => {
        await slowDown(page, prefetching);
        return (await measure(page, prefetching)) - PAUSE_MS;
      }),
    );
    rows.push(ratioRow(`${what}, with prefetch against without`, times, TIMES_LONGER));
  }
  return rows;
}
