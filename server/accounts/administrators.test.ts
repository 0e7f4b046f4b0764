/*
 * Calls the routes that rooms declare for administrators without a session, as an ordinary user
 * and as an administrator.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { ROOMS } from "../app";
import { startBackend } from "../testing";

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
});
afterEach(() => server.close());

test("what a room declares for administrators answers them alone", async () => {
  // Must enter first: the first account becomes the administrator.
  const administrator = server.enter("chenyu");
  const user = server.enter("linmo");
  const routes = ROOMS.flatMap((room) => room.administrators ?? [])
    .flatMap((family) => family(server.backend).routes)
    .map(({ method, path }) => `${method} ${path.replace(":id", "987654321")}`);
  // An empty list would let the loop pass without checking anything.
  expect(routes.length).toBeGreaterThan(0);
  for (const route of routes) {
    const body = route.startsWith("GET") ? undefined : {};
    expect((await server.client()(route, body)).status, route).toBe(401);
    expect((await user(route, body)).status, route).toBe(403);
    // The invented id and empty body may still be refused for other reasons.
    expect([401, 403], route).not.toContain((await administrator(route, body)).status);
  }
});
