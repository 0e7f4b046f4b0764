import { chromium } from "@playwright/test";
import puppeteer from "puppeteer-core";
import { launchOptions } from "../../scripts/chromium.mjs";
import { findEngine } from "../../scripts/engines.mjs";
import { type Hands, handsOfChromium, handsOfFirefox, handsOfRunner } from "./hands";
import { startWebKit } from "./webdriver";

export const ENGINES = ["chromium", "firefox", "webkit"] as const;
export type Engine = (typeof ENGINES)[number];

const VIEWPORT = { width: 1440, height: 900 };

/** A window of the engine, or none where it is not installed. */
export async function startEngine(engine: Engine): Promise<Hands | undefined> {
  const found = engine === "chromium" ? { runner: chromium } : findEngine(engine);
  if (!found) return undefined;
  if (found.runner) {
    const browser = await found.runner.launch(engine === "chromium" ? launchOptions() : {});
    const page = await browser.newPage({ viewport: VIEWPORT });
    return engine === "chromium" ? handsOfChromium(page) : handsOfRunner(page);
  }
  if (engine === "webkit") return startWebKit(found.path);
  const browser = await puppeteer.launch({
    browser: "firefox",
    executablePath: found.path,
    defaultViewport: VIEWPORT,
  });
  return handsOfFirefox(await browser.newPage());
}
