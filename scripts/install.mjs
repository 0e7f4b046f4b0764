import { spawnSync } from "node:child_process";
import { existsSync, statSync } from "node:fs";

export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, {
    stdio: "inherit",
    shell: process.platform === "win32",
    ...options,
  });
  if (error) console.error(error.message);
  return status === 0;
}

/** Installs the packages when they are missing or older than the lock file. */
export function installPackages() {
  const installed = "node_modules/.package-lock.json";
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync("package-lock.json").mtimeMs) return;
  console.log("Installing packages …");
  if (!run("npm", ["ci", "--no-fund", "--no-audit", "--loglevel", "error"])) process.exit(1);
}
