import type { Locator } from "@playwright/test";
import { register } from "../tests/support/test";
import { openPage, type Row, type Tools } from "./tools";

const SIZES = {
  few: { name: "100 tasks", lists: 8, tasks: 100 },
  many: { name: "5,000 tasks", lists: 40, tasks: 5000 },
};

/** How much longer it may take with many tasks. */
const STEPS = [
  { key: "opening", what: "Opening the task page", runs: 7, timesLonger: 3 },
  { key: "switching", what: "Switching its view", runs: 16, timesLonger: 2 },
  { key: "ticking", what: "Ticking a task", runs: 24, timesLonger: 1.3 },
  { key: "typing", what: "Ten letters typed into quick add", runs: 16, timesLonger: 1.3 },
] as const;

/** How long the page works on what is done to an element, until the change is laid out, in milliseconds. */
async function workOf(element: Locator, action: (element: HTMLElement) => void) {
  // Finding the element is no part of it.
  const target = await element.elementHandle();
  return (await target?.evaluate(async (found, source) => {
    const act = new Function(`return ${source}`)();
    const start = performance.now();
    act(found);
    await null;
    document.body.getBoundingClientRect();
    return performance.now() - start;
  }, action.toString())) as number;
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
    const start = Date.now();
    await page.goto("/#/todos?view=all");
    await page.locator("[data-task-id]").first().waitFor();
    return { page, time: Date.now() - start };
  }

  const { page } = await open();
  const views = page.getByRole("region", { name: "智能清单" });
  let turn = 0;
  return {
    /** What the step before has set off must be over. */
    settle: () => page.waitForTimeout(900),
    async opening() {
      const opened = await open();
      await opened.page.context().close();
      return opened.time;
    },
    switching: () =>
      workOf(views.getByRole("button", { name: ["未来7天", "全部"][turn++ % 2] }), (view) => view.click()),
    ticking: () => workOf(page.getByRole("button", { name: /^完成任务：/ }).nth(3), (box) => box.click()),
    typing: () => workOf(page.getByRole("textbox", { name: "任务名称" }), typeTenLetters),
    async memory() {
      const session = await page.context().newCDPSession(page);
      await session.send("HeapProfiler.collectGarbage");
      return (await session.send("Runtime.getHeapUsage")).usedSize / 1e6;
    },
  };
}

export async function tasks(tools: Tools): Promise<Row[]> {
  const few = await openTasks(tools, SIZES.few);
  const many = await openTasks(tools, SIZES.many);
  const rows: Row[] = [];
  for (const { key, what, runs, timesLonger } of STEPS) {
    // The shortest run counts: whatever else the machine does only adds to it.
    const shortest = { few: Number.POSITIVE_INFINITY, many: Number.POSITIVE_INFINITY };
    for (let run = 0; run < runs; run++) {
      await few.settle();
      shortest.few = Math.min(shortest.few, await few[key]());
      shortest.many = Math.min(shortest.many, await many[key]());
    }
    rows.push(
      { what: `${what}, ${SIZES.few.name}`, value: shortest.few, unit: "ms" },
      {
        what: `${what}, ${SIZES.many.name}`,
        value: shortest.many,
        unit: "ms",
        limit: Math.round(shortest.few * timesLonger * 10) / 10,
      },
    );
  }
  return [
    ...rows,
    { what: `Memory of the task page, ${SIZES.few.name}`, value: await few.memory(), unit: "MB" },
    { what: `Memory of the task page, ${SIZES.many.name}`, value: await many.memory(), unit: "MB" },
  ];
}
