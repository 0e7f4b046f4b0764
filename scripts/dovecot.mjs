// The mail server that the mail engine is tested and measured against: finding it, installing it.
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { run } from "./install.mjs";

const PLACES = ["/usr/sbin/dovecot", "/usr/local/sbin/dovecot"];

const outputOf = (command, ...args) => spawnSync(command, args, { encoding: "utf8" }).stdout ?? "";

/** Its path, or why there is none to use. Other versions read other settings. */
export function findDovecot() {
  const path = PLACES.find((place) => existsSync(place));
  if (!path) return { missing: "Dovecot 2.3 is not installed" };
  if (!outputOf(path, "--version").startsWith("2.3")) return { missing: "they need Dovecot 2.3" };
  if (spawnSync("openssl", ["version"]).status !== 0) return { missing: "they need openssl" };
  return { path };
}

function installFromDebian() {
  const quiet = {
    stdio: ["ignore", "ignore", "inherit"],
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  };
  run("apt-get", ["update", "-qq"], quiet);
  // Newer systems offer one that would be installed for nothing.
  if (!/^Version: \d+:2\.3\./m.test(outputOf("apt-cache", "show", "--no-all-versions", "dovecot-imapd")))
    return;
  console.log("Installing Dovecot …");
  run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", "dovecot-imapd", "openssl"], quiet);
  // The package starts a server that is open to the network. The tests start their own, on loopback.
  outputOf("systemctl", "disable", "--now", "dovecot");
}

/** Says in one line when it can't be had; where CI is set, that ends the process. */
export function installDovecot() {
  const isInstalled = PLACES.some((place) => existsSync(place));
  if (!isInstalled && process.getuid?.() === 0 && existsSync("/etc/debian_version")) installFromDebian();
  const { missing } = findDovecot();
  if (!missing) return;
  if (!process.env.CI) return console.log(`The runs against a real mail server are skipped: ${missing}.`);
  console.error(`CI never skips the runs against a real mail server, but ${missing}.`);
  process.exit(1);
}
