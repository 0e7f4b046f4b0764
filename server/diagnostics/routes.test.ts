import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { EVERYONE } from "../core/data";
import { startBackend } from "../testing";
import { CLIENT_ERROR } from "./client-errors";

/** Room for one million bytes of long texts. */
vi.mock("node:v8", async (load) => ({
  ...(await load<typeof import("node:v8")>()),
  getHeapStatistics: () => ({ heap_size_limit: 8_000_000 }),
}));

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend();
});
afterEach(() => server.close());

const report = {
  error_id: "m1-abc",
  version: "13.28.1",
  route: "/#/todos",
  name: "TypeError",
  message: "x is undefined",
  stack: "",
  component_stack: "",
  platform: "web",
  reported_at: "2026-11-06T00:00:00.000Z",
};

test("errors are kept from everyone, also from a session that is over; the oldest go", async () => {
  const user = server.enter("chenyu");
  const kept = () => server.backend.data.collection(CLIENT_ERROR).list(EVERYONE);
  for (const call of [server.client(), server.client("1.forged"), user]) {
    expect((await call("POST /client-errors", report)).status).toBe(200);
  }
  expect(kept()).toMatchObject([{ user_id: null }, { user_id: null }, { ...report, user_id: user.userId }]);
  for (let count = 0; count < 300; count++) await user("POST /client-errors", report);
  expect(kept()).toHaveLength(300);
  expect(kept()[0]?.user_id).toBe(user.userId);
});

test("reports leave the room for long texts to people", async () => {
  const send = async (stack: string, component_stack = "") =>
    (await server.client()("POST /client-errors", { ...report, stack, component_stack })).status;
  expect(await send("错".repeat(20_000))).toBe(200);
  // Each takes six bytes.
  const long = "\u0001".repeat(20_000);
  expect(await Promise.all(Array.from({ length: 5 }, () => send(long, long)))).toEqual(Array(5).fill(413));
  const { status } = await server.enter("chenyu")("POST /notes", { content: "字".repeat(300_000) });
  expect(status).toBe(200);
});
