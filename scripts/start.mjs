// Serves the product, also from a fresh clone: installs and builds first what is missing or old.
// With --dev it serves the sources themselves, with live reload.
import { spawn } from "node:child_process";
import { existsSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { buildClient, installPackages, toolScript } from "./install.mjs";
import { adviceForLibrary, trimSettings } from "./windows.mjs";

process.chdir(join(import.meta.dirname, ".."));

const SOURCES = ["index.html", "ferrow", "src", "common", "public", "vite.config.ts", "package-lock.json"];

/** Folders count too: their time tells of removed files. */
function lastChange(path) {
  if (!existsSync(path)) return 0;
  const found = statSync(path);
  const inside = found.isDirectory() ? readdirSync(path).map((name) => lastChange(join(path, name))) : [];
  return Math.max(found.mtimeMs, ...inside);
}

// Stopping npm ends the shell between it and this process; the server must not stay behind on its port.
if (process.env.npm_lifecycle_event) {
  const shell = process.ppid;
  setInterval(() => process.ppid === shell || process.kill(process.pid, "SIGTERM"), 500).unref();
}

const isWindows = process.platform === "win32";
if (isWindows) trimSettings(process.env);
const isDev = process.argv.includes("--dev");
const isBuilt = lastChange("dist/index.html") >= Math.max(...SOURCES.map(lastChange));
installPackages(isDev || !isBuilt);
const advice = isWindows && (await adviceForLibrary());
if (advice) {
  console.error(advice);
  process.exit(1);
}

if (isDev) {
  const watch = [toolScript("tsx"), "watch", "--clear-screen=false", "server/index.ts", "--dev"];
  const server = spawn(process.execPath, watch, { stdio: "inherit" });
  for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => server.kill(signal));
  server.on("exit", (code) => process.exit(code ?? 0));
} else {
  if (!isBuilt) {
    console.log("Building the client …");
    if (!buildClient()) process.exit(1);
  }
  await import("tsx");
  await import("../server/index.ts");
}
