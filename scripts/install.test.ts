/*
 * Runs the install script in child processes and judges it by exit status and output, since merely
 * importing it can end the process. The cases cover the check of the Node version, the decision
 * whether npm has to run, and the hint about memory when a tool is killed. For the packages,
 * temporary folders imitate a project, and the printed line tells whether an install was begun.
 */
import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, onTestFinished, test } from "vitest";

/**
 * An absolute URL, because the child may run in a temporary folder, from which a relative path
 * would lead nowhere.
 */
const INSTALL = pathToFileURL("scripts/install.mjs");

/** Runs code that has what the file exports, in another process: it may end that. */
function withInstall(code: string, { cwd = ".", before = "" } = {}) {
  // The import is dynamic so that `before` runs ahead of it: the version is checked while the
  // module loads.
  const script = `${before}; const { run, installPackages } = await import("${INSTALL}"); ${code}`;
  return spawnSync(process.execPath, ["--input-type=module", "-e", script], { cwd, encoding: "utf8" });
}

// The parts of a version count as numbers: as plain text, 20.9.0 would come after 20.19 and pass.
test.each([
  ["18.20.8", 1, "Node.js 20.19 or newer is needed, and this is 18.20.8.\n"],
  ["20.9.0", 1, "Node.js 20.19 or newer is needed, and this is 20.9.0.\n"],
  ["20.19.0", 0, ""],
  ["24.0.0", 0, ""],
])("on Node %s every command ends with %i", (version, status, told) => {
  const before = `Object.defineProperty(process.versions, "node", { value: "${version}" })`;
  expect(withInstall("", { before })).toMatchObject({ status, stderr: told });
});

test.each([
  ["all packages are there", ["vite"], true, ""],
  ["those for building are missing", [], true, "Installing packages …\n"],
  ["those for building are missing, and nothing is to be built", [], false, ""],
])("where %s", (_, packages, isToBuild, told) => {
  const cwd = mkdtempSync(join(tmpdir(), "packages-"));
  onTestFinished(() => rmSync(cwd, { recursive: true }));
  // No package can be installed from it, so npm ends at once.
  writeFileSync(join(cwd, "package-lock.json"), "{}");
  for (const name of packages) mkdirSync(join(cwd, "node_modules", name), { recursive: true });
  mkdirSync(join(cwd, "node_modules"), { recursive: true });
  // Written after the lock file and so not older: the times alone make the install current, and
  // only the vite folder decides the rest.
  writeFileSync(join(cwd, "node_modules/.package-lock.json"), "{}");
  expect(withInstall(`installPackages(${isToBuild})`, { cwd }).stdout).toBe(told);
});

const ONE = { "node_modules/one": { integrity: "1" } };
const GONE = { ...ONE, "node_modules/gone": { integrity: "2" } };
/**
 * A package for one system only: it is expected where `os` includes the running platform, and
 * skipped elsewhere.
 */
const toolIn = (os: string) => ({ ...ONE, "node_modules/tool": { optional: true, os: [os] } });

// In the row of the lost folder both lists agree, but `node_modules/gone` has no package.json on
// disk. In the last row the foreign tool is dropped from the wanted list alone, so the lists
// differ.
test.each([
  ["what is installed", ONE, { "": {}, ...ONE }, ""],
  ["tools as well, in a production install", ONE, { ...ONE, "node_modules/vite": { dev: true } }, ""],
  ["packages of other systems as well", ONE, toolIn("other"), ""],
  ["another version", ONE, { "node_modules/one": { integrity: "2" } }, "Installing packages …\n"],
  ["one more, for this system", ONE, toolIn(process.platform), "Installing packages …\n"],
  ["a package whose folder is gone", GONE, GONE, "Installing packages …\n"],
  ["what another system has installed", toolIn("other"), toolIn("other"), "Installing packages …\n"],
])("where a newer lock file names %s", (_, found, wanted, told) => {
  const cwd = mkdtempSync(join(tmpdir(), "packages-"));
  onTestFinished(() => rmSync(cwd, { recursive: true }));
  const installed = join(cwd, "node_modules/.package-lock.json");
  mkdirSync(join(cwd, "node_modules/one"), { recursive: true });
  writeFileSync(join(cwd, "node_modules/one/package.json"), "{}");
  writeFileSync(installed, JSON.stringify({ packages: found }));
  // Sets the time to one second after the epoch, so the lock file is newer and the contents have
  // to be compared.
  utimesSync(installed, 1, 1);
  writeFileSync(join(cwd, "package-lock.json"), JSON.stringify({ packages: wanted }));
  expect(withInstall("installPackages(false)", { cwd }).stdout).toBe(told);
});

/**
 * A direct child reports the signal itself, while a shell turns it into a status: 128 + 9 = 137.
 */
const TOLD = expect.stringContaining("1 GB is needed");

// Windows ends no process for want of memory.
test.skipIf(process.platform === "win32").each([
  ["fails by itself", 'run("false")', ""],
  ["is ended by the system", 'run("sh", ["-c", "kill -9 $$"])', TOLD],
  ["is so ended in a shell", 'run("exit 137", [], { shell: true })', TOLD],
])("of a tool that %s", (_, code, told) => {
  expect(withInstall(code).stderr).toEqual(told);
});
