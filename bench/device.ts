import { setTimeout as pause } from "node:timers/promises";
import type { Route } from "@playwright/test";
import type { Account } from "../tests/support/backend";
import { openPage, type Tools } from "./tools";

/** What happens to the next write. */
export type Mishap = "answer lost" | "unavailable" | "slow";

const SLOW_MS = 400;
const QUICK_ADD = "[data-quick-add]";

interface Gesture {
  /** The selector of what the user turns to. */
  on: string;
  /** Typed at its end. */
  text?: string;
  key?: string;
  isSubmitted?: boolean;
  isClicked?: boolean;
  /** It is waited for as long as this is on the page. */
  comesWith?: string;
}

/**
 * Runs in the page, and in one go: a load may take a row away at any moment, and the run has to know for certain
 * whether the text was typed. False when the element is not there.
 */
async function perform({ on, text, key, isSubmitted, isClicked, comesWith }: Gesture) {
  const end = Date.now() + 5000;
  while (comesWith && !document.querySelector(on) && document.querySelector(comesWith) && Date.now() < end)
    await new Promise((resolve) => setTimeout(resolve, 20));
  const element = document.querySelector<HTMLInputElement>(on);
  element?.focus();
  if (!element || document.activeElement !== element) return false;
  if (text) {
    if (element.isContentEditable) getSelection()?.modify("move", "forward", "documentboundary");
    else element.setSelectionRange(element.value.length, element.value.length);
    if (!document.execCommand("insertText", false, text)) return false;
    // The page draws what was typed before the next key comes.
    await null;
  }
  if (key) element.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  if (isSubmitted) element.form?.requestSubmit();
  if (isClicked) element.click();
  return true;
}

/** The task page in a browser profile of its own, used through its controls, behind a network that can be disturbed. */
export async function openDevice(tools: Tools, account: Account) {
  const page = await openPage(tools, account, { reducedMotion: "reduce" });
  const mishaps: Mishap[] = [];
  let isCut = false;
  let writesUnderWay = 0;

  async function carryWrite(route: Route) {
    const mishap = mishaps.shift();
    if (mishap === "unavailable") return route.fulfill({ status: 503, json: {} });
    const response = await route.fetch();
    if (mishap === "slow") await pause(SLOW_MS);
    return mishap === "answer lost" || isCut ? route.abort() : route.fulfill({ response });
  }

  await page.route(/\/api\/todo/, async (route) => {
    if (isCut) return route.abort();
    if (route.request().method() === "GET") return route.continue();
    writesUnderWay += 1;
    // A reload may have taken the request away.
    await carryWrite(route).catch(() => {});
    writesUnderWay -= 1;
  });
  page.on("dialog", (dialog) => dialog.accept());

  const waiting = page.getByRole("button", { name: /条待同步修改，查看详情/ });
  const ROW = ".task-row:not([data-done])";
  /** A task is known by how its title begins, since its id may change. */
  const row = (name: string) => `${ROW}[aria-label^="${name}"]`;
  const act = (gesture: Gesture) => page.evaluate(perform, gesture);
  const open = (name: string) => act({ on: row(name), key: "Enter" });

  await page.goto("/#/todos?view=all");
  await page.locator(ROW).first().waitFor();

  return {
    titles: () => page.locator(`${ROW} .task-title`).allTextContents(),
    parents: () => page.locator(`.task:has(> .task-subtasks) > ${ROW} .task-title`).allTextContents(),
    /** Until its panel is there, which after a reload has to be fetched first. */
    async look(name: string, { isAwaited = false } = {}) {
      // The snapshot may come before the server's tasks.
      if (isAwaited) await act({ on: row(name), comesWith: "body" });
      const comesWith = `body:has(${row(name)}[aria-current])`;
      return (await open(name)) && act({ on: `${comesWith} [aria-label="任务标题"]`, comesWith });
    },
    /** On a line of its own: a task that the server refused may have come back into the field. */
    add: (text: string) => act({ on: QUICK_ADD, text: `\n${text}`, key: "Enter" }),
    /** Adds once more what came back into the field. It still has to arrive. */
    addAgain: () => act({ on: QUICK_ADD, key: "Enter" }),
    addSubtask: (name: string, text: string) =>
      act({ on: `${row(name)} + .task-subtasks > form input`, text, isSubmitted: true }),
    rename: async (name: string, text: string) =>
      (await act({ on: row(name), key: "F2" })) && act({ on: `${row(name)} input`, text, key: "Enter" }),
    async type(name: string, label: string, text: string) {
      const comesWith = `body:has(${row(name)}[aria-current])`;
      return (await open(name)) && act({ on: `${comesWith} [aria-label="${label}"]`, text, comesWith });
    },
    tick: (name: string) => act({ on: `${row(name)} [aria-label^="完成任务"]`, isClicked: true }),
    remove: (name: string) => act({ on: row(name), key: "Delete" }),

    /** Gives up every text that the page offers for a decision, and returns what it showed of them. */
    async giveUpConflicts() {
      return page.evaluate(async () => {
        document.querySelector<HTMLElement>('[aria-label*="条待同步修改"][aria-expanded=false]')?.click();
        await null;
        const shown = [...document.querySelectorAll("button")].flatMap((button) => {
          if (!["保留云端版本", "舍弃这一份"].includes(button.textContent)) return [];
          const offer = button.closest("li, [role=alert]")?.textContent ?? "";
          button.click();
          return offer;
        });
        document.querySelector<HTMLElement>('[aria-label="关闭待同步详情"]')?.click();
        return shown;
      });
    },

    plan: (mishap: Mishap) => void mishaps.push(mishap),
    /** Either the browser knows that it has no network, or only the server is out of reach. */
    async cut(isKnown: boolean) {
      isCut = true;
      await page.context().setOffline(isKnown);
    },
    async connect() {
      isCut = false;
      mishaps.length = 0;
      await page.context().setOffline(false);
      await page.evaluate(() => window.dispatchEvent(new Event("online")));
    },
    /** The pages themselves arrive also while the tasks cannot. */
    async reload() {
      await page.context().setOffline(false);
      // Warned of what still stands in the field, the user adds it before leaving.
      await page.evaluate((field) => {
        addEventListener("beforeunload", () =>
          document.querySelector(field)?.closest("form")?.requestSubmit(),
        );
      }, QUICK_ADD);
      await page.reload();
      await page.locator(QUICK_ADD).waitFor();
      // From the snapshot or the server; no row comes when every task is gone.
      await page
        .locator(ROW)
        .first()
        .waitFor({ timeout: 2000 })
        .catch(() => {});
    },
    isIdle: async () => writesUnderWay === 0 && (await waiting.count()) === 0,
    close: () => page.context().close(),
  };
}

export type Device = Awaited<ReturnType<typeof openDevice>>;
