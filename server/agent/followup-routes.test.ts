import { expect, test } from "vitest";
import { startBackend } from "../testing";
import { createFollowups } from "./followups";

test("a follow-up is claimed when it is due, again after a while, and never once it is done", async () => {
  const server = startBackend(new Date("2026-05-04T08:00:00Z"));
  const me = server.enter("alice");
  const followups = createFollowups(server.backend);
  const { id } = followups.add(me.userId, { title: "问供应商", due_at: "2026-05-04T08:10:00.000Z" });
  const claim = async () => (await me("POST /ai/followups/due/claim")).body;
  const minutes = (count: number) => server.passTime(count * 60_000);

  expect(await claim()).toEqual([]);
  minutes(10);
  expect(await claim()).toEqual([{ id, title: "问供应商", note: "" }]);
  minutes(9);
  expect(await claim()).toEqual([]);
  minutes(1);
  expect(await claim()).toHaveLength(1);

  expect((await server.enter("bob")(`PUT /ai/followups/${id}/complete`)).status).toBe(404);
  expect((await me(`PUT /ai/followups/${id}/complete`)).status).toBe(200);
  minutes(60);
  expect(await claim()).toEqual([]);
  server.close();
});
