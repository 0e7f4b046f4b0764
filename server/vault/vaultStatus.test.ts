/*
 * Asks the backend for the vault's status while a small local HTTP server plays the vault. The
 * address and the registration mode come from stubbed environment variables, which are read at
 * each request, so one backend serves all the tests.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, afterEach, expect, test, vi } from "vitest";
import { startBackend } from "../testing";

const server = startBackend();
const me = server.enter("alice");
/** Answers with the status that its path names, and without one never. */
const vault = createServer(({ url = "" }, response) => {
  if (url !== "/") response.writeHead(Number(url.slice(1))).end();
}).listen(0, "127.0.0.1");
// Port 0 lets the system choose, and the port is known only once the server listens.
await once(vault, "listening");
const origin = `http://127.0.0.1:${(vault.address() as AddressInfo).port}`;

afterEach(() => vi.unstubAllEnvs());
afterAll(() => {
  vault.close().closeAllConnections();
  server.close();
});

function statusWith(url: string, registration = "") {
  vi.stubEnv("VAULT_URL", url);
  vi.stubEnv("VAULT_REGISTRATION", registration);
  return me("GET /passwords/status");
}

// Any status below 500 counts as up, so a 302 does. The silent vault is given up after three
// seconds. Modes other than "direct" and "email" become "closed".
test.each([
  ["not set", "", "email", false, "closed"],
  ["up", `${origin}/200`, "direct", true, "direct"],
  ["redirecting", `${origin}/302`, "anything", true, "closed"],
  ["down behind its proxy", `${origin}/502`, "email", false, "email"],
  ["silent", `${origin}/`, "", false, "closed"],
])("the status of a vault that is %s", async (_, url, registration, available, registrationMode) => {
  expect((await statusWith(url, registration)).body).toEqual({ available, url, registrationMode });
});

// The first has the host of the test request itself, the second that of PUBLIC_URL. The third
// parses but is not http, and the last has no scheme.
test.each([
  ["http://localhost/vault", "同源"],
  ["https://work.example.com/vault", "同源"],
  ["javascript:alert(1)", "完整"],
  ["vault.example.com", "完整"],
])("%s is never offered as the vault", async (url, reason) => {
  vi.stubEnv("PUBLIC_URL", "https://work.example.com");
  expect(await statusWith(url)).toMatchObject({
    status: 409,
    body: { error: expect.stringContaining(reason) },
  });
});

test("our own origin is also refused behind a proxy that rewrites the host", async () => {
  // PUBLIC_URL is not stubbed here, so it is the Referer that shows the origin to be ours.
  vi.stubEnv("VAULT_URL", "https://work.example.com/vault");
  const headers = { Authorization: `Bearer ${me.token}`, Referer: "https://work.example.com/" };
  expect((await server.app.request("/api/passwords/status", { headers })).status).toBe(409);
});
