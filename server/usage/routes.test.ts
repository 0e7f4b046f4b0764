/*
 * Shows over HTTP and on the store itself which usage events are taken in, how long they stay and
 * which are refused. The clock starts two seconds before ten, so an event at 10:00:00 is slightly
 * ahead of the server and still has to be kept.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";
import { createUsage } from "./history";

let server: ReturnType<typeof startBackend>;
beforeEach(() => {
  server = startBackend(new Date("2026-03-02T09:59:58Z"));
});
afterEach(() => server.close());

const view = (id: string, occurred_at = "2026-03-02T09:59:50Z") => ({
  id,
  module: "notes",
  action: "view",
  occurred_at,
});
/**
 * Built anew on the same backend, so it sees what the routes have stored.
 */
const idsOf = (user: number) =>
  createUsage(server.backend)
    .eventsOf(user)
    .map(({ id }) => id);

test("events count once, under the user's own present generation, while recording is on", async () => {
  const user = server.enter("chenyu");
  const other = server.enter("linmo");
  const { generation } = (await user("GET /usage/settings")).body;
  const batch = (events: object[], changes = {}) => ({
    user_id: user.userId,
    generation,
    events,
    ...changes,
  });

  expect(await user("POST /usage/events", batch([view("early")]))).toMatchObject({
    status: 200,
    body: { settings: { enabled: false, generation } },
  });
  await user("PUT /usage/settings", { enabled: true });
  await user("POST /usage/events", batch([view("a"), view("b")]));
  await user("POST /usage/events", batch([view("b"), view("c", "2026-03-02T10:00:00Z")]));
  // This batch and the next are answered like the others, but a stale generation or another user's
  // id keeps their events out.
  await user("POST /usage/events", batch([view("stale")], { generation: generation - 1 }));
  await user("POST /usage/events", batch([view("foreign")], { user_id: other.userId }));
  expect(idsOf(user.userId)).toEqual(["a", "b", "c"]);

  const cleared = await user("DELETE /usage/events");
  expect(cleared.body).toMatchObject({ enabled: true, generation: generation + 1 });
  // Clearing has raised the generation, so a batch that a client gathered before it cannot bring
  // events back.
  const late = await user("POST /usage/events", batch([view("late")]));
  expect(late.body).toEqual({ settings: { enabled: true, generation: generation + 1 } });
  expect(idsOf(user.userId)).toEqual([]);
});

test("events are kept for as long as the settings say", () => {
  const usage = createUsage(server.backend);
  const at = (id: string, time = server.backend.clock.now().toISOString()) =>
    ({ ...view(id, time), action: "view" }) as const;
  usage.keep(1, [at("old"), at("wrong clock", "2031-01-01T00:00:00Z")]);
  expect(idsOf(1)).toEqual(["old"]);
  // One day more than the retention: the old event goes, and one that is only two seconds younger
  // is no longer taken in.
  server.passTime((usage.settingsOf(1).retention_days + 1) * 86_400_000);
  usage.keep(1, [at("too late", "2026-03-02T10:00:00Z"), at("new")]);
  expect(idsOf(1)).toEqual(["new"]);
});

// A duration must come with "active" and with nothing else, and be at most 15 seconds. Recording
// is still off here: the body is checked before the settings are.
test.each([
  [{ ...view("a"), action: "active" }],
  [{ ...view("a"), duration_seconds: 5 }],
  [{ ...view("a"), action: "active", duration_seconds: 16 }],
  [{ ...view("a"), occurred_at: "yesterday" }],
])("refuses the event %o", async (event) => {
  const user = server.enter("chenyu");
  const answer = await user("POST /usage/events", { user_id: user.userId, generation: 1, events: [event] });
  expect(answer.status).toBe(400);
});
