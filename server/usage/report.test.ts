/*
 * Reads usage reports over HTTP from a test backend whose clock stands at 02:00 UTC on 10 March
 * 2026. Deeds are written straight into a user's history, past the route and its checks, so the
 * tests follow stored events through tallies and days to the figures. Each test has a fresh
 * backend and a first user who is already recording.
 */
import { DAY_MS } from "common/days";
import type { UsageEvent, UsageReport } from "common/usage";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";
import { createUsage } from "./history";
import { periodOf } from "./periodOf";

let server: ReturnType<typeof startBackend>;
type User = ReturnType<typeof server.enter>;
let me: User;
beforeEach(async () => {
  server = startBackend(new Date("2026-03-10T02:00:00Z"));
  me = await recording("chenyu");
});
afterEach(() => server.close());

async function recording(name: string) {
  const user = server.enter(name);
  await user("PUT /usage/settings", { enabled: true });
  return user;
}

/** Each deed is "notes view", "notes click" or "notes 15" for active seconds; they follow a second apart. */
function record({ userId }: User, from: string, deeds: string[]) {
  const events = deeds.map((deed, index): UsageEvent => {
    const [module = "", what] = deed.split(" ");
    // The moment is also the event's id, and an id counts once, so two calls for one user must not
    // cover the same seconds.
    const occurred_at = new Date(Date.parse(from) + index * 1000).toISOString();
    const event = { id: occurred_at, module, occurred_at };
    if (what === "view" || what === "click") return { ...event, action: what };
    return { ...event, action: "active", duration_seconds: Number(what) };
  });
  createUsage(server.backend).keep(userId, events);
}

const reportOf = async (user: User, zone = "Asia/Shanghai", path = "insights"): Promise<UsageReport> =>
  (await user(`GET /usage/${path}?days=7&time_zone=${encodeURIComponent(zone)}`)).body;

// The clock shows the 10th in Shanghai but still 22:00 on the 9th in New York, hence the different
// last days. Kathmandu is 5:45 ahead of UTC, so 18:15 UTC is its midnight. Seven days up to the
// 10th begin in Shanghai at 16:00 UTC on the 3rd; the last visit is a second too early and falls
// in no day.
test.each([
  ["Asia/Shanghai", "2026-03-09T23:00:00Z", "2026-03-10", "2026-03-10"],
  ["UTC", "2026-03-09T23:00:00Z", "2026-03-09", "2026-03-10"],
  ["Asia/Kathmandu", "2026-03-09T18:14:59Z", "2026-03-09", "2026-03-10"],
  ["Asia/Kathmandu", "2026-03-09T18:15:00Z", "2026-03-10", "2026-03-10"],
  // The clocks went forward on the 8th.
  ["America/New_York", "2026-03-08T04:30:00Z", "2026-03-07", "2026-03-09"],
  ["America/New_York", "2026-03-09T04:30:00Z", "2026-03-09", "2026-03-09"],
  ["Asia/Shanghai", "2026-03-03T16:00:00Z", "2026-03-04", "2026-03-10"],
  ["Asia/Shanghai", "2026-03-03T15:59:59Z", undefined, "2026-03-10"],
])("in %s a visit at %s counts for %s", async (zone, moment, day, today) => {
  record(me, moment, ["notes view"]);
  const { days, daily, end_date, summary } = await reportOf(me, zone);
  expect([days, daily.length, end_date]).toEqual([7, 7, today]);
  expect(daily.find(({ visits }) => visits === 1)?.date).toBe(day);
  expect(summary.visits).toBe(day ? 1 : 0);
});

// Berlin sets its clocks back on 25 October 2026, which makes 25 hours. Havana goes from midnight
// straight to 01:00 on 8 March, so that day starts at 01:00 and has 23.
test("a day is as long as the zone's clocks make it, also where its midnight is skipped", () => {
  const hoursOf = (zone: string, now: string) =>
    periodOf(3, zone, new Date(now)).days.map(({ start, end }) => (24 * (end - start)) / DAY_MS);
  expect(hoursOf("Europe/Berlin", "2026-10-26T12:00:00Z")).toEqual([24, 25, 24]);
  expect(hoursOf("America/Havana", "2026-03-09T12:00:00Z")).toEqual([24, 23, 24]);
});

test.each(["days=8&time_zone=UTC", "days=7&time_zone=Mars/Base", "days=7"])("refuses %s", async (query) => {
  expect((await me(`GET /usage/insights?${query}`)).status).toBe(400);
});

test("the figures follow the use; shares go by time, and by visits and clicks while there is none", async () => {
  const shares = async () => (await reportOf(me)).modules.map((one) => [one.label, one.share_percent]);
  // One visit and two clicks weigh 3. The visit under an unknown key then weighs 1 for 其他, hence
  // 75 and 25.
  record(me, "2026-03-10T01:10:00Z", ["todos view", "todos click", "todos click"]);
  expect(await shares()).toEqual([["待办清单", 100]]);
  // From another device, and late.
  record(me, "2026-03-10T01:05:00Z", ["__proto__ view"]);
  expect(await shares()).toEqual([
    ["待办清单", 75],
    ["其他", 25],
  ]);

  record(me, "2026-03-08T01:00:00Z", ["notes view", "notes 15", "notes view", "notes 15", "todos view"]);
  record(me, "2026-03-10T01:20:00Z", ["todos 12"]);
  expect(await shares()).toEqual([
    ["随手记", 71.4],
    ["待办清单", 28.6],
    ["其他", 0],
  ]);
  const report = await reportOf(me);
  expect(report.summary).toEqual({
    active_days: 2,
    visits: 5,
    actions: 2,
    active_minutes: 0.7,
    module_switches: 3,
    service_operations: 0,
    recorded_since: "2026-03-08T01:00:00.000Z",
  });
  expect([report.scope, report.insights]).toEqual([undefined, []]);
});

test("insights come with the third day, and quote their figures", async () => {
  // A round opens two modules and is active for 48 seconds. Sixty rounds make 120 views with 119
  // switches in 48 minutes, or 148.75 an hour; notes have 45 of the 48 minutes, 93.75%.
  const round = ["notes view", "notes 15", "notes 15", "notes 15", "mail view", "mail 3"];
  const deeds = Array.from({ length: 20 }, () => round).flat();
  for (const day of ["08", "09"]) record(me, `2026-03-${day}T01:00:00Z`, deeds);
  expect((await reportOf(me)).insights).toEqual([]);
  record(me, "2026-03-10T01:00:00Z", deeds);
  expect((await reportOf(me)).insights.map(({ kind, evidence }) => [kind, evidence])).toEqual([
    ["improve", "48 分钟内切换了 119 次，约每小时 149 次。"],
    ["strength", "活跃 45 分钟，占全部活跃时长的 93.8%。"],
    ["observe", "60 次访问合计活跃 3 分钟。"],
  ]);
});

test("successful writes count while recording is on, and go with the rest", async () => {
  await me("POST /notes", { content: "一" });
  await me("POST /todos", { title: "二" });
  await me("POST /todo-lists", { name: "三" });
  expect((await me("POST /todos", {})).status).toBe(400);
  for (const uncounted of ["GET /todos", "POST /ai/followups/due/claim"]) {
    expect((await me(uncounted)).status).toBe(200);
  }
  expect((await me("POST /anniversaries/reminders/check", { today: "2026-03-10" })).status).toBe(200);
  await me("PUT /usage/settings", { enabled: false });
  await me("POST /notes", { content: "四" });

  const { modules, daily } = await reportOf(me);
  // Operations have no weight in the shares, so the modules stay in the order in which the history
  // first names them.
  expect(modules.map((one) => `${one.module} ${one.service_operations}`)).toEqual(["notes 1", "todos 2"]);
  expect(daily.at(-1)?.service_operations).toBe(3);
  await me("DELETE /usage/events");
  expect((await reportOf(me)).modules).toEqual([]);
});

test("the aggregate report counts each user's own switches, and names nobody", async () => {
  const [paused, earlier] = [await recording("linxia"), await recording("zhouzhou")];
  await recording("idle");
  record(me, "2026-03-10T01:00:00Z", ["notes view", "notes view", "todos view"]);
  record(paused, "2026-03-10T01:00:00.500Z", ["mail view", "mail view"]);
  record(earlier, "2026-02-01T01:00:00Z", ["mail view"]);
  await paused("PUT /usage/settings", { enabled: false });

  // `paused` no longer records but was active; `earlier` has a history, but none of it within the
  // seven days; the idle user records and has no history. That makes three, two and three.
  const report = await reportOf(me, "UTC", "admin/insights");
  expect(report).toMatchObject({
    scope: "aggregate",
    summary: { visits: 5, module_switches: 1, active_users: 2, recording_users: 3, recorded_users: 3 },
  });
  expect(JSON.stringify(report)).not.toMatch(/chenyu|linxia|user_id|recorded_since/);
  expect((await reportOf(paused)).summary.visits).toBe(2);
});
