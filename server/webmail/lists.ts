import type { LabelCount, ThreadListPage, UnifiedInboxPage } from "common/webmail";
import type { Cursor, Mailbox } from "../mail";
import type { Caller } from "./caller";
import { compileSearch } from "./search/compileSearch";
import { createLabelNamer, toConnection, toSummary } from "./views";

interface ListQuery {
  q?: string;
  folder?: string;
  labelIds?: string[];
  cursor?: string | null;
  limit?: number;
}

const FOLDERS = ["inbox", "unread", "starred", "sent", "draft", "archive", "snoozed", "spam", "bin", "all"];

function toCursor(text: ListQuery["cursor"]): Cursor | undefined {
  const [, time, id] = /^(-?\d{1,16})_(\d{1,15})$/.exec(text ?? "") ?? [];
  return time ? { time: Number(time), id: Number(id) } : undefined;
}

/** The sidebar opens a label in the inbox. The label's own list is the shorter walk. */
function walkOf(folder: string, labelIds: string[]) {
  const label = labelIds.find((id) => /^(label|folder)-/.test(id));
  if (!label || folder !== "inbox") return { list: folder, labelIds };
  // What lies in a folder of the server is in no inbox, and would never show.
  return { list: label, labelIds: label.startsWith("folder-") ? labelIds : [...labelIds, "INBOX"] };
}

/** A page of one mailbox, or of all. */
export function findThreads(caller: Caller, mailbox: Mailbox | undefined, query: ListQuery) {
  const { q = "", folder = "inbox", labelIds = [], cursor, limit } = query;
  const { mail, owner } = caller;
  const named = FOLDERS.includes(folder) ? folder : "inbox";
  const { threads, next } = mail.threads.list(owner, {
    mailbox: mailbox?.id,
    ...walkOf(named, labelIds),
    where: compileSearch(caller, mailbox ? [mailbox] : mail.mailboxes.list(owner), q),
    after: toCursor(cursor),
    limit,
  });
  const labelsOf = createLabelNamer(caller);
  return {
    threads: threads.map((thread) => ({
      id: String(named === "draft" ? thread.latest.id : thread.id),
      connectionId: String(thread.mailbox),
      summary: toSummary(thread, labelsOf(thread)),
    })),
    nextPageToken: next ? `${next.time}_${next.id}` : "",
  };
}

const hasFailed = ({ state, syncError }: Mailbox) => state === "disconnected" || syncError !== null;
const isPending = (mailbox: Mailbox) => mailbox.syncing && !hasFailed(mailbox);

export const listThreads = (caller: Caller, mailbox: Mailbox, query: ListQuery): ThreadListPage => ({
  ...findThreads(caller, mailbox, query),
  syncing: isPending(mailbox),
  syncError: mailbox.syncError ?? undefined,
});

export function listUnified(caller: Caller, query: ListQuery): UnifiedInboxPage {
  const mailboxes = caller.mail.mailboxes.list(caller.owner);
  return {
    ...findThreads(caller, undefined, query),
    connections: mailboxes.map(toConnection),
    failedConnectionIds: mailboxes.filter(hasFailed).map(({ id }) => String(id)),
    pendingConnectionIds: mailboxes.filter(isPending).map(({ id }) => String(id)),
  };
}

const COUNTED = [
  { label: "inbox", list: "inbox", unread: true },
  { label: "drafts", list: "draft" },
  { label: "sent", list: "sent" },
  { label: "archive", list: "archive" },
  { label: "snoozed", list: "snoozed" },
  { label: "spam", list: "spam", unread: true },
  { label: "trash", list: "bin" },
];

export function countThreads({ mail, owner }: Caller, { id: mailbox }: Mailbox): LabelCount[] {
  const labels = mail.labels
    .list(owner, mailbox)
    .map(({ id, name }) => ({ label: name, list: id, unread: true }));
  return [...COUNTED, ...labels].map(({ label, list, unread }) => ({
    label,
    count: mail.threads.count(owner, { mailbox, list, unread }),
  }));
}
