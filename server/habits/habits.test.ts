import { DAY_MS } from "common/days";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";
import { streakOf } from "./progress";

// Wednesday, 6 May 2026.
test.each([
  ["today not yet done", "daily", 1, { "05-04": 1, "05-05": 1 }, 2],
  ["today done", "daily", 1, { "05-05": 1, "05-06": 1 }, 2],
  ["yesterday missed", "daily", 1, { "05-04": 1, "05-06": 1 }, 1],
  ["a day under its target", "daily", 2, { "05-03": 2, "05-04": 1, "05-05": 2 }, 1],
  ["a weekend between", "weekdays", 1, { "05-01": 1, "05-02": 1, "05-04": 1, "05-05": 1 }, 3],
  ["today no planned day", "custom:1,5", 1, { "05-01": 1, "05-04": 1 }, 2],
  ["the last planned day missed", "custom:1,5", 1, { "05-01": 1 }, 0],
  ["this week under way", "weekly", 2, { "04-20": 2, "04-27": 1, "05-03": 1, "05-04": 1 }, 2],
])("with %s", (_what, frequency, target_count, days, streak) => {
  const counts = Object.fromEntries(Object.entries(days).map(([day, count]) => [`2026-${day}`, count]));
  expect(streakOf({ frequency, target_count, counts }, "2026-05-06")).toBe(streak);
});

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;
let id: number;
beforeEach(async () => {
  server = startBackend(new Date(2026, 4, 6, 10));
  me = server.enter("linxia");
  id = (await me("POST /habits", { name: " 阅读 " })).body.id;
});
afterEach(() => server.close());

const toggle = async (body = {}) => (await me(`POST /habits/${id}/toggle`, body)).body.habit;

test("the figures follow a corrected day, another target and the passing of days", async () => {
  await toggle({ date: "2026-05-04", count: 2 });
  expect(await toggle()).toMatchObject({ name: "阅读", streak: 1, completed_today: true });
  expect((await toggle({ date: "2026-05-05", count: 2 })).streak).toBe(3);
  expect((await me(`PUT /habits/${id}`, { target_count: 2 })).body).toMatchObject({
    streak: 2,
    completed_today: false,
  });
  await toggle();
  server.passTime(DAY_MS);
  expect((await me("GET /habits")).body).toMatchObject([{ streak: 3, today_count: 0, target_count: 2 }]);
});

test("a week that is met gives back its latest record", async () => {
  await me(`PUT /habits/${id}`, { frequency: "weekly", target_count: 2 });
  for (const date of ["2026-05-05", "2026-05-04"]) await toggle({ date, count: 1 });
  expect(await toggle()).toMatchObject({
    today_count: 1,
    month_logs: [{ log_date: "2026-05-04", count: 1 }],
  });
});

test.each([
  ["one more", 2, { shown: false }, 3],
  ["one more, but it was done elsewhere", 3, { shown: false }, undefined],
  ["one less, but it was taken back elsewhere", 2, { shown: true }, undefined],
  ["a second one that day", 1, { count: 2, shown: 1 }, 2],
  ["a second one, again after a lost answer", 2, { count: 2, shown: 1 }, 2],
  ["a second one, but there are three", 3, { count: 2, shown: 1 }, undefined],
])("a press means what its button showed: %s", async (_what, count, press, wanted) => {
  await me(`PUT /habits/${id}`, { target_count: 3 });
  await toggle({ count });
  const { status, body } = await me(`POST /habits/${id}/toggle`, press);
  if (wanted) expect(body.habit.today_count).toBe(wanted);
  else expect({ status, body }).toMatchObject({ status: 409, body: { current: { today_count: count } } });
});

test("days outside the window, a paused habit and another user's are refused", async () => {
  const route = `POST /habits/${id}/toggle`;
  for (const body of [{ date: "2026-05-07" }, { date: "2026-04-06" }, { date: "2026-02-30" }, { count: -1 }])
    expect((await me(route, body)).status, JSON.stringify(body)).toBe(400);
  await toggle({ date: "2026-04-07", count: 1 });
  const other = server.enter("chenyu");
  for (const call of [route, `PUT /habits/${id}`, `DELETE /habits/${id}`])
    expect((await other(call, {})).status).toBe(404);

  await me(`PUT /habits/${id}`, { archived: true });
  expect((await me(route, {})).status).toBe(400);
  expect((await me("GET /habits?archived=true")).body).toMatchObject([{ month_logs: [{ count: 1 }] }]);
  expect((await me("GET /habits?archived=false")).body).toEqual([]);
});
