/*
 * Works out from plain rows, without touching the database, how a thread appears. The copies are
 * grouped into messages, each message is summed up from its copies, and the thread's labels and
 * lists follow from the messages and from the roles of all folders involved. `relist` feeds it and
 * stores the outcome, so a change here reaches a thread only when that is relisted.
 */
import { groupBy } from "common/groupBy";
import type { FolderRole, Place } from "../records";
import { FLAG } from "../servers/mail-server";

/** A copy that is shown, with what its message and its folder are. */
export interface ShownCopy {
  message: number;
  time: number;
  draft: number;
  category: string;
  folder: number;
  /**
   * Null for a folder without a role, which then counts as a label of the user.
   */
  role: FolderRole | null;
  flags: number;
}

/**
 * The first match wins: a message with copies in the bin and in the archive has the place
 * "archive".
 */
const FOREMOST: Place[] = ["inbox", "sent", "drafts", "archive", "spam", "bin"];
/**
 * The archive has no label of its own; such a thread shows only in the list `archive`.
 */
const ROLE_LABELS = { inbox: "INBOX", sent: "SENT", drafts: "DRAFT", spam: "SPAM", bin: "TRASH" };

export const folderLabelId = (folder: number) => `folder-${folder}`;
export const ownLabelId = (label: number) => `label-${label}`;

/**
 * Needs at least one copy, which a group always has. What belongs to the message is taken from the
 * first copy, while the marks are gathered from all: one unseen copy makes it unread, one flagged
 * copy makes it starred. A folder without a role counts as the archive.
 */
function describeMessage(copies: ShownCopy[]) {
  const [{ message, time, draft, category }] = copies as [ShownCopy];
  return {
    id: message,
    time,
    draft,
    category,
    place: FOREMOST.find((place) => copies.some(({ role }) => (role ?? "archive") === place)) as Place,
    unread: !draft && copies.some(({ flags }) => !(flags & FLAG.seen)),
    starred: copies.some(({ flags }) => flags & FLAG.flagged),
    important: copies.some(({ flags }) => flags & FLAG.important),
  };
}

/** What a thread and its messages show, and the lists that it stands in. Undefined when nothing of it is shown. */
export function describeThread(copies: ShownCopy[], labels: number[], hasWakeTime: boolean) {
  const messages = [...groupBy(copies, ({ message }) => message).values()]
    .map(describeMessage)
    .sort((a, b) => a.time - b.time || a.id - b.id);
  const written = messages.filter(({ draft }) => !draft);
  // A draft is the latest only when the thread has nothing else, even if it is newer than the
  // mails.
  const latest = written.at(-1) ?? messages.at(-1);
  if (!latest) return undefined;

  const roles = new Set(copies.map(({ role }) => role));
  // One copy outside the bin and spam is enough to keep the thread in the ordinary lists.
  const isKept = copies.some(({ role }) => role !== "bin" && role !== "spam");
  const has = (mark: "unread" | "starred" | "important") => messages.some((message) => message[mark]);
  // The set is needed because several messages of a thread may lie in the same folder.
  const userLabels = [
    ...new Set(copies.filter(({ role }) => !role).map(({ folder }) => folderLabelId(folder))),
    ...labels.map(ownLabelId),
  ];
  // Another program may have moved it out of the inbox meanwhile.
  const isSnoozed = hasWakeTime && roles.has("inbox");
  // A snoozed thread still has its copy in the inbox but leaves that list.
  const inInbox = roles.has("inbox") && !isSnoozed;
  const those = (conditions: Record<string, boolean>) =>
    Object.keys(conditions).filter((name) => conditions[name]);

  // For example, a read, unstarred thread with copies in the inbox and in folder 7 and with a wake
  // time gets the lists `all`, `snoozed` and `folder-7`. It is not in `archive`, since that asks
  // for the role itself and not for `inInbox`.
  return {
    messages,
    latest,
    total: written.length,
    unread: has("unread"),
    labelIds: [
      ...Object.entries(ROLE_LABELS)
        .filter(([role]) => (role === "inbox" ? inInbox : roles.has(role as FolderRole)))
        .map(([, label]) => label),
      ...those({
        UNREAD: has("unread"),
        STARRED: has("starred"),
        IMPORTANT: has("important"),
        SNOOZED: isSnoozed,
      }),
      (written[0] ?? latest).category,
      ...userLabels,
    ],
    lists: [
      ...those({
        all: isKept,
        inbox: inInbox,
        unread: inInbox && has("unread"),
        starred: isKept && has("starred"),
        sent: roles.has("sent"),
        spam: roles.has("spam"),
        bin: roles.has("bin"),
        archive: (roles.has("archive") || roles.has(null)) && !roles.has("inbox"),
        snoozed: isSnoozed,
      }),
      ...(isKept ? userLabels : []),
    ],
  };
}
