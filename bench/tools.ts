import { setTimeout as wait } from "node:timers/promises";
import type { Browser, BrowserContextOptions, Locator, Page } from "@playwright/test";
import type { Account, Backend } from "../tests/support/backend";
import { signedInState } from "../tests/support/test";
import { type Draws, dropSlowTimers, listenToReact, startCounting, whenInput, whenPainted } from "./in-page";

export interface Tools {
  backend: Backend;
  browser: Browser;
}

export interface Row {
  what: string;
  value: number;
  unit: string;
  limit?: number;
  /** What the value was worked out from. */
  detail?: string;
}

/** A page in a browser profile of its own, signed in when an account is given. */
export async function openPage(
  { backend, browser }: Tools,
  account?: Account,
  options: BrowserContextOptions = {},
) {
  const context = await browser.newContext({
    baseURL: backend.origin,
    locale: "zh-CN",
    timezoneId: "Asia/Shanghai",
    viewport: { width: 1440, height: 900 },
    storageState: account && signedInState(backend, account),
    ...options,
  });
  // The loader of these files wraps named functions in a helper, which their text takes along into the page.
  await context.addInitScript("window.__name = (named) => named");
  await context.addInitScript(listenToReact);
  return context.newPage();
}

/** Uses a page in a new profile, with nothing cached, and closes it. */
export async function withNewPage<Result>(
  tools: Tools,
  account: Account | undefined,
  use: (page: Page) => Promise<Result>,
) {
  const page = await openPage(tools, account);
  try {
    return await use(page);
  } finally {
    await page.context().close();
  }
}

/** The real result on screen: a selector, or what `showing` makes. */
export type Shown = string | { source: string };

/** A condition that is looked at inside the page. It sees nothing from around it but `argument`. */
export const showing = <Argument>(holds: (argument: Argument) => unknown, argument?: Argument): Shown => ({
  source: `() => (${holds})(${JSON.stringify(argument)})`,
});

const sourceOf = (shown: Shown) =>
  typeof shown === "string" ? `() => document.querySelector(${JSON.stringify(shown)})` : shown.source;

/** Moves the pointer onto an element and gives the click, so that finding and hovering are not measured. */
export async function aimAt(element: Locator) {
  await element.hover();
  const { mouse } = element.page();
  await element.page().evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
  return () => Promise.all([mouse.down(), mouse.up()]);
}

/** Milliseconds from the first key or press of `act` to the end of the frame that shows its result. */
export async function inputToPaint(page: Page, act: () => Promise<unknown>, shown: Shown) {
  const watch = await page.evaluateHandle<{ times: Promise<[number, number]> }>(`(() => {
    const isShown = ${sourceOf(shown)};
    if (isShown()) throw new Error("Shown before the input: " + isShown);
    return { times: Promise.all([(${whenInput})(), (${whenPainted})(isShown)]) };
  })()`);
  await act();
  const [input, paint] = await watch.evaluate(({ times }) => times);
  await watch.dispose();
  return paint - input;
}

/** Milliseconds from asking for an address to the end of the frame that shows the result. Wants a new page. */
export async function openToPaint(page: Page, address: string, shown: Shown) {
  await page.addInitScript(`window.__name = (named) => named;
    if (window === top) window.painted = (${whenPainted})(${sourceOf(shown)})`);
  await page.goto(address, { waitUntil: "commit" });
  return page.evaluate<number>("window.painted");
}

/** The compressed JavaScript that a first visit asks for until the result is painted, in kB, arrived by then or not. */
export async function scriptsUntil(
  tools: Tools,
  account: Account | undefined,
  where: string | ((page: Page) => Promise<string>),
  shown: Shown,
) {
  return withNewPage(tools, account, async (page) => {
    const address = typeof where === "string" ? where : await where(page);
    await page.addInitScript(dropSlowTimers);
    const arrivals: Promise<unknown>[] = [];
    page.on("request", (request) => {
      if (request.resourceType() === "script") arrivals.push(request.sizes().catch(() => {}));
    });
    const painted = await openToPaint(page, address, shown);
    await Promise.all(arrivals);
    return page.evaluate(
      (until) =>
        (performance.getEntriesByType("resource") as PerformanceResourceTiming[])
          .filter(({ name, startTime }) => startTime < until && /\.m?js(\?|$)/.test(name))
          .reduce((sum, { transferSize }) => sum + transferSize / 1000, 0),
      painted,
    );
  });
}

/**
 * All that the page's thread does until `act` ends, with styles, layout and paint, in milliseconds. The clock
 * "threadTicks" runs only while the thread computes, so a busy machine shows less in it; "timeTicks" also counts calls
 * that block. Locators work in the page too: keep them out of `act` (see `aimAt`).
 */
export async function workOf(
  page: Page,
  act: () => Promise<unknown>,
  timeDomain: "threadTicks" | "timeTicks" = "threadTicks",
) {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain });
  async function read() {
    const { metrics } = await session.send("Performance.getMetrics");
    return 1000 * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN);
  }
  const before = await read();
  await act();
  const after = await read();
  await session.detach();
  return after - before;
}

type TraceEvent = { name: string; pid: number; tid: number; ts: number; dur?: number; tdur?: number };
const SCRIPT = ["FunctionCall", "RunMicrotasks", "EvaluateScript", "v8.evaluateModule"];

/** What the page's thread does while `act` runs, under these names, in its order. */
async function traceOf(page: Page, names: string[], act: () => Promise<unknown>) {
  const browser = page.context().browser() as Browser;
  const categories = [
    "devtools.timeline",
    "disabled-by-default-devtools.timeline",
    "v8.execute",
    "blink.user_timing",
  ];
  await browser.startTracing(page, { categories });
  await page.evaluate("void performance.mark('measured thread')");
  await act();
  const events: TraceEvent[] = JSON.parse(String(await browser.stopTracing())).traceEvents;
  const mark = events.find(({ name }) => name === "measured thread");
  if (!mark) throw new Error("The trace lacks the page");
  const calls = events
    .filter(({ name, pid, tid }) => names.includes(name) && pid === mark.pid && tid === mark.tid)
    .sort((a, b) => a.ts - b.ts || (b.dur ?? 0) - (a.dur ?? 0));
  return { mark, calls };
}

/** The longest time for which the page answers no input, in milliseconds of the thread's own clock. */
export async function longestTaskOf(page: Page, act: () => Promise<unknown>) {
  const { calls } = await traceOf(page, ["RunTask"], act);
  if (calls.length === 0) throw new Error("The trace has no tasks");
  return Math.max(...calls.map(({ tdur = 0 }) => tdur / 1000));
}

/**
 * The part of `workOf` that is script, in milliseconds of the thread's own clock. From a trace, since the browser's
 * ready-made figure leaves out what runs after an `await`.
 */
export async function scriptTimeOf(page: Page, act: () => Promise<unknown>) {
  const { mark, calls } = await traceOf(page, SCRIPT, act);
  let microseconds = 0;
  let countedUntil = mark.ts;
  for (const { ts, dur = 0, tdur = 0 } of calls) {
    // One call inside another counts once.
    if (ts < countedUntil) continue;
    microseconds += tdur;
    countedUntil = ts + dur;
  }
  return microseconds / 1000;
}

/** What is drawn until `act` ends. */
export async function drawsOf(page: Page, act: () => Promise<unknown>): Promise<Draws> {
  const counter = await page.evaluateHandle(startCounting);
  await act();
  return counter.evaluate(({ stop }) => stop());
}

/** The page's heap after a collection, in MB. */
export async function memoryOf(page: Page) {
  const session = await page.context().newCDPSession(page);
  await session.send("HeapProfiler.collectGarbage");
  const { usedSize } = await session.send("Runtime.getHeapUsage");
  await session.detach();
  return usedSize / 1e6;
}

/** Asks again and again for as long as `meanwhile` takes, and gives the milliseconds of each answer. */
export async function timesDuring(meanwhile: Promise<unknown>, ask: () => Promise<unknown>) {
  const times: number[] = [];
  let isOver = false;
  const ended = meanwhile.finally(() => {
    isOver = true;
  });
  while (!isOver) {
    const start = performance.now();
    await ask();
    times.push(performance.now() - start);
    await wait(10);
  }
  await ended;
  return times;
}

const percentile = (share: number) => (values: number[]) =>
  values.toSorted((a, b) => a - b)[Math.ceil(values.length * share) - 1] ?? Number.NaN;
export const median = percentile(0.5);
export const percentile95 = percentile(0.95);

/** The small case and the large one. */
export type Pair<Case> = [small: Case, large: Case];

/** Measures both cases by turns, each going first every other time, so that load on the machine hits both alike. */
export async function interleaved<Case, Result>(
  runs: number,
  cases: Pair<Case>,
  measure: (measured: Case, run: number) => Promise<Result>,
) {
  const results: Pair<Result[]> = [[], []];
  for (let run = 0; run < runs; run++)
    for (const side of run % 2 ? ([1, 0] as const) : ([0, 1] as const))
      results[side].push(await measure(cases[side], run));
  return results;
}

/** How many times the small case the large one takes. `what` names both: "Opening, 5,000 tasks against 100". */
export function ratioRow(
  what: string,
  [small, large]: Pair<number[]>,
  limit: number | undefined,
  { of = median, unit = "ms" } = {},
): Row {
  const detail = `${figure(of(large))} / ${figure(of(small))} ${unit}`;
  // A small case of nothing, or less, is a fault of the measurement: the row then fails.
  return { what, value: of(small) > 0 ? of(large) / of(small) : Number.NaN, unit: "×", limit, detail };
}

export const figure = (value: number) => String(Number(value.toPrecision(3)));
