import type { CDPSession, Locator } from "@playwright/test";
import { register } from "../tests/support/test";
import { openPage, type Row, type Tools } from "./tools";

const SIZES = {
  few: { name: "100 tasks", lists: 8, tasks: 100 },
  many: { name: "5,000 tasks", lists: 40, tasks: 5000 },
};

/** How much longer it may take with many tasks. */
const STEPS = [
  { key: "opening", what: "Opening the task page", timesLonger: 3 },
  { key: "switching", what: "Switching its view", timesLonger: 2 },
  { key: "ticking", what: "Ticking a task", timesLonger: 1.3 },
  { key: "typing", what: "Ten letters typed into quick add", timesLonger: 1.3 },
] as const;

/** The processor time of the page's own thread so far, in milliseconds: what else runs on the machine does not count. */
async function workSoFar(session: CDPSession) {
  const { metrics } = await session.send("Performance.getMetrics");
  return (metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0) * 1000;
}

function typeTenLetters(field: HTMLElement) {
  field.focus();
  for (const letter of "abcdefghij") {
    document.execCommand("insertText", false, letter);
    document.body.getBoundingClientRect();
  }
}

async function openTasks(tools: Tools, size: { lists: number; tasks: number }) {
  const account = await register(tools.backend);
  await tools.backend.lever("tasks", { user: account.user.id, ...size });

  async function open() {
    const page = await openPage(tools, account);
    const session = await page.context().newCDPSession(page);
    await session.send("Performance.enable", { timeDomain: "threadTicks" });
    await page.goto("/#/todos?view=all");
    await page.locator("[data-task-id]").first().waitFor();
    return { page, session };
  }

  const { page, session } = await open();
  const views = page.getByRole("region", { name: "智能清单" });
  let turn = 0;

  async function workOf(element: Locator, action: (element: HTMLElement) => void) {
    // What the step before has set off must be over, and finding the element is no part of this one.
    await page.waitForTimeout(1000);
    const target = await element.elementHandle();
    const before = await workSoFar(session);
    await target?.evaluate(async (found, source) => {
      new Function(`return ${source}`)()(found);
      // What changes right away is to be laid out too.
      await null;
      document.body.getBoundingClientRect();
    }, action.toString());
    return (await workSoFar(session)) - before;
  }

  return {
    async opening() {
      const opened = await open();
      const work = await workSoFar(opened.session);
      await opened.page.context().close();
      return work;
    },
    switching: () =>
      workOf(views.getByRole("button", { name: ["未来7天", "全部"][turn++ % 2] }), (view) => view.click()),
    ticking: () => workOf(page.getByRole("button", { name: /^完成任务：/ }).nth(3), (box) => box.click()),
    typing: () => workOf(page.getByRole("textbox", { name: "任务名称" }), typeTenLetters),
    async memory() {
      await session.send("HeapProfiler.collectGarbage");
      return (await session.send("Runtime.getHeapUsage")).usedSize / 1e6;
    },
  };
}

const middle = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

export async function tasks(tools: Tools): Promise<Row[]> {
  const few = await openTasks(tools, SIZES.few);
  const many = await openTasks(tools, SIZES.many);
  const rows: Row[] = [];
  for (const { key, what, timesLonger } of STEPS) {
    const times = { few: [] as number[], many: [] as number[] };
    for (let run = 0; run < 9; run++) {
      times.few.push(await few[key]());
      times.many.push(await many[key]());
    }
    const small = middle(times.few);
    rows.push(
      { what: `${what}, ${SIZES.few.name}`, value: small, unit: "ms" },
      {
        what: `${what}, ${SIZES.many.name}`,
        value: middle(times.many),
        unit: "ms",
        limit: Math.round(small * timesLonger),
      },
    );
  }
  return [
    ...rows,
    { what: `Memory of the task page, ${SIZES.few.name}`, value: await few.memory(), unit: "MB" },
    { what: `Memory of the task page, ${SIZES.many.name}`, value: await many.memory(), unit: "MB" },
  ];
}
