/*
 * Measures the agent's conversation page: the delay of an answer's first word, script and drawing
 * while words stream in, keys in the composer, and the opening and size of the conversation list.
 * A provider double in this process answers known requests at a fixed pace, so both cases of a
 * comparison get the same words. A streaming measurement takes a seeded conversation, calls ask,
 * which resolves once the first word is on screen, and measures what follows. The provider has to
 * be running for each ask, so it is stopped last.
 */
import { subscribe, unsubscribe } from "node:diagnostics_channel";
import type { ServerResponse } from "node:http";
import type { Page } from "@playwright/test";
import { activateProvider } from "../tests/support/provider";
import { register } from "../tests/support/test";
import { whenPainted } from "./in-page";
import {
  drawsOf,
  figure,
  inputToPaint,
  interleaved,
  median,
  openPage,
  openToPaint,
  type Pair,
  type Row,
  ratioRow,
  scriptTimeOf,
  showing,
  type Tools,
  withNewPage,
} from "./tools";

const FRAME = 1000 / 60;
/** One word of two characters every 20 ms. */
const PACE = { chunkSize: 2, latency: 20 };
const FIRST_WORD = "起首";
const WORDS = 60;
/**
 * The first word stands only at the start, so finding it proves that the answer has begun. With
 * two characters a word, answerOf(15) has 30 and takes about 0.3 s at PACE, 2,000 words about 40
 * s.
 */
const answerOf = (words: number) => `${FIRST_WORD}${"词语".repeat(words - 1)}`;
const TURNS = "ol[aria-label=对话消息]";
const LAST_TURN = `${TURNS} > li:last-child`;
const COMPOSER = "main textarea";

async function accountWith({ backend }: Tools, threads: number, turns: number) {
  const account = await register(backend);
  const samples = { user: account.user.id, threads, turns };
  const { ids } = (await backend.lever("agent-threads", samples)) as { ids: string[] };
  return { account, ids };
}

/** Opens the next of an account's conversations each time, so that none grows by being measured. */
async function conversationsOf(tools: Tools, turns: number) {
  // Each opening uses up one of these twelve. A measurement added below has to stay within them,
  // since pop() on an empty array gives undefined and the address would name no conversation.
  const { account, ids } = await accountWith(tools, 12, turns);
  const page = await openPage(tools, account);
  // The warm-up of other modules runs once after a page has opened, and would count for whichever case it meets.
  await page.addInitScript("window.withoutPrefetch = true");
  return async () => {
    await page.goto(`/#/agent?thread=${ids.pop()}`);
    await page.waitForSelector(`${LAST_TURN}[aria-label='第 ${turns} 轮对话'][data-status=completed] strong`);
    return page;
  };
}

/** Searches the document once: searching 200 turns at every word would be counted as the page's script. */
const untilLastTurn = (page: Page, status: string) =>
  page.evaluate<number>(`(() => {
    const turns = document.querySelector("${TURNS}");
    const isShown = () =>
      turns.lastElementChild.dataset.status === "${status}" &&
      turns.lastElementChild.textContent.includes("${FIRST_WORD}");
    return isShown() ? Date.now() : (${whenPainted})(isShown).then(() => Date.now());
  })()`);

/** Resolves when the double, which lives in this process, writes its first word. */
const whenFirstWordLeaves = () =>
  new Promise<number>((resolve) => {
    // Unsubscribes at once, so only the next request to a server in this process is watched. That
    // has to be the one which ask causes.
    function watch(message: unknown) {
      unsubscribe("http.server.request.start", watch);
      const { response } = message as { response: ServerResponse };
      response.write = new Proxy(response.write, {
        apply(write, self, parts) {
          if (String(parts[0]).includes(FIRST_WORD)) resolve(Date.now());
          return Reflect.apply(write, self, parts);
        },
      });
    }
    subscribe("http.server.request.start", watch);
  });

/** Sends a request and gives the times at which the first word left the double and stood on screen. */
async function ask(page: Page, request: string) {
  await page.fill(COMPOSER, request);
  // Both waits start before Enter, or a quick answer could pass unseen. Both take Date.now(),
  // since performance.now() counts from a different origin in the page and in this process.
  // Earlier answers hold the first word too, but their turns are completed, not running.
  const times = Promise.all([whenFirstWordLeaves(), untilLastTurn(page, "running")]);
  await page.keyboard.press("Enter");
  return times;
}

/**
 * Call it once ask has resolved: before that, an earlier completed answer could still be the last
 * turn and match at once.
 */
const untilAnswered = (page: Page) => untilLastTurn(page, "completed");

const roundTrip = (page: Page) =>
  page.evaluate(async () => {
    const start = performance.now();
    await (await fetch("/api/version", { cache: "no-store" })).text();
    return performance.now() - start;
  });

/**
 * Needs an empty composer: the wait after each key is for an exact length, 1 to 15, and text left
 * from before would keep it from coming true.
 */
async function typing(page: Page) {
  const times: number[] = [];
  for (let length = 1; length <= 15; length++) {
    const typed = showing(
      ({ field, length }) => document.querySelector<HTMLTextAreaElement>(field)?.value.length === length,
      { field: COMPOSER, length },
    );
    times.push(await inputToPaint(page, () => page.keyboard.press("a"), typed));
  }
  return times;
}

async function firstWordRow(page: Page): Promise<Row> {
  const words: number[] = [];
  const trips: number[] = [];
  for (let run = 0; run < 7; run++) {
    const [left, shown] = await ask(page, "短答");
    words.push(shown - left);
    await untilAnswered(page);
    for (let trip = 0; trip < 3; trip++) trips.push(await roundTrip(page));
  }
  // With a median trip of 2 ms the limit is 3 × 2 + 16.7, about 22.7 ms, so it follows the speed
  // of the machine.
  return {
    what: "Agent: from the model's first word to the screen",
    value: median(words),
    unit: "ms",
    limit: Number(figure(3 * median(trips) + FRAME)),
    detail: `3 round trips of ${figure(median(trips))} ms and a frame`,
  };
}

const listedAre = (threads: number) =>
  showing((count) => document.body?.textContent.includes(`最近对话 (${count})`), threads);

/** With the scripts cached: fetching them would hide the list's cost behind one that both cases share. */
async function openingRow(tools: Tools) {
  async function sized(threads: number) {
    const { account } = await accountWith(tools, threads, 2);
    const first = await openPage(tools, account);
    const listed = listedAre(threads);
    await openToPaint(first, "/#/agent", listed);
    await first.goto("about:blank");
    return async () => {
      const page = await first.context().newPage();
      return openToPaint(page, "/#/agent", listed).finally(() => page.close());
    };
  }
  const times = await interleaved(5, [await sized(10), await sized(1000)], (open) => open());
  return ratioRow("Agent: opening, 1,000 conversations against 10", times, 3);
}

/** The list of years, as the page gets it. */
async function listRow(tools: Tools): Promise<Row> {
  const { account } = await accountWith(tools, 500, 20);
  const { length } = await withNewPage(tools, account, async (page) => {
    // Listens before the page opens, or the response could be missed. The pattern stops at the
    // query or the end of the address, which leaves out paths that go on after it.
    const answer = page.waitForResponse(/agent-workspace\/threads(\?|$)/);
    await openToPaint(page, "/#/agent", listedAre(500));
    return (await answer).body();
  });
  const what = "Agent: the list of 500 conversations of 20 turns, unpacked";
  return { what, value: length / 1e6, unit: "MB", limit: 1.5 };
}

export async function agent(tools: Tools): Promise<Row[]> {
  const provider = await activateProvider(tools.backend);
  try {
    for (const [request, words] of Object.entries({ 短答: 15, 中答: WORDS, 长答: 2000 }))
      provider.onMessage(request, { content: answerOf(words) }, PACE);
    const sizes: Pair<() => Promise<Page>> = [
      await conversationsOf(tools, 2),
      await conversationsOf(tools, 200),
    ];
    const [short, long] = sizes;
    const firstWord = await firstWordRow(await short());

    const whileStreaming =
      <Result>(measure: (page: Page, act: () => Promise<unknown>) => Promise<Result>) =>
      async (open: () => Promise<Page>) => {
        const page = await open();
        // The first word is painted when this resolves, so the measurement covers the remaining
        // words up to the completed turn.
        await ask(page, "中答");
        return measure(page, () => untilAnswered(page));
      };
    const script = await interleaved(5, sizes, whileStreaming(scriptTimeOf));
    const { components } = await whileStreaming(drawsOf)(long);

    const keys = await interleaved(2, [false, true], async (isStreaming) => {
      const page = await long();
      // The page is shared between runs, and an idle one ends with fifteen letters in the
      // composer.
      await page.fill(COMPOSER, "");
      if (!isStreaming) return typing(page);
      await ask(page, "长答");
      const times = await typing(page);
      // Keys pressed after the answer's end would count as streaming although the page was idle.
      if (!(await page.$(`${LAST_TURN}[data-status=running]`))) throw new Error("The answer ended too early");
      await page.keyboard.press("Escape");
      await page.waitForSelector(`${LAST_TURN}[data-status=cancelled]`);
      return times;
    });

    // Components are divided by words: 300 draws over 60 words give 5. Having no limit, that row
    // is shown but cannot be over.
    return [
      firstWord,
      ratioRow("Agent: script while an answer streams, 200 turns against 2", script, 1.5),
      { what: "Agent: components drawn for a streamed word, 200 turns", value: components / WORDS, unit: "" },
      ratioRow("Agent: a key while an answer streams against idle", [keys[0].flat(), keys[1].flat()], 1.3),
      await openingRow(tools),
      await listRow(tools),
    ];
  } finally {
    await provider.stop();
  }
}
