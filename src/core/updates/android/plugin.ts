import type { AndroidRelease } from "common/android-release";
import { nativePlugins, type PluginListenerHandle } from "../../host";

/** The installed package. */
export interface AndroidAppInfo {
  channel: string;
  version: string;
  versionCode: number;
  packageName: string;
}

/** The package that the plugin has downloaded, if any. */
export interface HeldPackage extends Partial<Omit<AndroidRelease, "url">> {
  ready?: boolean;
}

interface AndroidAppUpdatesPlugin {
  getAppInfo(): Promise<AndroidAppInfo>;
  getUpdateState(): Promise<HeldPackage>;
  /** Downloads the package and verifies its size and hash. */
  downloadUpdate(options: { release: AndroidRelease }): Promise<{ ready: boolean }>;
  /** Opens the system's own installer. */
  installUpdate(): Promise<{ status: string }>;
  /** Leads to the system setting that lets this app install packages. */
  requestInstallPermission(): Promise<{ granted: boolean }>;
  addListener(
    event: "downloadProgress",
    listener: (progress: { received: number; total: number }) => void,
  ): Promise<PluginListenerHandle>;
}

const NAME = "AndroidAppUpdates";
export const AndroidAppUpdates = nativePlugins.register<AndroidAppUpdatesPlugin>(NAME);
export const isAndroidUpdatePluginAvailable = () => nativePlugins.isAvailable(NAME);
