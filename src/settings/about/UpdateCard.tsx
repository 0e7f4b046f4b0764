/*
 * Offers the update check that fits the host. The native app gets VersionUpdateControl, the
 * desktop shell a button with its result below, and a plain browser only the description. The
 * button keeps the answer of checkDesktopUpdate in state and CheckOutcome draws it; a forced
 * update that fails puts its error in the same place. A running version found on the way is handed
 * up through onVersion.
 */
import { CircleCheck, RefreshCw } from "lucide-react";
import { useState } from "react";
import { useAction } from "@/core/async";
import { desktopBridge, IS_DESKTOP_REMOTE, IS_DESKTOP_SHELL, IS_NATIVE_APP } from "@/core/host";
import { Button, Notice } from "@/core/ui";
import { isAndroidUpdatePluginAvailable } from "@/core/updates/android/plugin";
import { VersionUpdateControl } from "@/core/updates/VersionUpdateControl";
import { SettingsGroupCard } from "../SettingsGroupCard";
import { SettingsRow } from "../SettingsRow";
import { checkDesktopUpdate, forceDesktopUpdate, type UpdateCheck } from "./update-check";

/**
 * The plugin is asked about only within the native app, where an installed package without it
 * cannot update itself and the text says so.
 */
function description() {
  if (!IS_NATIVE_APP) return "后台检查新版本，点击左下角提示后手动更新，不打断当前操作";
  return isAndroidUpdatePluginAvailable()
    ? "在手机内下载并校验安装包，由系统确认安装；稍后可在这里再次检查"
    : "当前安装包尚不支持 App 内升级，需先覆盖安装一次新版 APK；网页功能更新仍可使用";
}

/**
 * The two early returns leave only the status "latest" for the last notice, so a new status in
 * UpdateCheck needs its own branch before it.
 */
function CheckOutcome({ check, setCheck }: { check: UpdateCheck; setCheck(check: UpdateCheck): void }) {
  const bridge = desktopBridge();
  const forcing = useAction();
  // forceDesktopUpdate gives a check only on failure. On success the fallback to the present check
  // leaves the notice as it is while the shell goes on.
  const force = () => forcing.run(async () => setCheck((await forceDesktopUpdate()) ?? check));

  if (check.status === "available")
    return <Notice tone="accent">发现新版本 v{check.newVersion}！请点击左下角通知进行更新。</Notice>;
  if (check.status === "error") {
    // Undefined where the bridge has no openUpdateLog; the error is then shown without an action.
    const log = bridge?.openUpdateLog && (
      <Button kind="quiet" size="sm" onClick={() => bridge.openUpdateLog?.()}>
        查看更新日志
      </Button>
    );
    return (
      <Notice tone="danger" action={log}>
        检查更新失败: {check.error}
      </Notice>
    );
  }
  // Forcing is offered only when no newer version was found, the app is not IS_DESKTOP_REMOTE and
  // the bridge has forceApplyUpdate.
  const again = !IS_DESKTOP_REMOTE && bridge?.forceApplyUpdate && (
    <Button kind="quiet" size="sm" busy={forcing.isBusy} onClick={force}>
      {forcing.isBusy ? "强制更新中..." : "强制重新更新"}
    </Button>
  );
  return (
    <Notice tone="success" icon={<CircleCheck size={14} />} action={again}>
      {IS_DESKTOP_REMOTE ? "系统已直接更新到最新版本" : "当前已是最新版本"}
    </Notice>
  );
}

/** `onVersion` hears of the running version where a check has read it anew. */
export function UpdateCard({ onVersion }: { onVersion(version: string): void }) {
  const [check, setCheck] = useState<UpdateCheck>();
  const { run, isBusy } = useAction();
  const checkNow = () =>
    run(async () => {
      // Takes the last result away first, so that it does not pass for the new one while the check
      // runs.
      setCheck(undefined);
      const found = await checkDesktopUpdate();
      setCheck(found);
      // A failed check carries no running version, nor does a shell's own answer unless
      // IS_DESKTOP_REMOTE holds. The caller then keeps the version it has.
      if (found.running) onVersion(found.running);
    });

  return (
    <SettingsGroupCard>
      <SettingsRow title="检查更新" desc={description()}>
        {IS_NATIVE_APP && <VersionUpdateControl variant="inline" />}
        {IS_DESKTOP_SHELL && !IS_NATIVE_APP && (
          <Button icon={<RefreshCw size={14} />} busy={isBusy} onClick={checkNow}>
            {isBusy ? "检查中..." : "检查更新"}
          </Button>
        )}
      </SettingsRow>
      {check && (
        <div className="px-4 pb-3">
          <CheckOutcome check={check} setCheck={setCheck} />
        </div>
      )}
    </SettingsGroupCard>
  );
}
