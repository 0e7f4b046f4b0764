/*
 * Reads the running version, and checks for or forces a desktop update. checkDesktopUpdate asks
 * the shell when its bridge has checkUpdate, and otherwise compares the server's version with that
 * of the hosted site. The helpers may throw; the exported async functions catch this and give a
 * value instead, so callers can show a failure without a catch of their own.
 */
import type { ServerVersion } from "common/release-notes";
import { desktopBridge, hostedUrl, IS_DESKTOP_REMOTE } from "@/core/host";
import { messageOf } from "@/core/messageOf";
import { AndroidAppUpdates, isAndroidUpdatePluginAvailable } from "@/core/updates/android/plugin";
import { askDesktopShell } from "@/core/updates/askDesktopShell";
import { assertNoUnsavedWork } from "@/core/updates/unsaved-work";
import { fetchServerVersion } from "@/core/updates/version";

const UNKNOWN_VERSION = "1.0.0";

/**
 * The status tells which fields are present. The error case declares running as undefined, so that
 * it can be read from any check without testing the status first.
 */
export type UpdateCheck =
  | { status: "available"; newVersion: string; running?: string }
  | { status: "latest"; running?: string }
  | { status: "error"; error: string; running?: undefined };

/** Never fails. */
export async function readRunningVersion(): Promise<string> {
  try {
    // An installed package has its own version, which can differ from the server's, so the server
    // is not asked here.
    if (isAndroidUpdatePluginAvailable()) return (await AndroidAppUpdates.getAppInfo()).version || "未知";
    return (await fetchServerVersion()).version || UNKNOWN_VERSION;
  } catch {
    // The bridge or its getVersion may be missing, and the call may be rejected; each leads to
    // UNKNOWN_VERSION. Without this inner catch a rejection would leave the function.
    const shell = await desktopBridge()
      ?.getVersion?.()
      .catch(() => undefined);
    return shell?.version || UNKNOWN_VERSION;
  }
}

/** Versions of any length; a part that is missing or no number counts as 0. */
export function isHigherVersion(candidate: string, running: string) {
  const [first = [], second = []] = [candidate, running].map((version) => version.split(".").map(Number));
  for (let part = 0; part < Math.max(first.length, second.length); part++) {
    // The first part that differs decides. For 1.10 against 1.9.5 the ones tie, then 10 - 9 is 1
    // and the candidate is higher, though as text it would sort lower. NaN and undefined both fall
    // to 0.
    const difference = (first[part] || 0) - (second[part] || 0);
    if (difference !== 0) return difference > 0;
  }
  // No part differs, as with 1.2 and 1.2.0, so neither is higher.
  return false;
}

async function askShell(): Promise<UpdateCheck> {
  const { found, version = "" } = await askDesktopShell();
  // An update that was found outranks an error in the same answer.
  if (found?.hasUpdate) return { status: "available", newVersion: version };
  if (found?.error) return { status: "error", error: found.error };
  // Only with IS_DESKTOP_REMOTE is the server asked as well; if that request fails, the whole
  // check ends as an error.
  return { status: "latest", running: IS_DESKTOP_REMOTE ? (await fetchServerVersion()).version : undefined };
}

async function fetchHostedVersion(): Promise<ServerVersion> {
  // The changing query and no-store both keep a cached answer from hiding a new release.
  const address = hostedUrl(`/api/version?_t=${Date.now()}`);
  const response = await fetch(address, { cache: "no-store" }).catch(() => undefined);
  if (!response?.ok) throw new Error("网络请求失败");
  return response.json();
}

/** For a shell too old to check by itself. */
async function compareWithHostedSite(): Promise<UpdateCheck> {
  // Both versions are needed, so a failure of either request fails the comparison.
  const [own, hosted] = await Promise.all([fetchServerVersion(), fetchHostedVersion()]);
  const running = own.version || UNKNOWN_VERSION;
  const newVersion = hosted.version || UNKNOWN_VERSION;
  return isHigherVersion(newVersion, running)
    ? { status: "available", newVersion, running }
    : { status: "latest", running };
}

export async function checkDesktopUpdate(): Promise<UpdateCheck> {
  try {
    // The await must stay: a promise returned without it would be rejected outside this try and
    // reach the caller as an exception.
    return await (desktopBridge()?.checkUpdate ? askShell() : compareWithHostedSite());
  } catch (error) {
    return { status: "error", error: messageOf(error, "检查更新时发生错误") };
  }
}

/** Gives a check only when it failed: the rest is the shell's work. */
export async function forceDesktopUpdate(): Promise<UpdateCheck | undefined> {
  try {
    // When this throws, the shell is not called, and the message comes back as a check with an
    // error.
    assertNoUnsavedWork();
    const answer = await desktopBridge()?.forceApplyUpdate?.();
    // A missing bridge or method leaves answer undefined, which counts as a failure with the
    // default text.
    return answer?.success ? undefined : { status: "error", error: answer?.error || "强制更新失败" };
  } catch (error) {
    return { status: "error", error: messageOf(error, "强制更新时发生错误") };
  }
}
