// Runs every check: format and lint, types, unit tests, browser tests. Stops at the first that fails.
import { join } from "node:path";
import { findChromium } from "./chromium.mjs";
import { installPackages, run } from "./install.mjs";

process.chdir(join(import.meta.dirname, ".."));
installPackages();

function installChromium() {
  const packages = ["chromium", "fonts-noto-cjk"];
  const mayInstall = process.platform === "linux" && process.getuid?.() === 0;
  if (mayInstall) {
    console.log("Installing Chromium and a Chinese font …");
    const quiet = {
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    };
    run("apt-get", ["update", "-qq"], quiet);
    run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", ...packages], quiet);
  }
  if (findChromium()) return;
  console.error(
    "The browser tests need Chromium: install it, or name its path in CHROMIUM, and run npm test again.",
  );
  process.exit(1);
}

if (!findChromium()) installChromium();

const checks = [
  ["Format and lint", "npx", ["biome", "ci", "--error-on-warnings"]],
  ["Types", "npx", ["tsc"]],
  ["Unit tests", "npx", ["vitest", "run"]],
  ["Build", "npx", ["vite", "build", "--logLevel", "warn"]],
  ["Browser tests", "npx", ["playwright", "test"]],
];

for (const [name, command, args] of checks) {
  const start = Date.now();
  console.log(`\n— ${name}`);
  if (!run(command, args)) {
    console.error(`\n${name}: failed`);
    process.exit(1);
  }
  console.log(`— ${name}: ${((Date.now() - start) / 1000).toFixed(1)} s`);
}
