import { afterAll, expect, test } from "vitest";
import { createApp } from "../app";
import { startBackend } from "../testing";
import { BadPublicUrl } from "./strangers";

const server = startBackend();
afterAll(() => server.close());
const app = createApp(server.backend, { publicUrl: "https://work.example.com/" });

const LOCAL = "127.0.0.1:3001";
const reachedAt = (localAddress: string) => ({ incoming: { socket: { localAddress } } });

test("a form on another site cannot register", async () => {
  const body = JSON.stringify({ username: "stranger", password: "password" });
  const headers = { Origin: "https://evil.example", "Content-Type": "text/plain" };
  expect((await app.request("/api/auth/register", { method: "POST", headers, body })).status).toBe(403);
  expect((await server.client()("POST /auth/login", JSON.parse(body))).status).toBe(401);
});

test.each<[host: string, origin: string | undefined, address: string, status: number]>([
  [LOCAL, undefined, "127.0.0.1", 200],
  [LOCAL, "http://127.0.0.1:3001", "127.0.0.1", 200],
  [LOCAL, "http://localhost:5173", "127.0.0.1", 200],
  [LOCAL, "null", "127.0.0.1", 403],
  [LOCAL, "http://localhost.evil.example", "127.0.0.1", 403],
  // A proxy may pass the name on or put its own target there.
  ["work.example.com", "https://work.example.com", "127.0.0.1", 200],
  [LOCAL, "https://work.example.com", "127.0.0.1", 200],
  ["admin.work.example.com", "https://admin.work.example.com", "127.0.0.1", 200],
  ["work.example.com", "https://localhost", "127.0.0.1", 200],
  ["work.example.com", "http://work.example.com", "127.0.0.1", 403],
  ["nas.lan:3001", "http://nas.lan:3001", "192.168.1.5", 200],
  ["nas.lan:3001", "http://nas.lan:8080", "192.168.1.5", 403],
])("a write to %s from %s, arriving at %s: %i", async (host, origin, address, status) => {
  const init = { method: "POST", headers: origin ? { Origin: origin } : undefined };
  expect((await app.request(`http://${host}/api/auth/logout`, init, reachedAt(address))).status).toBe(status);
});

test.each([
  ["app.localhost:3001", "127.0.0.1", 200],
  ["[::1]:3001", "::1", 200],
  ["0.0.0.0:3001", "127.0.0.1", 200],
  ["evil.example:3001", "127.0.0.1", 403],
  ["evil.example:3001", "::ffff:127.0.0.1", 403],
  ["127.0.0.1.evil.example", "::1", 403],
])("a read under the name %s, arriving at %s: %i", async (host, address, status) => {
  const init = { headers: { Origin: "https://evil.example" } };
  expect((await app.request(`http://${host}/api/version`, init, reachedAt(address))).status).toBe(status);
});

test.each([
  ["http://work.example.com", "https://work.example.com", "请把 PUBLIC_URL 设置为 https://work.example.com"],
  ["http://work.example.com", "https://admin.work.example.com", "设置为 https://work.example.com"],
  ["https://work.example.com", "https://work.example.com:8443", "设置为 https://work.example.com:8443"],
  [
    "https://work.example.com",
    "http://work.example.com",
    "请改用 https://work.example.com，或把 PUBLIC_URL 设置为 http://work.example.com",
  ],
  [undefined, "https://work.example.com", "设置为 https://work.example.com"],
  [undefined, "null", "请在 PUBLIC_URL 中设置它"],
])("with PUBLIC_URL %s a page at %s is told: %s", async (publicUrl, origin, advice) => {
  const init = { method: "POST", headers: { Origin: origin } };
  const answer = await createApp(server.backend, { publicUrl }).request(
    `http://${LOCAL}/api/auth/logout`,
    init,
  );
  expect((await answer.json()).error).toMatch(new RegExp(`${advice}$`));
});

test("a public address without its scheme is not taken", () => {
  for (const publicUrl of ["example.com", "example.com:8443"]) {
    expect(() => createApp(server.backend, { publicUrl })).toThrow(BadPublicUrl);
  }
});
