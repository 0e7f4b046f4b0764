import { expect, it, vi } from "vitest";
import { seriesOf } from "@/core/calendar/seriesOf";
import { sampleEvent } from "../testing";
import { occurrenceOf } from "./calendar-events";
import { createNetwork } from "./testing";

it("answers two questions that overlap, and asks no more", async () => {
  const net = createNetwork();
  const { body: event } = await net.me("POST /calendar-events", {
    title: "看样板间",
    start_time: "2025-05-02T01:00:00.000Z",
  });
  const page = await net.openPage();
  const onTheirWay: (() => void)[] = [];
  const answer = fetch;
  vi.stubGlobal("fetch", async (...request: Parameters<typeof fetch>) => {
    const response = await answer(...request);
    await new Promise<void>((arrive) => onTheirWay.push(arrive));
    return response;
  });
  const reads = [page.readCalendarEvent(event.id), page.readCalendarEvent(event.id)];
  for (const _ of [1, 2, 3]) {
    await net.quiet();
    onTheirWay.shift()?.();
  }
  await net.quiet();
  expect(onTheirWay).toEqual([]);
  expect(await Promise.all(reads)).toMatchObject([{ title: "看样板间" }, { title: "看样板间" }]);
  net.close();
});

it("goes on showing the same occurrence of a series that was moved", () => {
  const occurrence = sampleEvent({
    repeat_rule: "weekly",
    start_time: "2025-05-09T10:00:00.000Z",
    end_time: "2025-05-09T11:00:00.000Z",
    series_start_time: "2025-05-02T10:00:00.000Z",
  });
  const series = seriesOf(occurrence);
  expect(series).toMatchObject({
    start_time: "2025-05-02T10:00:00.000Z",
    end_time: "2025-05-02T11:00:00.000Z",
  });
  const later = { start_time: "2025-05-02T11:30:00.000Z", end_time: "2025-05-02T13:00:00.000Z" };
  expect(occurrenceOf({ ...series, ...later }, occurrence)).toMatchObject({
    start_time: "2025-05-09T11:30:00.000Z",
    end_time: "2025-05-09T13:00:00.000Z",
    series_start_time: "2025-05-02T11:30:00.000Z",
  });
  const single = { ...series, repeat_rule: null };
  expect(occurrenceOf(single, occurrence)).toBe(single);
});

it("shows an occurrence at the time of its series, whatever changes of clocks lie between them", () => {
  vi.stubEnv("TZ", "Europe/Berlin");
  const at = (clock: string) => new Date(clock).toISOString();
  const lessons = { repeat_rule: "weekly", series_start_time: at("2026-03-23T09:00") } as const;
  const occurrence = sampleEvent({ ...lessons, start_time: at("2026-03-30T09:00") });
  const moved = sampleEvent({
    repeat_rule: "weekly",
    start_time: at("2026-03-21T09:00"),
    end_time: at("2026-03-21T10:00"),
  });
  expect(occurrenceOf(moved, occurrence)).toMatchObject({
    start_time: at("2026-03-28T09:00"),
    end_time: at("2026-03-28T10:00"),
  });
  vi.unstubAllEnvs();
});
