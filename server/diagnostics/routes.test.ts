import { afterEach, beforeEach, expect, test } from "vitest";
import { EVERYONE } from "../core/data";
import { startBackend } from "../testing";
import { CLIENT_ERROR } from "./client-errors";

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
