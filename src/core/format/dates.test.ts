/*
 * Pins the Chinese weekday names that replace the E signs, and the RangeError for text that is no
 * date.
 */
import { expect, it } from "vitest";
import { formatDate } from "./dates";

it.each([
  ["yyyy年M月d日 EEEE", "2026年3月1日 星期日"],
  ["MM-dd HH:mm EEE", "03-01 09:05 周日"],
  ["EEEEE", "日"],
])("writes %s in Chinese", (pattern, text) => {
  expect(formatDate("2026-03-01T09:05", pattern)).toBe(text);
});

it("refuses what is no date", () => {
  expect(() => formatDate("明天", "M月d日 EEE")).toThrow(RangeError);
});
