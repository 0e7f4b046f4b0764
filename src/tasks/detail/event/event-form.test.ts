/*
 * Checks how an event's times move and which fields a form sends. Times in the form are plain
 * clock texts, so the expected values depend on a time zone only where they become moments for the
 * server.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { sampleEvent } from "../../testing";
import { eventChanges, eventFormOf, moveEvent } from "./event-form";

const meeting = { start: "2025-05-02 09:00", end: "2025-05-02 10:00" };

test.each([
  ["to a later day", { day: "2025-05-05" }, "2025-05-05 09:00", "2025-05-05 10:00"],
  ["to an earlier day", { day: "2025-04-30" }, "2025-04-30 09:00", "2025-04-30 10:00"],
  ["to an earlier time: it gets longer", { clock: "08:30" }, "2025-05-02 08:30", "2025-05-02 10:00"],
  ["past its end: it keeps its length", { clock: "14:00" }, "2025-05-02 14:00", "2025-05-02 15:00"],
])("moving an event %s", (_, change, start, end) => {
  expect(moveEvent(meeting, change)).toEqual({ start, end });
});

test("only what was changed is sent, and a start on the user's clock with its zone", () => {
  // In Shanghai 01:30Z reads 09:30. Moved to 2 May it stays 09:30 and goes out as 01:30Z.
  vi.stubEnv("TZ", "Asia/Shanghai");
  onTestFinished(() => void vi.unstubAllEnvs());
  const event = sampleEvent({ start_time: "2025-05-05T01:30:00.000Z", end_time: null });
  const form = eventFormOf(event);
  expect(eventChanges(form, event)).toEqual({});
  expect(eventChanges({ ...form, ...moveEvent(form, { day: "2025-05-02" }) }, event)).toEqual({
    start_time: "2025-05-02T01:30:00.000Z",
  });
});

test("an occurrence that is moved takes its series along", () => {
  // 10 May less 7 days is 3 May. The end would become 10:00, before the 14:30 start, so the hour's
  // length decides: 15:30.
  expect(moveEvent(meeting, { day: "2025-05-10", clock: "14:30" }, 7)).toEqual({
    start: "2025-05-03 14:30",
    end: "2025-05-03 15:30",
  });
});
