/*
 * Looks for a new package on mounting and whenever the app comes back to the front, and shows what
 * the shared update state says about it. That state lives outside React: the calls from `updates`
 * and the plugin's progress events are expected to change it, and the subscription renders the
 * card anew. The card itself keeps nothing but whether the user is typing.
 */
import { X } from "lucide-react";
import { useEffect, useState, useSyncExternalStore } from "react";
import { megabytes } from "@/core/format";
import { Button, classes, IconButton, LAYERS, Progress } from "@/core/ui";
import { AndroidAppUpdates } from "@/core/updates/android/plugin";
import {
  type AndroidUpdateState,
  getAndroidUpdateState,
  onAndroidUpdateChange,
} from "@/core/updates/android/state";
import {
  allowSourceAndInstall,
  checkAndroidUpdate,
  dismissAndroidUpdate,
  downloadAndInstallAndroidUpdate,
  noteDownloadProgress,
} from "@/core/updates/android/updates";

function useAutomaticChecks() {
  useEffect(() => {
    // Coming back can fire both `focus` and `visibilitychange`, so `checkAndroidUpdate` may be
    // called twice in a row. A hidden page asks for nothing.
    const check = () => void (document.hidden || checkAndroidUpdate());
    check();
    window.addEventListener("focus", check);
    document.addEventListener("visibilitychange", check);
    // A failed registration becomes an undefined handle, which the cleanup passes over; the card
    // then works without progress events.
    const subscription = AndroidAppUpdates.addListener("downloadProgress", noteDownloadProgress).catch(
      () => {},
    );
    return () => {
      window.removeEventListener("focus", check);
      document.removeEventListener("visibilitychange", check);
      // The handle arrives through a promise. Waiting for it here also removes a listener that was
      // still being registered at unmounting.
      subscription.then((handle) => handle?.remove());
    };
  }, []);
}

/** Whether the user is writing something, which an offer must not interrupt. */
function useIsTyping(): boolean {
  const [isTyping, setTyping] = useState(false);
  useEffect(() => {
    const look = () => {
      const focused = document.activeElement;
      // Counts an `input` of whatever type, so a focused checkbox holds the offer back too.
      const isField = focused instanceof HTMLElement && focused.matches("input, textarea");
      setTyping(isField || (focused instanceof HTMLElement && focused.isContentEditable));
    };
    // A field may have had the focus before the listeners were there.
    look();
    document.addEventListener("focusin", look);
    document.addEventListener("focusout", look);
    return () => {
      document.removeEventListener("focusin", look);
      document.removeEventListener("focusout", look);
    };
  }, []);
  return isTyping;
}

/**
 * The running states come first, then whether the package is ready, and the error last. So an
 * error with a ready package reads "安装更新", since nothing has to be downloaded again; without one
 * it reads "重试下载并安装".
 */
function actionLabel({ status, ready }: AndroidUpdateState): string {
  if (status === "downloading") return "下载中…";
  if (status === "permission") return "允许此来源并继续安装";
  if (ready) return status === "installer" ? "再次打开安装界面" : "安装更新";
  return status === "error" ? "重试下载并安装" : "下载并安装";
}

/** Offers a newer package of the Android app, inside that app alone. */
export default function AndroidUpdatePrompt() {
  const state = useSyncExternalStore(onAndroidUpdateChange, getAndroidUpdateState);
  const isTyping = useIsTyping();
  useAutomaticChecks();
  const { app, release, status, progress, message } = state;
  // An offer that comes unasked waits while the user types and appears once the focus leaves the
  // field. One the user asked for shows at once.
  if (!state.visible || !release || (isTyping && !state.manual)) return null;

  // Locks the cross and the main button together. Of the other states only "permission" changes
  // what the main button calls; the rest differ in its label alone.
  const downloading = status === "downloading";
  return (
    <section
      aria-label="Android App 更新"
      data-hides-quick-create
      // It comes unasked, so it leaves the bottom navigation free.
      style={{ zIndex: LAYERS.update.zIndex }}
      className="fixed inset-x-4 bottom-[calc(env(safe-area-inset-bottom)+5rem)] mx-auto flex max-h-[calc(100dvh-6rem)] max-w-sm flex-col overflow-y-auto rounded-xl border border-line bg-raised p-4 shadow-floating"
    >
      <header className="flex items-start">
        <div className="min-w-0 flex-1">
          <h2 className="font-semibold text-lg">Android App 有新版本</h2>
          <p className="text-muted text-sm">
            安装版本 v{app?.version} → v{release.version} · {megabytes(release.size)}
          </p>
        </div>
        <IconButton
          label="稍后更新 Android App"
          className="-mt-2 -mr-2"
          disabled={downloading}
          onClick={dismissAndroidUpdate}
        >
          <X size={16} />
        </IconButton>
      </header>
      {release.notes && (
        <p className="mt-3 max-h-40 shrink-0 overflow-y-auto whitespace-pre-line text-sm">{release.notes}</p>
      )}
      {downloading && (
        <div className="mt-3 text-sm">
          正在下载并校验安装包 {progress}%
          <Progress label="安装包下载进度" percent={progress} className="mt-1.5" />
        </div>
      )}
      {message && (
        <p role="status" className={classes("mt-3 text-sm", status === "error" && "text-danger")}>
          {message}
        </p>
      )}
      <p className="mt-3 text-muted text-xs">
        请先保存正在编辑的内容。安装由手机系统确认，已有账号和数据会保留。
      </p>
      <Button
        kind="primary"
        className="mt-3 w-full"
        busy={downloading}
        onClick={status === "permission" ? allowSourceAndInstall : downloadAndInstallAndroidUpdate}
      >
        {actionLabel(state)}
      </Button>
    </section>
  );
}
