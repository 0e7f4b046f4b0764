/*
 * Exercises the calendar routes against a backend that is started afresh for each test and closed
 * after it, with one user entered. Requests go through `me`; `add` and `titles` reduce the answers
 * to the stored event and to the titles in the order the server lists them. The event of an
 * outside calendar is created directly instead, since the request schema would drop its
 * `external_source`.
 */
import type { CalendarEvent } from "common/tasks";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";
import { createEvents } from "./events";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;

beforeEach(() => {
  server = startBackend();
  me = server.enter("alice");
});
afterEach(() => server.close());

const add = async (title: string, start_time: string, more: object = {}): Promise<CalendarEvent> =>
  (await me("POST /calendar-events", { title, start_time, ...more })).body;
const titles = async (query = "") =>
  (await me(`GET /calendar-events${query}`)).body.map(({ title }: CalendarEvent) => title);

test("a time without a zone is the time on the server's clock, also for a day alone", async () => {
  const event = await add("例会", "2025-05-02T09:30:00", { end_time: "2025-05-02T10:30:00.000Z" });
  expect(event.start_time).toBe(new Date(2025, 4, 2, 9, 30).toISOString());
  // Sends the whole event back, as a client may, with foreign values for keys that the schema
  // strips. Only `start_time` differs among the keys that count.
  const whole = {
    ...event,
    start_time: "2025-05-03",
    external_source: "feishu",
    series_start_time: "x",
    id: 5,
  };
  const changed = (await me(`PUT /calendar-events/${event.id}`, whole)).body;
  expect(changed).toMatchObject({
    id: event.id,
    external_source: null,
    end_time: "2025-05-02T10:30:00.000Z",
  });
  expect(changed.start_time).toBe(new Date(2025, 4, 3).toISOString());
  expect((await me(`PUT /calendar-events/${event.id}`, { start_time: "明天" })).status).toBe(400);
});

test("a range holds what overlaps it and every series begun before its end", async () => {
  await add("月会", "2025-01-31T01:00:00Z", { repeat_rule: "monthly" });
  await add("跨夜", "2025-03-09T22:00:00Z", { end_time: "2025-03-10T02:00:00Z" });
  await add("全天", "2025-03-09T16:00:00Z", { all_day: true });
  await add("昨天", "2025-03-09T08:00:00Z");
  await add("以后的系列", "2025-03-12T08:00:00Z", { repeat_rule: "daily" });
  // By start, the series from January comes first, and it counts because a repeating event is not
  // tested for its end. The all-day event lasts 24 hours, until 16:00 on the 10th, and the
  // overnight one until 02:00. The event at 08:00 on the 9th has no end, so it counts as one hour
  // and is over; the daily series begins on the 12th, after the range.
  expect(await titles("?start=2025-03-10T00:00:00.000Z&end=2025-03-10T23:59:59.999Z")).toEqual([
    "月会",
    "全天",
    "跨夜",
  ]);
  expect(await titles()).toHaveLength(5);
});

test("events of an outside calendar are changed like the user's own, and stay what they are", async () => {
  const event = createEvents(server.backend).create(me.userId, {
    title: "飞书会议",
    start_time: "2025-05-02T01:00:00Z",
    external_source: "feishu",
  });
  expect(await titles()).toEqual(["飞书会议"]);
  const changed = await me(`PUT /calendar-events/${event.id}`, { title: "改", external_source: null });
  expect(changed.body).toMatchObject({ title: "改", external_source: "feishu" });
  await me(`DELETE /calendar-events/${event.id}`);
  expect(await titles()).toEqual([]);
});

test("a month comes with the days around it that its grid shows, and a week does not", async () => {
  for (const day of ["2026-01-20", "2026-01-26", "2026-03-01"]) {
    await add(day, `${day}T09:00:00`);
    await me("POST /todos", { title: day, due_date: day });
  }
  for (const [last, expected] of [
    ["2026-02-28", ["2026-01-26", "2026-03-01"]],
    ["2026-02-07", []],
  ] as const) {
    const todos = (await me(`GET /todos?start_date=2026-02-01&end_date=${last}`)).body;
    expect(todos.map(({ title }: CalendarEvent) => title).sort()).toEqual(expected);
    expect(await titles(`?start=2026-02-01T00:00:00&end=${last}T23:59:59.999`)).toEqual(expected);
  }
});
