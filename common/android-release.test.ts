/*
 * Pins down how version texts become Android version codes, including the limits and malformed or
 * missing input.
 */
import { expect, it } from "vitest";
import { versionCodeOf } from "./android-release";

// 2147 * 1,000,000 + 483 * 1000 + 647 is exactly the highest code, so one patch more gives
// undefined.
it.each([
  ["13.28.1", 13_028_001],
  ["0.0.1", 1],
  ["2147.483.647", 2_147_483_647],
  ["2147.483.648", undefined],
  ["1.1000.0", undefined],
  ["01.2.3", undefined],
  ["1.2", undefined],
  ["0.0.0", undefined],
  [undefined, undefined],
])("the version %s has the code %s", (version, code) => {
  expect(versionCodeOf(version)).toBe(code);
});
