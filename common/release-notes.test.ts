/*
 * Ties the release notes to the version in package.json and to a strictly falling order.
 */
import { expect, test } from "vitest";
import packageJson from "../package.json" with { type: "json" };
import { RELEASE_NOTES } from "./release-notes";

test("the release notes begin with the running version and go back in order", () => {
  expect(RELEASE_NOTES[0]?.version).toBe(packageJson.version);
  const versions = RELEASE_NOTES.map(({ version }) => version.split(".").map(Number));
  // 13.28.1 becomes 13028001, which holds the order while minor and patch stay below 1000.
  const ranks = versions.map(([major = 0, minor = 0, patch = 0]) => (major * 1000 + minor) * 1000 + patch);
  // The Set drops duplicates, so a version listed twice fails too.
  expect(ranks).toEqual([...new Set(ranks)].sort((first, second) => second - first));
});
