/*
 * Decides which Android package data may be used. The installed app's data is checked first, since
 * a release is accepted only for the same package name; an accepted release is then compared with
 * what the plugin holds, to spare a second download.
 */
import { ANDROID_PACKAGES, type AndroidRelease, versionCodeOf } from "common/android-release";
import type { AndroidAppInfo, HeldPackage } from "./plugin";

const LARGEST_PACKAGE = 200 * 2 ** 20;
const STAGING_SUFFIX = "-staging";

export function isValidAndroidAppInfo({
  channel,
  version,
  versionCode,
  packageName,
}: AndroidAppInfo): boolean {
  if (channel !== "stable" && channel !== "staging") return false;
  const staged = channel === "staging";
  // The suffix must be there for staging and absent for stable, so neither channel passes for the
  // other.
  if (typeof version !== "string" || version.endsWith(STAGING_SUFFIX) !== staged) return false;
  // For staging, 13.28.1-staging is cut to 13.28.1, which gives 13028001, the same code as the
  // stable build.
  const code = versionCodeOf(staged ? version.slice(0, -STAGING_SUFFIX.length) : version);
  // Without the test for undefined, an unreadable version would match a version code that is
  // missing as well.
  return code !== undefined && code === versionCode && packageName === ANDROID_PACKAGES[channel];
}

const textOf = (value: unknown) => (typeof value === "string" ? value : "");

/** Checks a release before anything of it reaches the installer. Its address becomes absolute. */
export function validateAndroidRelease(value: unknown, app: AndroidAppInfo, endpoint: URL): AndroidRelease {
  if (typeof value !== "object" || value === null) throw new Error("Android 更新信息不完整");
  const release = value as Partial<AndroidRelease>;
  // A missing size becomes 0, which the lower bound below refuses.
  const { version, versionCode, packageName, size = 0, sha256, url } = release;
  const code = versionCodeOf(version);
  // The address must be a path directly under the download folder, so a full address to another
  // host is refused before it is resolved against the endpoint.
  const isSound =
    isValidAndroidAppInfo(app) &&
    code !== undefined &&
    code === versionCode &&
    packageName === app.packageName &&
    Number.isSafeInteger(size) &&
    size >= 1 &&
    size <= LARGEST_PACKAGE &&
    /^[\da-f]{64}$/i.test(textOf(sha256)) &&
    /^\/download\/[\w.-]+\.apk$/.test(textOf(url));
  if (!isSound) throw new Error("Android 更新信息校验失败");
  return {
    ...(release as AndroidRelease),
    url: new URL(textOf(url), endpoint).href,
    notes: textOf(release.notes),
    date: textOf(release.date),
  };
}

/** Whether the plugin has this very release downloaded and verified. */
export const isHeld = (held: HeldPackage, release: AndroidRelease) =>
  held.ready === true &&
  (["versionCode", "version", "size", "packageName"] as const).every((key) => held[key] === release[key]) &&
  held.sha256?.toLowerCase() === release.sha256.toLowerCase();
