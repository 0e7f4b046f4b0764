// Runs every check: the quick ones side by side and, when they all pass, the browser tests.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { findConfusablePaths, listFiles } from "./confusable-paths.mjs";
import { installDovecot } from "./dovecot.mjs";
import { installPackages, runTool, toolScript } from "./install.mjs";

process.chdir(join(import.meta.dirname, ".."));

const confusable = findConfusablePaths(listFiles("."));
if (confusable.length > 0) {
  console.error(
    `These paths differ only in case or ending; rename one of each pair:\n${confusable.join("\n")}`,
  );
  process.exit(1);
}

installPackages();
// Only now: they import a package.
const { installChromium } = await import("./chromium.mjs");
const { installEngines } = await import("./engines.mjs");
installChromium();
installEngines();
installDovecot();

const secondsSince = (start) => `${((Date.now() - start) / 1000).toFixed(1)} s`;

const STDIO = ["ignore", "pipe", "pipe"];

/** Prints what the program said in one piece, when it has ended. */
async function report(name, child) {
  const start = Date.now();
  const output = [];
  for (const stream of [child.stdout, child.stderr]) stream.on("data", (chunk) => output.push(chunk));
  const [status] = await once(child, "close");
  console.log(`— ${name}: ${status === 0 ? secondsSince(start) : "failed"}\n${Buffer.concat(output)}`);
  return status === 0 ? [] : [name];
}

const check = (name, tool, args) =>
  report(name, spawn(process.execPath, [toolScript(tool), ...args], { stdio: STDIO }));

/** The unit tests on another version of Node, which npm fetches when it is not there yet. */
function checkOnNode(version) {
  const command = `npx --yes node@${version} ${toolScript("vitest")} run`;
  return report(`Unit tests on Node ${version}`, spawn(command, { shell: true, stdio: STDIO }));
}

console.log("Checking format, lint and types, running the unit tests, building …\n");
const failed = (
  await Promise.all([
    check("Format and lint", "biome", ["ci", "--error-on-warnings"]),
    check("Types", "tsc", []),
    check("Unit tests", "vitest", ["run"]),
    check("Build", "vite", ["build", "--logLevel", "warn"]),
  ])
).flat();

const { SECOND_NODE } = process.env;
// Not beside the first: some tests wait for no longer than a user would.
if (SECOND_NODE && failed.length === 0) failed.push(...(await checkOnNode(SECOND_NODE)));

if (failed.length === 0) {
  const start = Date.now();
  if (runTool("playwright", ["test"])) console.log(`— Browser tests: ${secondsSince(start)}`);
  else failed.push("Browser tests");
}
if (failed.length > 0) {
  console.error(`Failed: ${failed.join(", ")}`);
  process.exitCode = 1;
}
