import { expect, it } from "vitest";
import { isNewerVersion } from "./version";

it.each([
  ["13.29.0", true],
  ["14.0.0", true],
  ["13.28.10", true],
  ["13.28.1", false],
  ["13.27.9", false],
  ["13.28", false],
  ["14.0", false],
  ["13.28.1.1", false],
  ["99.x.0", false],
])("%s is newer than 13.28.1: %s", (candidate, expected) => {
  expect(isNewerVersion(candidate, "13.28.1")).toBe(expected);
});
