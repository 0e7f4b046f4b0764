/*
 * Holds the state of the update card and carries out what its buttons ask for. Updates come in
 * through window events, the desktop bridge or a check hung on `window`, and reach the card
 * through `show`. Desktop operations go through `run`, which raises `applying`, waits for the
 * shell and either returns its answer or leaves the error in the state; a web update is a reload
 * instead. While `applying` is raised, `show`, `close` and `run` do nothing, so each path through
 * `run` must either lower it or mean to keep it.
 */
import { createStore } from "zustand/vanilla";
import { megabytes } from "@/core/format";
import { type DesktopActionResult, desktopBridge } from "@/core/host";
import { messageOf } from "@/core/messageOf";
import { assertNoUnsavedWork } from "@/core/updates/unsaved-work";
import {
  getUpdateInfo,
  publishUpdateInfo,
  UPDATE_AVAILABLE,
  UPDATE_OPEN,
  type UpdateInfo,
} from "@/core/updates/update-info";
import { reloadIntoWebUpdate } from "@/core/updates/web-update";
import { describeDesktopUpdate, isOffered, isWorthAnnouncing } from "./desktop-update";

interface Progress {
  /** In per cent. */
  progress?: number;
  message?: string;
}

export interface UpdateCardState {
  info?: UpdateInfo;
  open: boolean;
  /** An update is being applied; until it ends the card stays and takes no other action. */
  applying: boolean;
  progress?: Progress;
  result?: "success" | "error";
  errorText: string;
}

const CLOSES_AFTER_SUCCESS_MS = 3000;

export function createUpdateCard() {
  const store = createStore<UpdateCardState>(() => ({ open: false, applying: false, errorText: "" }));
  const { getState, setState } = store;

  /** What is being applied stays on show until it has ended. */
  function show(info: UpdateInfo | undefined, open: boolean) {
    if (!getState().applying) setState({ info, open, result: undefined });
  }
  // Passes on the current `open`, so a newly found update changes what the card says without
  // opening a closed one.
  const refresh = () => show(getUpdateInfo(), getState().open);
  const open = () => show(getUpdateInfo(), true);

  async function checkDesktop() {
    const found = await desktopBridge()?.checkUpdate?.();
    if (!found) return undefined;
    // An update that is not offered leaves the card untouched, and the caller reads from the two
    // lowered flags that there is nothing to do.
    if (!isOffered(found)) return { ...found, hasUpdate: false, requiresReinstall: false };
    show(describeDesktopUpdate(found), true);
    return found;
  }

  function announce(payload: Partial<UpdateInfo>) {
    if (!isWorthAnnouncing(payload)) return;
    // The payload is partial. It is spread last, so the versions it carries replace the defaults.
    publishUpdateInfo({ version: "", currentVersion: "", ...payload });
    const size = payload.size ? ` · ${megabytes(payload.size)}` : "";
    setState({ progress: payload.ready ? { progress: 100, message: `轻量更新已准备好${size}` } : undefined });
  }

  function fail(errorText: string) {
    setState({ applying: false, result: "error", errorText });
  }

  /** Lets the desktop shell apply something. Gives its answer when that succeeded. */
  async function run(
    operation: "applyUpdate" | "forceApplyUpdate" | "openFullInstaller",
    progress: Progress,
    failure: string,
  ): Promise<DesktopActionResult | undefined> {
    const bridge = desktopBridge();
    // A browser has no bridge, and a shell may lack the operation. Both end quietly in
    // `undefined`, which `finish` and `install` ignore.
    if (!bridge?.[operation] || getState().applying) return undefined;
    // Raised before the first `await`, so a second click cannot start another operation in
    // between.
    setState({ applying: true, progress, result: undefined, errorText: "" });
    try {
      // Stands inside the `try` because it may throw: `fail` then shows the reason and lowers
      // `applying`, which would otherwise stay raised and lock the card.
      assertNoUnsavedWork();
      const answer = await bridge[operation]();
      if (answer?.success) return answer;
      const log = answer?.logPath ? `\n日志文件: ${answer.logPath}` : "";
      // With `||` an empty error text also gives way to the general one. An answer with just a
      // `logPath` shows `failure` and, on the next line, the path.
      fail((answer?.error || failure) + log);
    } catch (error) {
      fail(messageOf(error, failure));
    }
    return undefined;
  }

  function finish(answer: DesktopActionResult | undefined) {
    // `run` gave no answer, so it has either put the error in the state already or never started.
    if (!answer) return;
    const message = answer.willRestart ? "更新完成，应用即将重启..." : "更新完成！";
    setState({ applying: false, result: "success", progress: { progress: 100, message } });
    setTimeout(
      () => setState({ open: false, result: undefined, progress: undefined }),
      CLOSES_AFTER_SUCCESS_MS,
    );
  }

  function applyWebUpdate() {
    // The browser's own error would take the place of a client that works without a network.
    if (!navigator.onLine) return fail("网络连接失败，请检查网络设置");
    try {
      reloadIntoWebUpdate();
      setState({ result: undefined });
    } catch (error) {
      fail(messageOf(error, "更新失败"));
    }
  }

  return {
    ...store,

    /** Follows the updates that are found until the returned function is called. */
    connect() {
      // Picks up an update that was published before the listeners existed.
      refresh();
      window.addEventListener(UPDATE_AVAILABLE, refresh);
      window.addEventListener(UPDATE_OPEN, open);
      window.__checkForUpdates = checkDesktop;
      const bridge = desktopBridge();
      const endAnnouncements = bridge?.onUpdateAvailable?.((update) =>
        announce(update as Partial<UpdateInfo>),
      );
      const endProgress = bridge?.onUpdateProgress?.((progress) => setState({ progress }));
      return () => {
        window.removeEventListener(UPDATE_AVAILABLE, refresh);
        window.removeEventListener(UPDATE_OPEN, open);
        // Another card may have put its own check there since; that one has to stay.
        if (window.__checkForUpdates === checkDesktop) delete window.__checkForUpdates;
        endAnnouncements?.();
        endProgress?.();
      };
    },

    close() {
      if (!getState().applying) setState({ open: false });
    },

    async apply() {
      const { info } = getState();
      if (info?.web) applyWebUpdate();
      else finish(await run("applyUpdate", { progress: 0, message: "准备更新..." }, "更新失败"));
    },

    async force() {
      const progress = { progress: 0, message: "强制更新中..." };
      finish(await run("forceApplyUpdate", progress, "强制更新失败"));
    },

    async install() {
      const progress = getState().info?.ready
        ? { progress: 100, message: "完整安装包已准备好，正在启动安装…" }
        : { progress: 0, message: "正在软件内下载安装包…" };
      const answer = await run("openFullInstaller", progress, "核心升级失败");
      // The shell quits to install, so the card stays as it is.
      if (answer) {
        const message = "安装程序已启动，应用即将退出并更新…";
        // `applying` stays raised here, unlike in `finish`, so `close` and later finds cannot take
        // the message away.
        setState({ result: "success", progress: { progress: 100, message } });
      }
    },
  };
}

export type UpdateCard = ReturnType<typeof createUpdateCard>;
