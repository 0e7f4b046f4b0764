import { chromium } from "@playwright/test";
import { findChromium } from "../scripts/chromium.mjs";
import { Backend } from "../tests/support/backend";
import { register } from "../tests/support/test";
import { notes } from "./notes";
import { prefetch } from "./prefetch";
import { search } from "./search";
import { startUp } from "./start-up";
import { tasks } from "./tasks";
import type { Row, Tools } from "./tools";

const groups: Record<string, (tools: Tools) => Promise<Row[]>> = { startUp, tasks, notes, search, prefetch };

const wanted = process.argv[2];
const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ["--disable-background-networking", "--disable-component-update", "--disable-sync", "--no-first-run"],
});
const rows: Row[] = [];
for (const [name, measure] of Object.entries(groups)) {
  if (wanted && wanted !== name) continue;
  const backend = new Backend();
  try {
    await backend.start();
    backend.administrator = await register(backend);
    rows.push(...(await measure({ backend, browser })));
  } finally {
    await backend.remove();
  }
}
await browser.close();

const shown = rows.map(({ what, value, unit, limit }) => ({
  measured: what,
  value: `${value < 10 ? value.toFixed(1) : Math.round(value)} ${unit}`,
  limit: limit === undefined ? "" : `${limit} ${unit}`,
  "": limit !== undefined && value > limit ? "over" : "",
}));
console.table(shown);
if (rows.some(({ value, limit }) => limit !== undefined && value > limit)) process.exitCode = 1;
