import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
});
afterEach(() => server.close());

test("administration answers administrators alone", async () => {
  const administrator = server.enter("chenyu");
  const user = server.enter("linmo");
  for (const path of ["/admin/users", "/harness/admin/audit-health", "/usage/admin/insights?days=7"]) {
    expect((await server.client()(`GET ${path}`)).status, path).toBe(401);
    expect((await user(`GET ${path}`)).status, path).toBe(403);
    expect([401, 403], path).not.toContain((await administrator(`GET ${path}`)).status);
  }
});
