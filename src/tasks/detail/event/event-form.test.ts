import { expect, test } from "vitest";
import { moveEvent, startClock, startDay } from "./event-form";

const local = (text: string) => new Date(text).toISOString();
const meeting = { start_time: local("2025-05-02T09:00"), end_time: local("2025-05-02T10:00") };

test.each([
  ["to a later day", { day: "2025-05-05" }, "2025-05-05 09:00", "2025-05-05 10:00"],
  ["to an earlier day", { day: "2025-04-30" }, "2025-04-30 09:00", "2025-04-30 10:00"],
  ["to an earlier time: it gets longer", { clock: "08:30" }, "2025-05-02 08:30", "2025-05-02 10:00"],
  ["past its end: it keeps its length", { clock: "14:00" }, "2025-05-02 14:00", "2025-05-02 15:00"],
])("moving an event %s", (_, change, start, end) => {
  const moved = moveEvent(meeting, change);
  const moments = [moved.start_time, moved.end_time ?? ""].map((moment) => ({ start_time: moment }));
  expect(moments.map((moment) => `${startDay(moment)} ${startClock(moment)}`)).toEqual([start, end]);
});

test("a start is written as the user's clock shows it", () => {
  const moved = moveEvent({ start_time: local("2025-05-05T09:30"), end_time: null }, { day: "2025-05-02" });
  expect(moved).toEqual({ start_time: "2025-05-02T09:30:00", end_time: null });
});
