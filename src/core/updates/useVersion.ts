import { useEffect, useState } from "react";
import { useAction } from "../async";
import { desktopBridge, IS_DESKTOP_REMOTE } from "../host";
import { useToast } from "../ui";
import { AndroidAppUpdates, isAndroidUpdatePluginAvailable } from "./android/plugin";
import { getAndroidUpdateState, onAndroidUpdateChange, showAndroidUpdatePrompt } from "./android/state";
import { getAppVersion } from "./app-version";
import { findUpdate, type UpdateFinding } from "./findUpdate";
import { getUpdateInfo, UPDATE_AVAILABLE, UPDATE_OPEN } from "./update-info";
import { fetchServerVersion } from "./version";
import { takeSyncNotice } from "./web-update";

async function readVersion(): Promise<string> {
  if (isAndroidUpdatePluginAvailable()) return (await AndroidAppUpdates.getAppInfo()).version || "未知";
  const shell = IS_DESKTOP_REMOTE ? undefined : desktopBridge();
  const source = await (shell?.getVersion ? shell.getVersion() : fetchServerVersion());
  return getAppVersion() || source?.version || "未知";
}

/** The version on show and whether there is a newer one. */
export function useVersion() {
  const [label, setLabel] = useState("...");
  const [status, setStatus] = useState<UpdateFinding["status"]>("idle");
  const { run, isBusy: checking } = useAction();
  const toast = useToast();

  useEffect(() => {
    let left = false;
    const arrived = IS_DESKTOP_REMOTE && takeSyncNotice();
    if (arrived) {
      setLabel(arrived);
      setStatus("latest");
    }
    readVersion()
      .catch(() => "未知")
      .then((version) => !left && setLabel(version));

    const followWeb = () => getUpdateInfo() && setStatus("available");
    const followAndroid = () => {
      const { app, release } = getAndroidUpdateState();
      if (app) setLabel(app.version);
      if (release) setStatus("available");
    };
    followWeb();
    followAndroid();
    window.addEventListener(UPDATE_AVAILABLE, followWeb);
    const endAndroid = onAndroidUpdateChange(followAndroid);
    return () => {
      left = true;
      window.removeEventListener(UPDATE_AVAILABLE, followWeb);
      endAndroid();
    };
  }, []);

  async function check() {
    setStatus("idle");
    const { status, version, notice } = await findUpdate();
    setStatus(status);
    if (version) setLabel(version);
    if (notice) toast[notice.type](notice.message);
  }

  /** Opens the card of a known update, or looks for one. */
  function open() {
    if (isAndroidUpdatePluginAvailable() && getAndroidUpdateState().release) showAndroidUpdatePrompt();
    else if (status === "available" && getUpdateInfo()) window.dispatchEvent(new Event(UPDATE_OPEN));
    else run(check);
  }

  return { label, status, checking, open };
}
