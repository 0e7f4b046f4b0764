import { gunzipSync } from "node:zlib";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "./testing";

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
});
afterEach(() => server.close());

test("an unknown path is missing for everyone; a known one asks for the sign-in", async () => {
  const missing = { status: 404, body: { error: "请求的内容不存在" } };
  const lost = { status: 401, body: { error: "登录状态已失效，请重新登录" } };
  const user = server.enter("chenyu");
  for (const call of [server.client(), server.client("1.forged"), server.client("x"), user]) {
    expect(await call("GET /nothing/here")).toMatchObject(missing);
    expect(await call("PATCH /settings", {})).toMatchObject(missing);
    expect(await call("GET /settings")).toMatchObject(call === user ? { status: 200 } : lost);
  }
});

test("broken JSON changes nothing and says so", async () => {
  const { token } = server.enter("chenyu");
  const headers = { Authorization: `Bearer ${token}` };
  const response = await server.app.request("/api/settings", { method: "PUT", headers, body: '{"a": "1"' });
  expect([response.status, await response.json()]).toEqual([400, { error: "请求内容不是有效的 JSON" }]);
});

test("clients on this machine may call from their own origin, others may not read", async () => {
  const allowed = async (origin: string, method: string) => {
    const headers = { Origin: origin, "Access-Control-Request-Method": "PUT" };
    const response = await server.app.request("/api/settings", { method, headers });
    return response.headers.get("Access-Control-Allow-Origin");
  };
  // Refusals too, or the client would report a broken network.
  for (const method of ["OPTIONS", "GET"]) {
    for (const origin of ["http://localhost:5173", "https://app.localhost", "http://127.0.0.1:59602"]) {
      expect(await allowed(origin, method)).toBe(origin);
    }
    for (const origin of ["https://example.com", "http://localhost.example.com", "null"]) {
      expect(await allowed(origin, method)).toBeNull();
    }
  }
});

test("long answers travel compressed and are never kept by the browser", async () => {
  const user = server.enter("chenyu");
  const templates = "每周复盘 ".repeat(1000);
  await user("PUT /settings", { templates });
  const headers = { Authorization: `Bearer ${user.token}`, "Accept-Encoding": "gzip, br" };
  const response = await server.app.request("/api/settings", { headers });
  expect(response.headers.get("Cache-Control")).toBe("no-store");
  const unpacked = gunzipSync(await response.arrayBuffer());
  expect(JSON.parse(unpacked.toString())).toEqual({ templates });
});
