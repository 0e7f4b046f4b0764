/*
 * Answers a user's request for updates with a status and, in many cases, a notice to show. The
 * native app asks the Android code; elsewhere the web version is checked first, then the desktop
 * shell if it can check, and otherwise the server's version is reported. Errors from these ways
 * meet in findUpdate, which turns them into one kind of finding.
 */
import { desktopBridge, IS_DESKTOP_REMOTE, IS_NATIVE_APP } from "../host";
import { messageOf } from "../messageOf";
import { isAndroidUpdatePluginAvailable } from "./android/plugin";
import { askDesktopShell } from "./askDesktopShell";
import { getUpdateInfo } from "./update-info";
import { fetchServerVersion } from "./version";
import { checkWebVersion } from "./web-update";

export interface UpdateFinding {
  status: "idle" | "available" | "latest" | "error";
  /** The version that the check has brought to light. */
  version?: string;
  notice?: { type: "success" | "info" | "error"; message: string };
}

async function findOnAndroid(): Promise<UpdateFinding> {
  // No other host needs that code. The app's own prompt has fetched it soon after the start.
  const result = isAndroidUpdatePluginAvailable()
    ? await import("./android/updates").then(({ checkAndroidUpdate }) => checkAndroidUpdate(true))
    : ({ kind: "unsupported" } as const);
  switch (result.kind) {
    case "available":
      // No notice is needed, since a manual check that finds a release makes its offer visible.
      return { status: "available" };
    case "latest":
      return {
        status: "latest",
        notice: { type: "success", message: "已安装的 Android App 已是当前发布版本" },
      };
    case "unpublished": {
      const message = "当前没有已发布的 Android 安装包更新，网页功能可继续使用";
      return { status: "idle", notice: { type: "info", message } };
    }
    case "error":
      // Thrown again so that findUpdate gives it the same wording as other failures.
      throw new Error(result.message);
    case "unsupported": {
      // Without the plugin only the web part can be updated, so that check decides the status.
      await checkWebVersion(true);
      const message = "当前安装包尚不支持 App 内升级，请先安装新版 Android APK；网页功能更新仍可使用";
      return { status: getUpdateInfo() ? "available" : "idle", notice: { type: "info", message } };
    }
  }
}

async function findOnDesktop(): Promise<UpdateFinding> {
  const { found, version } = await askDesktopShell();
  // An update that was found counts more than an error reported along with it.
  if (found?.hasUpdate) {
    const message = version ? `发现新版本 v${version}` : "发现新版本";
    return { status: "available", notice: { type: "info", message } };
  }
  if (found?.error) throw new Error(found.error);
  // For a remote client the server's version is the one to show, not the shell's own.
  if (IS_DESKTOP_REMOTE) return { status: "latest", version: (await fetchServerVersion()).version };
  return {
    status: "latest",
    version: found?.local?.version,
    notice: { type: "success", message: "当前已是最新版本" },
  };
}

/** Looks for an update in the way of the host that the client runs in. */
async function find(): Promise<UpdateFinding> {
  if (IS_NATIVE_APP) return findOnAndroid();
  await checkWebVersion(true);
  // The web check leaves its result in the update info, so it must be awaited before this is read.
  if (getUpdateInfo()) return { status: "available" };
  if (desktopBridge()?.checkUpdate) return findOnDesktop();
  const { version } = await fetchServerVersion();
  return { status: "latest", version, notice: { type: "success", message: "Web 版本已是最新版本" } };
}

/**
 * Failures are returned as a finding with the reason in its notice, so a caller handles one shape
 * of answer.
 */
export async function findUpdate(): Promise<UpdateFinding> {
  try {
    return await find();
  } catch (error) {
    const reason = messageOf(error, "请检查网络连接");
    return { status: "error", notice: { type: "error", message: `检查更新失败：${reason}` } };
  }
}
