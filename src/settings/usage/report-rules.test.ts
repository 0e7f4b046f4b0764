/*
 * Checks that an instant falls on the calendar day of the given zone, while a bare date keeps its
 * day.
 */
import { expect, test } from "vitest";
import { dottedDayIn } from "./report-rules";

test.each([
  ["Asia/Shanghai", "2026-03-01T16:30:00Z", "2026.03.02"],
  ["America/New_York", "2026-03-02T03:00:00Z", "2026.03.01"],
  ["America/New_York", "2026-03-02", "2026.03.02"],
])("in %s the first record of %s is from %s", (zone, moment, shown) => {
  expect(dottedDayIn(zone, moment)).toBe(shown);
});
