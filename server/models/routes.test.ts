import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { LLMock } from "@copilotkit/aimock";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { createApp } from "../app";
import { portsOfTestHosts } from "../core/outbound";
import { startBackend } from "../testing";

const KEY = "sk-the-right-key";
const FORM = { name: "日常", api_base: "https://models.example.com/v1/", model: "m" };
const provider = new LLMock({ port: 0, auth: { apiKeys: [KEY] } });
let server: ReturnType<typeof startBackend>;
let admin: ReturnType<typeof server.enter>;
let id: string;

beforeAll(async () => {
  await provider.start();
  for (const host of ["models.example.com", "other.example.com"]) portsOfTestHosts.set(host, provider.port);
});
afterAll(() => provider.stop());
beforeEach(async () => {
  provider.reset().on({ predicate: () => true }, { content: "整理好了" });
  server = startBackend();
  admin = server.enter("admin");
  id = (await admin("POST /admin/ai-profiles", { ...FORM, api_key: KEY })).body.id;
});
afterEach(() => {
  server.close();
  vi.unstubAllEnvs();
});

const rewrite = () => admin("POST /ai/rewrite", { text: "原文", instruction: "整理" });
const status = async () => (await admin("GET /agent-workspace/status")).body;

test("the active profile answers, and one that is switched off is a failure, not the script", async () => {
  expect((await rewrite()).status).toBe(503);
  await admin(`POST /admin/ai-profiles/${id}/activate`);
  expect((await rewrite()).body).toEqual({ text: "整理好了" });
  // Everyday answers must fit in when nobody has chosen a limit.
  expect(provider.getLastRequest()?.body).toMatchObject({ max_tokens: 8000 });
  expect((await admin(`DELETE /admin/ai-profiles/${id}`)).status).toBe(409);

  await admin(`PUT /admin/ai-profiles/${id}`, { ...FORM, enabled: false });
  expect([(await rewrite()).status, await status()]).toMatchObject([503, { ready: false, model: "m" }]);
});

test("a key is never shown, never stored in the clear, and never sent to another address", async () => {
  const { folder } = server.backend;
  const files = readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isFile());
  expect(files.filter(({ name }) => readFileSync(join(folder, name)).includes(KEY))).toEqual([]);
  expect(JSON.stringify((await admin("GET /admin/ai-profiles")).body)).not.toMatch(/sk-|sealed/);

  const elsewhere = { ...FORM, profile_id: id, api_base: "https://other.example.com/v1" };
  for (const route of [
    "POST /admin/ai-config/test",
    "POST /admin/ai-models/discover",
    `PUT /admin/ai-profiles/${id}`,
  ])
    expect((await admin(route, elsewhere)).body, route).toEqual({ error: "请填写此连接的 API Key。" });
  expect(provider.getRequests()).toEqual([]);
  expect((await admin("POST /admin/ai-config/test", { ...FORM, profile_id: id })).body.success).toBe(true);
});

test("a key that the provider refuses signs nobody out", async () => {
  const wrong = { ...FORM, api_key: "sk-wrong" };
  expect(await admin("POST /admin/ai-config/test", wrong)).toMatchObject({
    status: 200,
    body: { success: false, message: expect.stringContaining("API Key") },
  });
  expect((await admin("POST /admin/ai-models/discover", wrong)).status).toBe(502);
});

test.each([2000, 8000])(
  "a connection passes its test when the model has only thought so far: %i tokens, where 4000 are free",
  async (max_tokens) => {
    const refusal = { error: { message: "maximum context length is 4096 tokens" }, status: 400 };
    const thought = { content: "", reasoning: "用户要我只说一个字", finishReason: "length" };
    provider
      .clearFixtures()
      .on({ predicate: (request) => (request.max_tokens ?? 0) > 4000 }, refusal)
      .on({ predicate: () => true }, thought);
    const { body } = await admin("POST /admin/ai-config/test", { ...FORM, api_key: KEY, max_tokens });
    expect(body).toEqual({ success: true, message: "连接成功" });
  },
);

test("after a start with another secret the key must be typed again", async () => {
  await admin(`POST /admin/ai-profiles/${id}/activate`);
  vi.stubEnv("SECRET_KEY", "another");
  const restarted = createApp(server.backend);
  const headers = { Authorization: `Bearer ${admin.token}` };
  const read = async (path: string) => (await restarted.request(`/api${path}`, { headers })).json();
  expect((await read("/admin/ai-profiles")).profiles).toMatchObject([{ credential_recovery_required: true }]);
  expect(await read("/agent-workspace/status")).toMatchObject({
    ready: false,
    reason: "credential_unavailable",
  });
});

test("the environment's model holds over every profile", async () => {
  vi.stubEnv("AI_API_BASE", `${provider.url}/v1`).stubEnv("AI_MODEL", "local");
  expect((await admin(`POST /admin/ai-profiles/${id}/activate`)).status).toBe(409);
  expect([(await admin("GET /admin/ai-profiles")).body.source, (await status()).model]).toEqual([
    "environment",
    "local",
  ]);
});

test.each([
  { api_base: "http://models.example.com/v1" },
  { api_base: "https://192.168.0.1/v1" },
  { api_base: "https://user:word@models.example.com" },
  { temperature: 2.1 },
  { max_tokens: 0 },
  { api_key: "sk-a\nX-Header: b" },
])("%j is refused", async (fields) => {
  expect((await admin("POST /admin/ai-profiles", { ...FORM, api_key: KEY, ...fields })).status).toBe(400);
});
