/*
 * Checks how events are grouped into subscriptions, in which order, and what the Feishu flag adds.
 * Results are reduced to a name followed by event ids, so one array shows both orders.
 */
import type { CalendarEvent } from "common/tasks";
import { expect, test } from "vitest";
import { groupCalendarSubscriptions } from "./subscriptions";

/**
 * The cast hides that all other fields are missing.
 */
const event = (id: number, external_source: string | null, start_time: string) =>
  ({ id, external_source, start_time }) as CalendarEvent;

const events = [
  event(1, null, "2025-05-02T01:00:00Z"),
  event(2, "team", "2025-05-03T09:30:00Z"),
  event(3, "feishu", "2025-05-04T00:00:00Z"),
  // Later on the clock, earlier as an instant.
  event(4, "team", "2025-05-03T16:00:00+08:00"),
];

const summary = (keepFeishuGroup: boolean) =>
  groupCalendarSubscriptions(events, keepFeishuGroup).map(({ name, events: found }) => [
    name,
    ...found.map(({ id }) => id),
  ]);

test("groups outside events by source and leaves the user's own out", () => {
  // 16:00+08:00 is 08:00Z, before 09:30Z, so 4 precedes 2.
  expect(summary(false)).toEqual([
    ["team", 4, 2],
    ["飞书", 3],
  ]);
});

test("a connected Feishu calendar comes first, even without events", () => {
  expect(summary(true)).toEqual([
    ["飞书", 3],
    ["team", 4, 2],
  ]);
  expect(groupCalendarSubscriptions([], true)).toEqual([{ source: "feishu", name: "飞书", events: [] }]);
});
