/*
 * Checks the rules of the theme with the clock, the system's scheme and the preferences passed in
 * as arguments, so no browser is needed.
 */
import { expect, it } from "vitest";
import { isDark, readTheme } from "./theme";

// The start belongs to the dark period and the end does not. Equal times mean the whole day.
it.each([
  ["19:00", "07:00", "18:59", false],
  ["19:00", "07:00", "19:00", true],
  ["19:00", "07:00", "06:59", true],
  ["19:00", "07:00", "07:00", false],
  ["08:00", "18:00", "07:59", false],
  ["08:00", "18:00", "08:00", true],
  ["08:00", "18:00", "18:00", false],
  ["22:00", "22:00", "12:00", true],
])("with a dark period from %s to %s, %s is dark: %s", (darkStart, darkEnd, time, dark) => {
  // Without a zone the text is read as local time, which `isDark` also uses.
  const now = new Date(`2026-05-04T${time}:00`);
  expect(isDark({ mode: "auto", darkStart, darkEnd }, now, false)).toBe(dark);
});

// "7:00" lacks its zero and "24:00" is past 23:59, so both give way to the defaults.
it.each([
  [{}, "light", "19:00", "07:00"],
  [{ darkMode: "true" }, "dark", "19:00", "07:00"],
  [{ darkMode: "true", themeMode: "system" }, "system", "19:00", "07:00"],
  [{ themeMode: "auto", themeDarkStart: "7:00", themeDarkEnd: "24:00" }, "auto", "19:00", "07:00"],
  [{ themeMode: "sepia", themeDarkStart: "21:30", themeDarkEnd: "06:15" }, "light", "21:30", "06:15"],
])("reads %j as %s from %s to %s", (stored: Record<string, string>, mode, darkStart, darkEnd) => {
  expect(readTheme((key, fallback) => stored[key] ?? fallback)).toEqual({ mode, darkStart, darkEnd });
});
