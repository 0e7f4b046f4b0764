import { register } from "../tests/support/test";
import { openPage, type Row, type Tools } from "./tools";

const SIZES = {
  few: { name: "100 tasks and notes", tasks: 100, notes: 100 },
  many: { name: "5,000 tasks and 10,000 notes", tasks: 5000, notes: 10_000 },
};
/** From hits everywhere to a handful. */
const QUERIES = ["的", "会", "周", "产品", "工作", "客户", "写", "提醒", "家"];
/** How much longer it may take with many records. */
const TIMES_LONGER = 2;

/** From the typed text until its hits stand there, in milliseconds. */
async function timeToAnswer(field: HTMLElement, query: string) {
  field.focus();
  document.execCommand("selectAll");
  document.execCommand("delete");
  while (document.querySelector("[role=option]")) await new Promise(requestAnimationFrame);
  const start = performance.now();
  document.execCommand("insertText", false, query);
  while (!document.querySelector("[role=option]")) await new Promise(requestAnimationFrame);
  return performance.now() - start;
}

async function openSearch(tools: Tools, { tasks, notes }: { tasks: number; notes: number }) {
  const account = await register(tools.backend);
  const user = account.user.id;
  await tools.backend.lever("tasks", { user, lists: 8, tasks });
  await tools.backend.lever("notes", { user, notes });
  const page = await openPage(tools, account);
  // No warm-up: the first search finds the request cache as empty as any write leaves it.
  await page.addInitScript("window.requestIdleCallback = () => 0");
  const field = page.getByRole("combobox", { name: "搜索软件中的内容" });
  const next = (query: string) => field.evaluate(timeToAnswer, query);
  await page.goto("/#/habits");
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
  const few = await openSearch(tools, SIZES.few);
  const many = await openSearch(tools, SIZES.many);
  const rows: Row[] = [];
  for (const turn of ["first", "next"] as const) {
    const times = { few: [] as number[], many: [] as number[] };
    for (const query of QUERIES) {
      times.few.push(await few[turn](query));
      times.many.push(await many[turn](query));
    }
    const what = `Global search, ${turn} query`;
    // The shortest run counts: whatever else the machine does only adds to it.
    const small = Math.min(...times.few);
    const limit = Math.round(small * TIMES_LONGER);
    rows.push(
      { what: `${what}, ${SIZES.few.name}`, value: small, unit: "ms" },
      { what: `${what}, ${SIZES.many.name}`, value: Math.min(...times.many), unit: "ms", limit },
    );
  }
  return rows;
}
