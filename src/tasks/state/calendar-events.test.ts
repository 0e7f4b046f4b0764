import { expect, it, vi } from "vitest";
import { sampleEvent } from "../testing";
import { seriesAfterEdit } from "./calendar-events";
import { createNetwork } from "./testing";

it("leaves alone what another device has written into the event since", async () => {
  const net = createNetwork();
  const event = { title: "看样板间", start_time: "2025-05-02T01:00:00.000Z" };
  const { body: opened } = await net.me("POST /calendar-events", event);
  const page = await net.openPage();
  await net.me(`PUT /calendar-events/${opened.id}`, { description: "手机上写的" });
  await page.saveCalendarEventFromPanel({ ...opened, title: "看新样板间" }, opened);
  expect((await net.me(`GET /calendar-events/${opened.id}`)).body).toMatchObject({
    title: "看新样板间",
    description: "手机上写的",
  });
  net.close();
});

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
  const reads = [page.readCalendarEvent(event), page.readCalendarEvent(event)];
  for (const _ of [1, 2, 3]) {
    await net.quiet();
    onTheirWay.shift()?.();
  }
  await net.quiet();
  expect(onTheirWay).toEqual([]);
  expect(await Promise.all(reads)).toMatchObject([{ title: "看样板间" }, { title: "看样板间" }]);
  net.close();
});

it.each([
  [
    "moved by 90 minutes",
    "2025-05-09T11:30:00Z",
    "2025-05-09T12:30:00Z",
    "2025-05-02T11:30:00.000Z",
    "2025-05-02T12:30:00.000Z",
  ],
  [
    "made longer",
    "2025-05-09T10:00:00Z",
    "2025-05-09T12:00:00Z",
    "2025-05-02T10:00:00.000Z",
    "2025-05-02T12:00:00.000Z",
  ],
  ["left without an end", "2025-05-10T10:00:00Z", null, "2025-05-03T10:00:00.000Z", null],
])("carries an occurrence that was %s over to its series", (_what, start, end, seriesStart, seriesEnd) => {
  const occurrence = sampleEvent({
    repeat_rule: "weekly",
    start_time: "2025-05-09T10:00:00Z",
    end_time: "2025-05-09T11:00:00Z",
    series_start_time: "2025-05-02T10:00:00Z",
  });
  const series = seriesAfterEdit(occurrence, { ...occurrence, start_time: start, end_time: end });
  expect(series).toMatchObject({ start_time: seriesStart, end_time: seriesEnd });
  expect(series).not.toHaveProperty("series_start_time");
});
