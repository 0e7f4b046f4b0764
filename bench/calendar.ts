/*
 * Times the month calendar, opening it and paging to the next month, for accounts that differ in
 * their number of events, and counts what is drawn while a block is dragged. compare seeds one
 * account per case, then takes both times in the same fresh page, so paging starts from a month
 * already shown. Its rows are ratios between the two accounts; dragging uses one account and an
 * absolute limit instead.
 */
import { addMonths, addYears, startOfMonth } from "date-fns";
import { register } from "../tests/support/test";
import {
  aimAt,
  drawsOf,
  inputToPaint,
  interleaved,
  openToPaint,
  type Pair,
  type Row,
  ratioRow,
  showing,
  type Tools,
  withNewPage,
} from "./tools";

const RUNS = 13;
const THIS_MONTH = startOfMonth(new Date());
/**
 * Covers exactly the two months that are measured, the current one and the next: in March it runs
 * from 1 March to 1 May.
 */
const TWO_MONTHS = { from: THIS_MONTH, until: addMonths(THIS_MONTH, 2) };
const TEN_YEARS = { from: addYears(THIS_MONTH, -10), until: addMonths(THIS_MONTH, 2) };

type Samples = { events: number; from: Date; until: Date; repeat_rule?: string }[];

/** The month so many months ahead, with its own answer and its items. */
const monthShows = (ahead: number) => {
  const month = addMonths(THIS_MONTH, ahead);
  return showing(
    (title) =>
      document.querySelector(`header [title="${title}"]`) &&
      document.querySelector('[aria-busy=false] [title^="日程 "]'),
    `${month.getFullYear()}年 ${month.getMonth() + 1}月`,
  );
};

async function accountWith(tools: Tools, samples: Samples) {
  const account = await register(tools.backend);
  for (const sample of samples) await tools.backend.lever("events", { user: account.user.id, ...sample });
  return account;
}

async function compare(
  tools: Tools,
  what: string,
  [small, large]: Pair<Samples>,
  limit: number,
): Promise<Row[]> {
  const accounts = await Promise.all([accountWith(tools, small), accountWith(tools, large)]);
  const times = await interleaved(RUNS, accounts, (account) =>
    withNewPage(tools, account, async (page) => {
      const opening = await openToPaint(page, "/#/calendar", monthShows(0));
      // Awaited before inputToPaint is called, so that finding the button is no part of the paging
      // time.
      const click = await aimAt(page.getByRole("button", { name: "下一段日程" }));
      return { opening, paging: await inputToPaint(page, click, monthShows(1)) };
    }),
  );
  const of = (key: "opening" | "paging") =>
    times.map((runs) => runs.map((run) => run[key])) as Pair<number[]>;
  return [
    ratioRow(`Opening the month, ${what}`, of("opening"), limit),
    ratioRow(`Paging to the next, ${what}`, of("paging"), limit),
  ];
}

async function dragging(tools: Tools): Promise<Row> {
  const account = await register(tools.backend);
  await tools.backend.call(account, "/settings", { calendarDefaultView: "week" }, "PUT");
  await tools.backend.call(account, "/calendar-events", {
    title: "例会",
    start_time: `${new Date().toLocaleDateString("sv", { timeZone: "Asia/Shanghai" })}T09:00`,
  });
  return withNewPage(tools, account, async (page) => {
    await openToPaint(page, "/#/calendar", "[aria-busy=false] [draggable=true]");
    const box = await page.locator("[data-block][draggable=true]").boundingBox();
    if (!box) throw new Error("No block to drag");
    // Moves onto the block before counting starts, so what hovering draws is left out.
    await page.mouse.move(box.x + 40, box.y + 40);
    const { components } = await drawsOf(page, async () => {
      await page.mouse.down();
      // Thirty moves against a limit of 5 components for the whole drag: a component drawn at each
      // move would go over it.
      await page.mouse.move(box.x + 40, box.y + 300, { steps: 30 });
      await page.locator("[data-target]").waitFor();
    });
    return { what: "Components drawn while a block is dragged", value: components, unit: "", limit: 5 };
  });
}

export async function calendar(tools: Tools): Promise<Row[]> {
  // Spread evenly, 10,000 events over 122 months are about 82 a month, and 200 yearly series add
  // about 17: close to the 100 a month that 200 events make in two months.
  const years: Samples = [
    { events: 10_000, ...TEN_YEARS },
    { events: 200, ...TEN_YEARS, repeat_rule: "yearly" },
  ];
  return [
    // As many items in the month itself, so that only what lies around it is left.
    ...(await compare(
      tools,
      "10,000 events and 200 series of ten years against 200 events of two months",
      [[{ events: 200, ...TWO_MONTHS }], years],
      1.3,
    )),
    ...(await compare(
      tools,
      "1,000 items in it against 30",
      [[{ events: 60, ...TWO_MONTHS }], [{ events: 2000, ...TWO_MONTHS }]],
      3,
    )),
    await dragging(tools),
  ];
}
