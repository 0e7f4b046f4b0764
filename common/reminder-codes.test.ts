/*
 * Checks that a custom lead is named in the largest unit that divides it evenly: 120 minutes
 * become hours, 90 stay minutes.
 */
import { expect, test } from "vitest";
import { reminderLabel } from "./reminder-codes";

test.each([
  ["0", "准时"],
  ["1d", "提前1天"],
  ["custom:10", "提前10分钟"],
  ["custom:90", "提前90分钟"],
  ["custom:120", "提前2小时"],
  ["custom:4320", "提前3天"],
])("%s is called %s", (code, label) => {
  expect(reminderLabel(code)).toBe(label);
});
