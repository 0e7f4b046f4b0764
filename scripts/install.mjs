import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";

// Here, since every command imports this file first: an older Node fails at their next line.
const { engines } = JSON.parse(readFileSync(new URL("../package.json", import.meta.url), "utf8"));
const [needed, found] = [engines.node.replace(">=", ""), process.versions.node];
if (found.localeCompare(needed, "en", { numeric: true }) < 0) {
  console.error(`Node.js ${needed} or newer is needed, and this is ${found}.`);
  process.exit(1);
}

export function run(command, args, options = {}) {
  const { status, signal, error } = spawnSync(command, args, { stdio: "inherit", ...options });
  if (error) console.error(error.message);
  // So the system ends what it has no memory for. A shell tells it by a number.
  if (signal === "SIGKILL" || status === 137)
    console.error("The system has ended this, most likely for want of memory: 1 GB is needed.");
  return status === 0;
}

const PACKAGE_OF = { biome: "@biomejs/biome", playwright: "@playwright/test", tsc: "typescript" };

/** The script behind an installed command. Node runs it without a shell, which on Windows would split arguments. */
export function toolScript(name) {
  const folder = join("node_modules", PACKAGE_OF[name] ?? name);
  const { bin } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  return join(folder, bin[name] ?? bin);
}

export const runTool = (name, args) => run(process.execPath, [toolScript(name), ...args]);

export const buildClient = () => runTool("vite", ["build", "--logLevel", "warn"]);

/** Whether the installed packages are those that the lock file names for this system. A production install has no tools. */
function fitLockFile(installed) {
  // The report would look up names in the network.
  process.report.excludeNetwork = true;
  const libc = process.report.getReport().header.glibcVersionRuntime ? "glibc" : "musl";
  const system = Object.entries({ os: process.platform, cpu: process.arch, libc });
  const hasTools = existsSync("node_modules/vite");
  const isNeeded = ([path, wanted]) =>
    path && (hasTools || !wanted.dev) && system.every(([key, name]) => wanted[key]?.includes(name) ?? true);
  const packagesOf = (file) => Object.entries(JSON.parse(readFileSync(file, "utf8")).packages);
  const contentsOf = (packages) =>
    Object.fromEntries(packages.map(([path, { integrity }]) => [path, integrity]));
  try {
    const wanted = packagesOf("package-lock.json").filter(isNeeded);
    const areThere = wanted.every(([path]) => existsSync(join(path, "package.json")));
    return areThere && isDeepStrictEqual(contentsOf(packagesOf(installed)), contentsOf(wanted));
  } catch {
    // What a merge has left only npm can read.
    return false;
  }
}

/**
 * Installs the packages when they are missing or older than the lock file. A container's cached layer is older, and yet has
 * all that the file names. A production install has none to build with, and is enough for what is built.
 */
export function installPackages(isToBuild = true) {
  const installed = "node_modules/.package-lock.json";
  const isCurrent =
    existsSync(installed) &&
    (statSync(installed).mtimeMs >= statSync("package-lock.json").mtimeMs || fitLockFile(installed));
  if (isCurrent && (!isToBuild || existsSync("node_modules/vite"))) return;
  console.log("Installing packages …");
  // A clean install begins by removing all, and without a network the others would be lost for want of these.
  const install = isCurrent ? "install --no-save" : "ci";
  // On Windows npm is a batch file, which only a shell can start.
  if (!run(`npm ${install} --include=dev --no-fund --no-audit --loglevel error`, [], { shell: true }))
    process.exit(1);
}
