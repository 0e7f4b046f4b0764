/*
 * Rewrites the typed lead in a list of three codes and checks that its place and its neighbours
 * stay while the minutes are clamped.
 */
import { expect, test } from "vitest";
import { customReminder, withMinutes } from "./custom-reminder";

test("a typed lead changes in its place, within a week", () => {
  const reminders = "10m,custom:10,1d";
  const code = customReminder(reminders) ?? "";
  const results = ["45", "20000", "", "0", "-5"].map((typed) => withMinutes(reminders, code, typed));
  // "" and "0" both give 0, which `|| 1` turns into 1; "-5" is truthy and is raised by the lower
  // bound.
  expect(results).toEqual(["45", "10080", "1", "1", "1"].map((minutes) => `10m,custom:${minutes},1d`));
});
