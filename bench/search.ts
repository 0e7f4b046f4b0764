import { register } from "../tests/support/test";
import { inputToPaint, interleaved, openPage, type Row, ratioRow, type Tools } from "./tools";

/** From hits everywhere to a handful. */
const QUERIES = ["的", "会", "周", "产品", "工作", "客户", "写", "提醒", "家"];
/** The search waits this long for the next letter, whatever the number of records: no part of any time. */
const PAUSE_MS = 180;
const HIT = "[role=option]";

async function openSearch(tools: Tools, { tasks, notes }: { tasks: number; notes: number }) {
  const account = await register(tools.backend);
  const user = account.user.id;
  await tools.backend.lever("tasks", { user, lists: 8, tasks });
  await tools.backend.lever("notes", { user, notes });
  const page = await openPage(tools, account);
  // No warm-up: the first search finds the request cache as empty as any write leaves it.
  await page.addInitScript("window.requestIdleCallback = () => 0");
  await page.goto("/#/habits");

  async function next(query: string) {
    await page.getByRole("combobox", { name: "搜索软件中的内容" }).fill("");
    await page.locator(HIT).first().waitFor({ state: "detached" });
    return (await inputToPaint(page, () => page.keyboard.insertText(query), HIT)) - PAUSE_MS;
  }
  return {
    async first(query: string) {
      await page.reload();
      await page.getByRole("button", { name: "全局搜索" }).click();
      return next(query);
    },
    next,
  };
}

export async function search(tools: Tools): Promise<Row[]> {
  const both = await Promise.all([
    openSearch(tools, { tasks: 100, notes: 100 }),
    openSearch(tools, { tasks: 5000, notes: 10_000 }),
  ]);
  const rows: Row[] = [];
  for (const turn of ["first", "next"] as const) {
    const times = await interleaved(QUERIES.length, both, (opened, run) => opened[turn](QUERIES[run] ?? ""));
    rows.push(ratioRow(`Global search, ${turn} query, 5,000 tasks and 10,000 notes against 100`, times, 2));
  }
  return rows;
}
