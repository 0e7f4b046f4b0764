import { type DesktopUpdateCheckResult, IS_DESKTOP_REMOTE } from "@/core/host";
import type { UpdateInfo } from "@/core/updates/update-info";

/** A shell that shows the hosted site can only install a new core of which it knows the version. */
export const isOffered = ({ hasUpdate, requiresReinstall, targetShellVersion }: DesktopUpdateCheckResult) =>
  Boolean(hasUpdate && (!IS_DESKTOP_REMOTE || !requiresReinstall || targetShellVersion));

/** What a shell announces by itself. The pages of the hosted site come from the server, not from the shell. */
export const isWorthAnnouncing = ({ requiresReinstall, targetShellVersion }: Partial<UpdateInfo>) =>
  !IS_DESKTOP_REMOTE || Boolean(requiresReinstall && targetShellVersion);

export function describeDesktopUpdate(found: DesktopUpdateCheckResult): UpdateInfo {
  const { requiresReinstall, targetShellVersion, shellVersion, remote, local } = found;
  const { prepared, preparedInstaller } = found;
  return {
    version: (requiresReinstall ? targetShellVersion : remote?.version) ?? "",
    currentVersion: (requiresReinstall ? shellVersion : local?.version) ?? "",
    notes: remote?.notes,
    ready: Boolean(preparedInstaller?.ready || prepared?.ready),
    size: preparedInstaller?.size || prepared?.size || remote?.update?.size || 0,
    requiresReinstall,
    targetShellVersion,
  };
}
