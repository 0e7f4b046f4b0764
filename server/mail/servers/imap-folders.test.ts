import { expect, test } from "vitest";
import { toServerFolders } from "./imap-folders";

const listed = (path: string, specialUse?: string, delimiter = "/") => ({
  path,
  name: path.split(delimiter).at(-1) ?? "",
  delimiter,
  specialUse,
  flags: new Set(specialUse ? [specialUse] : []),
});
const inbox = listed("INBOX", "\\Inbox");

test.each([
  [
    "names that the library lacks",
    false,
    [listed("已删除"), listed("草稿夹")],
    { 已删除: "bin", 草稿夹: "drafts" },
  ],
  [
    "a mark before a name",
    false,
    [listed("已删除"), listed("Trash", "\\Trash")],
    { 已删除: null, Trash: "bin" },
  ],
  ["levels below the inbox", false, [listed("INBOX.项目.星河", undefined, ".")], { "项目/星河": null }],
  [
    "views and mere parents",
    false,
    [listed("All", "\\All"), listed("Shared", "\\Noselect"), listed("其他文件夹", "\\NoSelect")],
    {},
  ],
  [
    "one folder with all mail, and labels",
    true,
    [
      listed("Archive", "\\Archive"),
      listed("[G]/All", "\\All"),
      listed("[G]/Starred", "\\Flagged"),
      listed("Work"),
    ],
    { "[G]/All": "archive" },
  ],
])("%s", (_, hasLabels, folders, roles) => {
  const found = toServerFolders([inbox, ...folders], hasLabels).map(({ name, role }) => [name, role]);
  expect(Object.fromEntries(found)).toEqual({ INBOX: "inbox", ...roles });
});
