// Measures the built product in a real browser and prints a table. A name limits it to the rows of that group.
import { join } from "node:path";
import { findChromium } from "./chromium.mjs";
import { installPackages, run } from "./install.mjs";

process.chdir(join(import.meta.dirname, ".."));
installPackages();
if (!findChromium()) {
  console.error("The benchmark needs Chromium: install it, or name its path in CHROMIUM.");
  process.exit(1);
}
const built = run("npx", ["vite", "build", "--logLevel", "warn"]);
process.exit(built && run("npx", ["tsx", "bench/index.ts", ...process.argv.slice(2)]) ? 0 : 1);
