// The mail server that the mail engine is tested and measured against: finding it, installing it.
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { run } from "./install.mjs";

const PLACES = ["/usr/sbin/dovecot", "/usr/local/sbin/dovecot"];

const versionOf = (path) => spawnSync(path, ["--version"], { encoding: "utf8" }).stdout ?? "";

/** Its path, or why there is none to use. Other versions read other settings. */
export function findDovecot() {
  const path = PLACES.find((place) => existsSync(place));
  if (!path) return { missing: "Dovecot is not installed" };
  if (!versionOf(path).startsWith("2.3")) return { missing: "they need Dovecot 2.3" };
  if (spawnSync("openssl", ["version"]).status !== 0) return { missing: "they need openssl" };
  return { path };
}

/** Says in one line when it can't be had; where CI is set, that ends the process. */
export function installDovecot() {
  const isInstalled = PLACES.some((place) => existsSync(place));
  if (!isInstalled && process.getuid?.() === 0 && existsSync("/etc/debian_version")) {
    console.log("Installing Dovecot …");
    const quiet = {
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    };
    run("apt-get", ["update", "-qq"], quiet);
    run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", "dovecot-imapd", "openssl"], quiet);
  }
  const { missing } = findDovecot();
  if (!missing) return;
  if (!process.env.CI) return console.log(`The runs against a real mail server are skipped: ${missing}.`);
  console.error(`CI never skips the runs against a real mail server, but ${missing}.`);
  process.exit(1);
}
