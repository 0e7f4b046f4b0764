import { spawnSync } from "node:child_process";
import { once } from "node:events";
import { connect } from "node:net";
import { expect, test, vi } from "vitest";
import { Backend } from "../tests/support/backend";
import { register } from "../tests/support/test";

test("a killed backend still has every change that it answered", async () => {
  const backend = new Backend();
  try {
    await backend.start();
    const account = await register(backend);
    const answered: string[] = [];
    const writes = Array.from({ length: 400 }, async (_, index) => {
      await backend.call(account, "/settings", { [`key${index}`]: "值" }, "PUT");
      answered.push(`key${index}`);
      if (answered.length === 150) await backend.stop("SIGKILL");
    });
    await Promise.allSettled(writes);
    expect(answered.length).toBeLessThan(400);

    await backend.start();
    const kept = await backend.call<Record<string, string>>(account, "/settings");
    expect(answered.filter((key) => kept[key] !== "值")).toEqual([]);
  } finally {
    await backend.remove();
  }
});

test("of many requests in one piece none is answered", async () => {
  const backend = new Backend();
  try {
    await backend.start();
    const flood = connect(Number(new URL(backend.origin).port), "127.0.0.1").on("error", () => {});
    const heard: Buffer[] = [];
    flood.on("data", (piece) => heard.push(piece));
    flood.write("GET /api/none HTTP/1.1\r\nHost: localhost\r\n\r\n".repeat(1000));
    await new Promise((resolve) => flood.once("close", resolve));
    expect(heard).toEqual([]);
  } finally {
    await backend.remove();
  }
});

test("of a request with hundreds of header lines only the first are taken", async () => {
  const backend = new Backend();
  try {
    await backend.start();
    const { token } = await register(backend);
    for (const [lines, status] of [
      [80, /^HTTP\/1.1 200/],
      [200, /^HTTP\/1.1 4(01|31)/],
    ] as const) {
      const client = connect(Number(new URL(backend.origin).port), "127.0.0.1");
      const head = `Host: localhost\r\n${"a: 1\r\n".repeat(lines)}Authorization: Bearer ${token}\r\n`;
      client.write(`GET /api/settings HTTP/1.1\r\n${head}Connection: close\r\n\r\n`);
      const [answer] = await once(client, "data");
      expect(String(answer)).toMatch(status);
    }
  } finally {
    await backend.remove();
  }
});

/** Starts a server that the system refuses a port, so that it ends at once. */
function startRefused(code: string, env: NodeJS.ProcessEnv, before = "") {
  // Which ports are refused depends on the machine.
  const refuse = `import { Server } from "node:net";
    const error = Object.assign(new Error("listen"), { code: "${code}", syscall: "listen" });
    Server.prototype.listen = function () { setImmediate(() => this.emit("error", error)); };`;
  const preload = `data:text/javascript,${encodeURIComponent(refuse + before)}`;
  const args = ["--import", "tsx", "--import", preload, "server/index.ts"];
  return spawnSync(process.execPath, args, {
    env: { ...process.env, PORT: "4000", ...env },
    encoding: "utf8",
  });
}

test.each([
  ["EADDRINUSE", "Port 4000 is in use: "],
  ["EACCES", "The system allows no server on port 4000: "],
])("a port that is refused with %s leads to the setting", (code, told) => {
  const { status, stderr } = startRefused(code, {});
  expect([status, stderr]).toEqual([1, expect.stringMatching(`^${told}.*name another one in PORT`)]);
});

const ASSUMED = /^The machine is in UTC, .* Asia\/Shanghai: name another zone in TZ\.\n8$/;

test.each([
  ["no TZ", undefined, "UTC", ASSUMED],
  ["an empty TZ", "", "Etc/Unknown", ASSUMED],
  ["UTC as its TZ", "UTC", "UTC", /^0$/],
  ["another TZ", "Asia/Tokyo", "Asia/Tokyo", /^9$/],
  ["no TZ on a machine in another zone", undefined, "Europe/London", /^\d+$/],
])("with %s, the server says when it chooses the zone", (_, TZ, machine, told) => {
  const before = `
    Intl.DateTimeFormat = () => ({ resolvedOptions: () => ({ timeZone: "${machine}" }) });
    process.on("exit", () => process.stdout.write(String(new Date(0).getHours())));`;
  expect(startRefused("EACCES", { TZ }, before).stdout).toMatch(told);
});

test("while developing, the sources are served and nothing that lies beside them, as the data folder does", async () => {
  vi.stubEnv("TEST_CLIENT", "dev");
  const backend = new Backend();
  try {
    await backend.start();
    const paths = ["/common/days.ts", "/icons/tavi.svg", "/README.md"];
    const answers = await Promise.all(paths.map((path) => fetch(backend.origin + path)));
    expect(answers.map(({ status }) => status)).toEqual([200, 200, 403]);
    await backend.stop();
  } finally {
    vi.unstubAllEnvs();
    await backend.remove();
  }
});
