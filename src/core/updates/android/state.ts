import type { AndroidRelease } from "common/android-release";
import type { AndroidAppInfo } from "./plugin";

export interface AndroidUpdateState {
  status: "idle" | "checking" | "available" | "ready" | "downloading" | "installer" | "permission" | "error";
  /** The card may show. */
  visible: boolean;
  /** The user asked for the card, so it shows even while they type. */
  manual: boolean;
  /** The plugin holds the release downloaded and verified. */
  ready: boolean;
  /** Of the download, in per cent. */
  progress: number;
  app?: AndroidAppInfo;
  release?: AndroidRelease;
  message?: string;
}

const CHANGED = "brenlow:android-update-changed";

let state: AndroidUpdateState = { status: "idle", visible: false, manual: false, ready: false, progress: 0 };

export const getAndroidUpdateState = () => state;

export function setAndroidUpdateState(patch: Partial<AndroidUpdateState>) {
  state = { ...state, ...patch };
  window.dispatchEvent(new Event(CHANGED));
}

export function showAndroidUpdatePrompt() {
  if (state.release) setAndroidUpdateState({ visible: true, manual: true });
}

export function onAndroidUpdateChange(listener: () => void): () => void {
  window.addEventListener(CHANGED, listener);
  return () => window.removeEventListener(CHANGED, listener);
}
