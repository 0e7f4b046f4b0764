// The other engines in which the editors are tested: finding and installing Firefox and WebKit.
import { existsSync } from "node:fs";
import { firefox, webkit } from "@playwright/test";
import { run, runTool } from "./install.mjs";

/** Those that the test runner brings, and the system's own, which other drivers have to start. */
const ENGINES = {
  firefox: { runner: firefox, system: ["/usr/bin/firefox-esr"] },
  webkit: { runner: webkit, system: ["/usr/bin/WebKitWebDriver", "/usr/bin/Xvfb"] },
};

/** Where to start it: the runner's own browser type, or the program of the system. */
export function findEngine(name) {
  const { runner, system } = ENGINES[name];
  if (existsSync(runner.executablePath())) return { runner };
  return system.every((path) => existsSync(path)) ? { path: system[0] } : undefined;
}

const missing = () => Object.keys(ENGINES).filter((name) => !findEngine(name));

function installFromDebian() {
  console.log("Installing Firefox and WebKit …");
  const quiet = {
    stdio: ["ignore", "ignore", "inherit"],
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  };
  run("apt-get", ["update", "-qq"], quiet);
  const packages = ["firefox-esr", "webkit2gtk-driver", "xvfb"];
  run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", ...packages], quiet);
}

/** Says in one line when one can't be had; where CI is set, that ends the process. */
export function installEngines() {
  if (missing().length === 0) return;
  if (process.getuid?.() === 0 && existsSync("/etc/debian_version")) installFromDebian();
  else runTool("playwright", ["install", ...missing()]);
  const names = missing().join(" and ");
  if (!names) return;
  if (!process.env.CI)
    return console.log(`The runs of the editors in other engines are skipped: no ${names}.`);
  console.error(`CI never skips the runs of the editors in other engines, but there is no ${names}.`);
  process.exit(1);
}
