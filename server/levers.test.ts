/*
 * Checks the levers, routes through which a test can replace answers, move the clock and reset the
 * backend. Each test gets an app built with levers on top of a fresh backend, and call sends
 * requests straight to it without a network. The last test uses the plain app of the same server
 * instead.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { createApp } from "./app";
import { createLevers, movableClock } from "./levers";
import { startBackend } from "./testing";

let server: ReturnType<typeof startBackend>;
let app: ReturnType<typeof createApp>;
beforeEach(() => {
  server = startBackend();
  // The backend and the levers must share this one clock, or moving it would not reach the app.
  const clock = movableClock();
  const backend = { ...server.backend, clock };
  app = createApp(backend, { levers: createLevers(backend, clock) });
});
afterEach(() => server.close());

async function call(path: string, body?: unknown) {
  const method = body === undefined ? "GET" : "POST";
  const response = await app.request(path, { method, body: JSON.stringify(body) });
  return { status: response.status, body: await response.json(), headers: response.headers };
}
const credentials = { username: "chenyu", password: "password", remember: true };

test("chosen answers stand in for the real ones, as often as asked", async () => {
  const failure = { status: 503, body: { error: "忙" }, headers: { "Retry-After": "5" }, count: 2 };
  await call("/levers/answers", [{ path: "/api/ver*", method: "GET", ...failure }]);
  // The count of 2 is used up by these calls, so the third gets the real answer.
  for (const _ of [1, 2])
    expect(await call("/api/version")).toMatchObject({ status: 503, body: { error: "忙" } });
  expect((await call("/api/version")).status).toBe(200);

  // With a delay and no status, the real answer comes, only later. The check below asks for 50 ms
  // rather than 60, as timers are not exact.
  await call("/levers/answers", [{ path: "/api/version", delay: 60 }]);
  const start = performance.now();
  expect((await call("/api/version")).status).toBe(200);
  expect(performance.now() - start).toBeGreaterThan(50);
});

test("the clock moves, and a reset gives back an empty backend in the present", async () => {
  await call("/api/auth/register", { ...credentials, email: "" });
  const moved = await call("/levers/clock", { pass: 86_400_000 });
  // A day has 86,400,000 ms; the 400 seconds of slack cover the time that the calls take.
  expect(Date.parse(moved.body.now) - Date.now()).toBeGreaterThan(86_000_000);

  await call("/levers/reset", {});
  // The account went with the reset, so the same credentials fail.
  expect((await call("/api/auth/login", credentials)).status).toBe(401);
  const first = await call("/api/auth/register", { ...credentials, email: "" });
  // The role shows that this user is the first one in the emptied backend.
  expect(first.body.user.role).toBe("admin");
  expect(Date.parse(first.body.user.created_at)).toBeLessThanOrEqual(Date.now());
});

test("a backend for users has no levers", async () => {
  expect((await server.app.request("/levers/reset", { method: "POST" })).status).toBe(404);
});
