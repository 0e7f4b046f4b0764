// Measures the built product in a real browser and prints a table. A name limits it to the rows of that group.
import { join } from "node:path";
import { installDovecot } from "./dovecot.mjs";
import { buildClient, installPackages, runTool } from "./install.mjs";

process.chdir(join(import.meta.dirname, ".."));
// It counts in the months and days of the pages.
process.env.TZ = "Asia/Shanghai";
installPackages();
// Only now: it imports a package.
const { installChromium } = await import("./chromium.mjs");
installChromium();
installDovecot();
process.exit(buildClient() && runTool("tsx", ["bench/index.ts", ...process.argv.slice(2)]) ? 0 : 1);
