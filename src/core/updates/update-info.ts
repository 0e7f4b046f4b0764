/** A newer version of the web client or of the desktop shell. */
export interface UpdateInfo {
  version: string;
  currentVersion: string;
  notes?: string;
  /** A new build of the web client: reloading the page applies it. */
  web?: boolean;
  /** The desktop shell has downloaded and verified the update. */
  ready?: boolean;
  /** In bytes; 0 when unknown. */
  size?: number;
  /** The update brings a new core of the desktop shell and needs its full installer. */
  requiresReinstall?: boolean;
  targetShellVersion?: string;
}

export const UPDATE_AVAILABLE = "brenlow:update-available";
/** Asks the update card to open. */
export const UPDATE_OPEN = "brenlow:update-open";

let updateInfo: UpdateInfo | undefined;

export const getUpdateInfo = () => updateInfo;

export function publishUpdateInfo(info: UpdateInfo) {
  // The new shell brings a new web client with it, not the other way round.
  if (updateInfo?.requiresReinstall && info.web) return;
  updateInfo = info;
  window.dispatchEvent(new CustomEvent(UPDATE_AVAILABLE, { detail: info }));
}
