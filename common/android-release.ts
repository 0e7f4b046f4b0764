export type AndroidChannel = "stable" | "staging";

export const ANDROID_PACKAGES: Record<AndroidChannel, string> = {
  stable: "com.kelvadore.brenlow",
  staging: "com.kelvadore.brenlow.staging",
};

/** A published package of the Android app. */
export interface AndroidRelease {
  /** Without the suffix of the channel. */
  version: string;
  versionCode: number;
  packageName: string;
  /** In bytes. */
  size: number;
  sha256: string;
  url: string;
  notes: string;
  /** yyyy-MM-dd */
  date: string;
}

const VERSION = /^(0|[1-9]\d*)\.(0|[1-9]\d*)\.(0|[1-9]\d*)$/;
/** What Android itself accepts. */
const HIGHEST_CODE = 2_147_483_647;

/** The number by which Android tells which of two packages is newer; none for what is no release version. */
export function versionCodeOf(version: unknown): number | undefined {
  const [, major, minor, patch] = VERSION.exec(typeof version === "string" ? version : "")?.map(Number) ?? [];
  if (major === undefined || minor === undefined || patch === undefined || minor > 999 || patch > 999) {
    return undefined;
  }
  const code = major * 1_000_000 + minor * 1000 + patch;
  return code >= 1 && code <= HIGHEST_CODE ? code : undefined;
}
