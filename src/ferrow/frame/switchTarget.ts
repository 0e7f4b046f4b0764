export const UNIFIED_PATH = "/mail/unified";

/** Where a choice of account, folder and label leads. Without a folder, the one that is shown stays. */
export function switchTarget(currentPath: string, account: string, folder?: string, label?: string) {
  if (account === "all")
    return folder && folder !== "inbox" ? `${UNIFIED_PATH}?folder=${folder}` : UNIFIED_PATH;
  const staysInFolder = !folder && currentPath.startsWith("/mail/") && currentPath !== UNIFIED_PATH;
  const path = staysInFolder ? currentPath : `/mail/${folder || "inbox"}`;
  return label ? `${path}?labels=${encodeURIComponent(label)}` : path;
}
