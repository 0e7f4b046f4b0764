import type { Browser, BrowserContextOptions, Page } from "@playwright/test";
import type { Account, Backend } from "../tests/support/backend";
import { signedInState } from "../tests/support/test";

export interface Tools {
  backend: Backend;
  browser: Browser;
}

export interface Row {
  what: string;
  value: number;
  unit: string;
  limit?: number;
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
  return context.newPage();
}

/** The compressed bytes of JavaScript that arrive until `shown` resolves, in kB. */
export async function scriptsUntil(page: Page, shown: () => Promise<unknown>) {
  const session = await page.context().newCDPSession(page);
  const scripts = new Set<string>();
  let bytes = 0;
  session.on(
    "Network.responseReceived",
    ({ requestId, type }) => type === "Script" && scripts.add(requestId),
  );
  session.on("Network.loadingFinished", ({ requestId, encodedDataLength }) => {
    if (scripts.has(requestId)) bytes += encodedDataLength;
  });
  await session.send("Network.enable");
  await shown();
  return bytes / 1000;
}

export const middle = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;
