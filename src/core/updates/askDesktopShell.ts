import { desktopBridge } from "../host";

/** What the shell finds, and the version on offer. Asks through the update card, so that it opens with an update. */
export async function askDesktopShell() {
  const found = await (window.__checkForUpdates
    ? window.__checkForUpdates()
    : desktopBridge()?.checkUpdate?.());
  return { found, version: (found?.requiresReinstall && found.targetShellVersion) || found?.remote?.version };
}
