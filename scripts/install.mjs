import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";

export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { stdio: "inherit", ...options });
  if (error) console.error(error.message);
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

/** Installs the packages when they are missing or older than the lock file. */
export function installPackages() {
  const installed = "node_modules/.package-lock.json";
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync("package-lock.json").mtimeMs) return;
  console.log("Installing packages …");
  // On Windows npm is a batch file, which only a shell can start.
  if (!run("npm ci --include=dev --no-fund --no-audit --loglevel error", [], { shell: true }))
    process.exit(1);
}
