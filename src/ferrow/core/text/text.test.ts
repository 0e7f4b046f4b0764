import { expect, test } from "vitest";
import { formatListDate } from "./dates";
import { initialLetter, trimToLetters } from "./names";
import { formatFileSize } from "./sizes";

test.each([
  ["2027-01-05T00:10", "12:10 AM"],
  ["2027-01-04T22:00", "10:00 PM"],
  ["2027-01-04T08:00", "Jan 04"],
  ["2026-12-01T08:00", "Dec 01"],
  ["2026-01-05T08:00", "01/05/26"],
])("%s is listed as %s", (date, text) => {
  expect(formatListDate(date, new Date("2027-01-05T09:00"))).toBe(text);
});

test("sizes, numeric addresses and Chinese names", () => {
  expect([0, 1000, 1536, 2 ** 30].map(formatFileSize)).toEqual(["0 Bytes", "1000 Bytes", "1.5 KB", "1 GB"]);
  expect(trimToLetters(" <123456@qq.com>")).toBe("123456@qq.com");
  expect(["3 ann", '"𠮷田"', "12345", ""].map(initialLetter)).toEqual(["A", "𠮷", "1", ""]);
});
