import type { ListResponse } from "imapflow";
import type { FolderRole } from "../records";
import type { ServerFolder } from "./mail-server";

const ROLES_BY_MARK: Record<string, FolderRole> = {
  "\\Inbox": "inbox",
  "\\Sent": "sent",
  "\\Drafts": "drafts",
  "\\Archive": "archive",
  "\\Junk": "spam",
  "\\Trash": "bin",
};
/** Beside the names that the library knows. */
const ROLES_BY_NAME = new Map<string, FolderRole>([
  ["已删除", "bin"],
  ["草稿夹", "drafts"],
]);
/** Views of mail that lies in other folders, and names that hold none. */
const NO_FOLDERS = ["\\All", "\\Flagged", "\\Important", "\\Noselect", "\\NoSelect", "\\NonExistent"];

type Listed = Pick<ListResponse, "path" | "name" | "delimiter" | "flags" | "specialUse">;

/** With `hasLabels` the server keeps all mail in one folder, and shows its labels as further ones. */
export function toServerFolders(listed: Listed[], hasLabels: boolean): ServerFolder[] {
  const taken = new Set<FolderRole>();
  function claim(role: FolderRole | undefined) {
    if (!role || taken.has(role)) return null;
    taken.add(role);
    return role;
  }
  const isArchive = ({ flags }: Listed) => hasLabels && flags.has("\\All");
  const real = listed.filter(
    (folder) => isArchive(folder) || !NO_FOLDERS.some((mark) => folder.flags.has(mark)),
  );
  const markOf = (folder: Listed) => {
    const role = ROLES_BY_MARK[folder.specialUse ?? ""];
    return isArchive(folder) ? "archive" : hasLabels && role === "archive" ? undefined : role;
  };
  const marked = real.map((folder) => claim(markOf(folder)));
  return real
    .map(({ path, name, delimiter }, index) => ({
      path,
      name: (delimiter ? path.split(delimiter).join("/") : path).replace(/^INBOX\//, ""),
      role: marked[index] ?? claim(ROLES_BY_NAME.get(name)),
    }))
    .filter(({ role }) => role || !hasLabels);
}
