/*
 * Finds a newer Android package, offers it on the card and takes it through download and
 * installer. A check writes its outcome to the shared state, and the actions read the release from
 * there, so nothing can be downloaded before a check has found it. One promise stands for the
 * running check and another for the running action; later callers join them instead of starting a
 * second one. While an action runs, no new check begins, as it would replace the release and
 * status under it.
 */
import { appUrl } from "../../host";
import { messageOf } from "../../messageOf";
import { fetchFresh } from "../fetchFresh";
import { assertNoUnsavedWork } from "../unsaved-work";
import { AndroidAppUpdates, isAndroidUpdatePluginAvailable } from "./plugin";
import { isHeld, isValidAndroidAppInfo, validateAndroidRelease } from "./release";
import { getAndroidUpdateState, setAndroidUpdateState, showAndroidUpdatePrompt } from "./state";

const CHECK_AT_MOST_EVERY_MS = 5 * 60_000;
const CHECK_TIMEOUT_MS = 10_000;

export type AndroidUpdateCheckResult =
  | { kind: "unsupported" | "unpublished" }
  | { kind: "available" | "latest"; version: string }
  | { kind: "error"; message: string };

/**
 * Set when a check starts, so a failed one also counts towards the pause.
 */
let lastCheckAt = 0;
/** The next start of the app may offer it again. */
let dismissedVersionCode: number | undefined;
let pendingCheck: Promise<AndroidUpdateCheckResult> | undefined;
/** The download, installation or permission request that runs. */
let pendingAction: Promise<void> | undefined;

export function dismissAndroidUpdate() {
  const { status, release } = getAndroidUpdateState();
  // A running download cannot be dismissed, so its progress stays in view.
  if (status === "downloading") return;
  dismissedVersionCode = release?.versionCode;
  setAndroidUpdateState({ visible: false, manual: false });
}

async function findRelease(manual: boolean): Promise<AndroidUpdateCheckResult> {
  const app = await AndroidAppUpdates.getAppInfo();
  if (!isValidAndroidAppInfo(app)) throw new Error("当前 Android 安装包信息异常");
  const path = `/api/android/update?channel=${app.channel}`;
  const answer = await fetchFresh<{ available?: unknown; release?: unknown }>(
    path,
    "Android 更新服务暂时不可用",
    AbortSignal.timeout(CHECK_TIMEOUT_MS),
  );

  // Clears an earlier offer too, so that a release since withdrawn can no longer be installed.
  const nothingNew = { status: "idle", app, release: undefined, ready: false, visible: false } as const;
  // Only a plain refusal without a release means that nothing is published. A refusal that still
  // carries one is contradictory and fails below.
  if (answer.available === false && !answer.release) {
    setAndroidUpdateState(nothingNew);
    return { kind: "unpublished" };
  }
  if (answer.available !== true) throw new Error("Android 更新信息不完整");
  const release = validateAndroidRelease(answer.release, app, new URL(appUrl(path), location.href));
  // An equal or lower code is no update: with 13028001 installed, a release of 13028001 counts as
  // latest.
  if (release.versionCode <= app.versionCode) {
    setAndroidUpdateState(nothingNew);
    return { kind: "latest", version: app.version };
  }

  // A package kept from an earlier download makes the offer ready at once, with progress at 100.
  const ready = isHeld(await AndroidAppUpdates.getUpdateState(), release);
  setAndroidUpdateState({
    app,
    release,
    ready,
    status: ready ? "ready" : "available",
    visible: manual || release.versionCode !== dismissedVersionCode,
    manual,
    message: "",
    progress: ready ? 100 : 0,
  });
  return { kind: "available", version: release.version };
}

/**
 * Failures become a result, so callers need not catch them. The old offer goes too, since it could
 * not be confirmed.
 */
async function runCheck(manual: boolean): Promise<AndroidUpdateCheckResult> {
  try {
    return await findRelease(manual);
  } catch (error) {
    const message = messageOf(error, "检查 Android 更新失败");
    setAndroidUpdateState({ status: "error", message, visible: false, release: undefined, ready: false });
    return { kind: "error", message };
  }
}

export async function checkAndroidUpdate(manual = false): Promise<AndroidUpdateCheckResult> {
  if (!isAndroidUpdatePluginAvailable()) return { kind: "unsupported" };
  if (!pendingAction && pendingCheck) {
    const result = await pendingCheck;
    // The check that was joined may have been automatic and have left a dismissed offer hidden; a
    // user who asks must still see it.
    if (manual && result.kind === "available") showAndroidUpdatePrompt();
    return result;
  }
  // A manual check skips the pause but not a running action. Without a request, the answer comes
  // from the release in the state.
  if (pendingAction || (!manual && Date.now() - lastCheckAt < CHECK_AT_MOST_EVERY_MS)) {
    const { release } = getAndroidUpdateState();
    return release ? { kind: "available", version: release.version } : { kind: "unpublished" };
  }
  lastCheckAt = Date.now();
  setAndroidUpdateState({ status: "checking" });
  pendingCheck = runCheck(manual).finally(() => {
    pendingCheck = undefined;
  });
  return pendingCheck;
}

/** Runs one step after the other, never two at once. What fails is told on the card and can be tried again. */
function startAction(action: () => Promise<void>, failure: string): Promise<void> {
  // The action is called only when none is pending; otherwise its argument is dropped and the
  // caller waits for the running one. The promise is cleared after success and failure alike, or
  // no retry could start.
  pendingAction ??= action()
    .catch((error) => setAndroidUpdateState({ status: "error", message: messageOf(error, failure) }))
    .finally(() => {
      pendingAction = undefined;
    });
  return pendingAction;
}

async function openInstaller() {
  // Asked again right before the installer opens, because the user may have begun to write during
  // the download.
  assertNoUnsavedWork();
  const { status } = await AndroidAppUpdates.installUpdate();
  if (status === "installer-opened") {
    const message = "已打开系统安装界面，请在手机上确认。取消后可再次安装。";
    setAndroidUpdateState({ status: "installer", message });
    return;
  }
  // Every answer other than an opened installer ends in the permission status; only the text tells
  // a refusal from a permission still to be given.
  const message =
    status === "permission-denied"
      ? "尚未允许此应用安装更新，可允许“此来源”后重试。"
      : "安装更新需要允许此应用作为安装来源。点击下方按钮，在系统设置中开启“允许此来源”。";
  setAndroidUpdateState({ status: "permission", message });
}

async function download() {
  const { release, ready } = getAndroidUpdateState();
  // A package that is ready is not fetched again, so a retry after a failed installation goes
  // straight to the installer.
  if (!release || ready) return;
  setAndroidUpdateState({ status: "downloading", progress: 0, message: "", manual: true });
  const answer = await AndroidAppUpdates.downloadUpdate({ release });
  // The error ends the action before the installer, and ready stays false, so the next attempt
  // downloads again.
  if (!answer.ready) throw new Error("安装包尚未完成校验");
  setAndroidUpdateState({ ready: true, status: "ready", progress: 100 });
}

export async function downloadAndInstallAndroidUpdate(): Promise<void> {
  // A check in progress may still change the offer, so its outcome is awaited before the release
  // is read.
  if (!pendingAction && pendingCheck) await pendingCheck;
  if (!pendingAction && !getAndroidUpdateState().release) return;
  return startAction(async () => {
    assertNoUnsavedWork();
    await download();
    await openInstaller();
  }, "下载安装更新失败，请重试");
}

export function allowSourceAndInstall(): Promise<void> {
  return startAction(async () => {
    const { granted } = await AndroidAppUpdates.requestInstallPermission();
    // The installer opens within the same action, so no other action can start in between.
    if (granted) return openInstaller();
    const message = "尚未允许此来源，安装包已保留。允许后可再次安装。";
    setAndroidUpdateState({ status: "permission", message });
  }, "无法打开安装设置，请重试");
}

/** Only the plugin's own word that the package is sound makes it 100. */
export function noteDownloadProgress({ received, total }: { received: number; total: number }) {
  // Progress that arrives late must not pull a ready or failed package back below its final state.
  if (getAndroidUpdateState().status !== "downloading") return;
  if (!Number.isFinite(received) || !Number.isFinite(total) || total <= 0) return;
  const percent = Math.floor((received / total) * 100);
  // 155 of 1000 bytes give 15, and 1000 of 1000 give 99 instead of 100.
  setAndroidUpdateState({ progress: Math.min(99, Math.max(0, percent)) });
}
