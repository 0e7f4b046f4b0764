/*
 * Tests the three checks of an Android package without a plugin or a network: the installed app's
 * identity, a published release, and the match between that release and a downloaded one. The
 * cases start from sound objects and replace fields, so a refusal can be traced to what was
 * replaced.
 */
import { expect, it, test } from "vitest";
import { isHeld, isValidAndroidAppInfo, validateAndroidRelease } from "./release";

const app = {
  channel: "stable",
  version: "13.28.1",
  versionCode: 13_028_001,
  packageName: "com.kelvadore.brenlow",
};
const staging = {
  ...app,
  channel: "staging",
  version: "13.28.1-staging",
  packageName: "com.kelvadore.brenlow.staging",
};
/**
 * The size is exactly the largest allowed, so one byte more must fail. The hash is in capitals to
 * show that either case is accepted.
 */
const release = {
  version: "13.29.0",
  versionCode: 13_029_000,
  packageName: app.packageName,
  size: 200 * 2 ** 20,
  sha256: "AB".repeat(32),
  url: "/download/app-13.29.0.apk",
};
const endpoint = new URL("https://work.example/api/android/update");

test("an installed package is known by its channel, version and name together", () => {
  expect([app, staging].map(isValidAndroidAppInfo)).toEqual([true, true]);
  // Each entry breaks one tie: the package name, the version's suffix, the version code or the
  // known channels.
  const forged = [
    { ...staging, packageName: app.packageName },
    { ...staging, version: app.version },
    { ...app, versionCode: 1 },
    { ...app, channel: "beta" },
  ];
  expect(forged.map(isValidAndroidAppInfo)).toEqual([false, false, false, false]);
});

test("a sound release gets its full address", () => {
  expect(validateAndroidRelease(release, app, endpoint)).toEqual({
    ...release,
    url: "https://work.example/download/app-13.29.0.apk",
    notes: "",
    date: "",
  });
});

// A missing size counts as 0 and fails the minimum of 1. The path with two dots fails because the
// pattern allows no further slash after the folder.
it.each<[string, object]>([
  ["too large", { size: release.size + 1 }],
  ["without a size", { size: undefined }],
  ["of another app", { packageName: staging.packageName }],
  ["with another version's code", { versionCode: 13_029_001 }],
  ["with a short hash", { sha256: "ab" }],
  ["from another site", { url: "https://example.com/download/app.apk" }],
  ["from another folder", { url: "/download/../app.apk" }],
  ["of another kind", { url: "/download/app.exe" }],
])("a package %s never reaches the installer", (_what, fields) => {
  expect(() => validateAndroidRelease({ ...release, ...fields }, app, endpoint)).toThrow("校验失败");
});

test("a downloaded package is used again only when it is the same", () => {
  const published = validateAndroidRelease(release, app, endpoint);
  // The hash differs from the published one only in its case, which must not cause a second
  // download.
  const held = { ...release, ready: true, sha256: release.sha256.toLowerCase() };
  expect(isHeld(held, published)).toBe(true);
  expect(isHeld({ ...held, size: 1 }, published)).toBe(false);
  expect(isHeld({ ...held, ready: false }, published)).toBe(false);
});
