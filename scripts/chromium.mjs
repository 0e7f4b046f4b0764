// The browser of the tests and the benchmark: finding it, installing it, starting it.
import { existsSync } from "node:fs";
import { posix, win32 } from "node:path";
import { chromium } from "@playwright/test";
import { run, runTool } from "./install.mjs";

/** Pages without the browser's own windows around them: a test costs a third. */
const HEADLESS_SHELLS = ["chromium-headless-shell", "chrome-headless-shell"];
const ON_PATH = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome", "microsoft-edge"];
const ON_MACOS = ["Google Chrome", "Chromium", "Microsoft Edge"];
const ON_WINDOWS = [
  "Google/Chrome/Application/chrome.exe",
  "Chromium/Application/chrome.exe",
  "Microsoft/Edge/Application/msedge.exe",
];

const within = (path, folders, names) =>
  names.flatMap((name) => folders.filter(Boolean).map((folder) => path.join(folder, name)));

/** Where a system keeps its browsers, the best first. */
function usualPlaces({ platform, env }) {
  if (platform === "win32") {
    return within(win32, [env.ProgramFiles, env["ProgramFiles(x86)"], env.LOCALAPPDATA], ON_WINDOWS);
  }
  const onPath = (names) => within(posix, (env.PATH ?? "").split(":"), names);
  const folders = platform === "darwin" ? ["/Applications", env.HOME && `${env.HOME}/Applications`] : [];
  const applications = ON_MACOS.map((name) => `${name}.app/Contents/MacOS/${name}`);
  return [...onPath(HEADLESS_SHELLS), ...within(posix, folders, applications), ...onPath(ON_PATH)];
}

/** The browser named by CHROMIUM, else the best one of the system. */
export const findChromium = (system = process, exists = existsSync) =>
  system.env.CHROMIUM || usualPlaces(system).find((path) => exists(path));

/** Without a path, Playwright starts the browser that it has installed itself. */
export const launchOptions = () => ({
  executablePath: findChromium(),
  args: ["--disable-gpu", "--disable-quic"],
});

function installFromDebian() {
  console.log("Installing Chromium and a Chinese font …");
  const quiet = {
    stdio: ["ignore", "ignore", "inherit"],
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  };
  const install = (browser) =>
    run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", browser, "fonts-noto-cjk"], quiet);
  run("apt-get", ["update", "-qq"], quiet);
  if (!install("chromium-headless-shell") && !findChromium()) install("chromium");
}

/** Ends the process when there is no browser and none can be had. */
export function installChromium() {
  const isSettled = process.env.CHROMIUM || HEADLESS_SHELLS.some((name) => findChromium()?.endsWith(name));
  if (!isSettled && process.getuid?.() === 0 && existsSync("/etc/debian_version")) installFromDebian();
  if (findChromium() || existsSync(chromium.executablePath())) return;
  if (runTool("playwright", ["install", "chromium"])) return;
  console.error("This needs Chrome, Edge or Chromium: install one, or name its path in CHROMIUM.");
  process.exit(1);
}
