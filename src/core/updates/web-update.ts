import { startPolling } from "../async";
import { APP_ORIGIN, IS_NATIVE_APP } from "../host";
import { sessionStore } from "../storage";
import { getAppVersion } from "./app-version";
import { reloadPage } from "./reloadPage";
import { assertNoUnsavedWork } from "./unsaved-work";
import { getUpdateInfo, publishUpdateInfo, type UpdateInfo } from "./update-info";
import { fetchServerVersion, isNewerVersion } from "./version";

const FIRST_CHECK_AFTER_MS = 5000;
const CHECK_EVERY_MS = 30 * 60_000;
const CHECK_AT_MOST_EVERY_MS = 5 * 60_000;
const CHECK_TIMEOUT_MS = 10_000;

/** The version that this tab is reloading into. */
const RELOAD_ATTEMPT = "app-version-reload-attempt";
/** The version that such a reload has reached. */
const SYNC_NOTICE = "app-version-sync-notice";

let webCheckRunning = false;
let lastWebCheckAt = 0;

/** Elsewhere the page is a copy that a reload would not renew. */
const comesFromTheServer = () =>
  /^https?:$/.test(location.protocol) &&
  !["localhost", "127.0.0.1"].includes(location.hostname) &&
  (!IS_NATIVE_APP || location.origin === APP_ORIGIN);

/** Looks for a newer build of the web client. Gives the update on offer, whichever way it was found. */
export async function checkWebVersion(force = false): Promise<UpdateInfo | undefined> {
  const running = getAppVersion();
  if (!running || !comesFromTheServer()) return undefined;
  const checkedLately = Date.now() - lastWebCheckAt < CHECK_AT_MOST_EVERY_MS;
  if (webCheckRunning || (checkedLately && !force)) return getUpdateInfo();

  webCheckRunning = true;
  lastWebCheckAt = Date.now();
  try {
    const { version, notes } = await fetchServerVersion(AbortSignal.timeout(CHECK_TIMEOUT_MS));
    if (version && isNewerVersion(version, running)) {
      publishUpdateInfo({ version, currentVersion: running, notes: notes ?? "", web: true });
    }
  } finally {
    webCheckRunning = false;
  }
  return getUpdateInfo();
}

export function reloadIntoWebUpdate() {
  assertNoUnsavedWork();
  const update = getUpdateInfo();
  if (!update?.web) return;
  sessionStore.write(RELOAD_ATTEMPT, update.version);
  reloadPage("_vc");
}

function noteArrival(running: string) {
  if (sessionStore.read(RELOAD_ATTEMPT) !== running) return;
  sessionStore.write(SYNC_NOTICE, running);
  sessionStore.remove(RELOAD_ATTEMPT);
}

/** The version that an update has just brought this tab to; told once. */
export function takeSyncNotice(): string | null {
  const version = sessionStore.read(SYNC_NOTICE);
  sessionStore.remove(SYNC_NOTICE);
  return version;
}

export function scheduleVersionChecks() {
  const running = getAppVersion();
  if (!running) return;
  noteArrival(running);
  startPolling({
    firstAfterMs: FIRST_CHECK_AFTER_MS,
    everyMs: CHECK_EVERY_MS,
    whileHidden: true,
    whileOffline: true,
    ask: checkWebVersion,
  });
}
