import { parseJson } from "common/json";
import { notFound } from "../core/http";
import type { Condition, ListedThread, Thread } from "./records";
import type { MailServices } from "./services";
import { mailboxesOf } from "./store/mailbox-rows";
import { AMONG, asList } from "./store/openStore";
import { type MessageRow, toMessage } from "./store/rows";
import { mayHoldText } from "./store/text-marks";

/** The place of an entry in its list; the next page begins after it. */
export interface Cursor {
  time: number;
  id: number;
}

interface ThreadQuery {
  /** Without it all of the user's, merged by time. */
  mailbox?: number;
  /** "inbox", "unread", "starred", "sent", "draft", "archive", "snoozed", "spam", "bin", "all", or a user label's id. */
  list: string;
  /** All of them must be on the thread. */
  labelIds?: string[];
  /** Over the table `threads`; it may reach `messages` and `texts` through `threads.id`. */
  where?: Condition;
  after?: Cursor;
  limit?: number;
}

interface ThreadColumns {
  tags: string;
  total: number;
  wake_at: number | null;
}

const COLUMNS = "messages.*, tags, total, wake_at";
const END: Cursor = { time: Number.MAX_SAFE_INTEGER, id: 0 };

/** Both take a mailbox, a list, and a cursor's time and id. In "draft" the entries are the drafts themselves. */
const WALKS = {
  threads: (condition: string) => `SELECT ${COLUMNS}, threads.id AS entry
    FROM listings CROSS JOIN threads ON threads.id = listings.thread CROSS JOIN messages ON messages.id = latest
    WHERE listings.mailbox = ? AND list = ? AND (listings.time, listings.thread) < (?, ?) AND ${condition}
    ORDER BY listings.time DESC, listings.thread DESC LIMIT ?`,
  drafts: (condition: string) => `SELECT ${COLUMNS}, messages.id AS entry
    FROM messages CROSS JOIN threads ON threads.id = messages.thread
    WHERE messages.mailbox = ? AND place = ? AND (time, messages.id) < (?, ?) AND ${condition}
    ORDER BY time DESC, messages.id DESC LIMIT ?`,
};

/** For `where`: some shown message of the thread holds this text in its subject, its people or its body. */
export function threadHoldsText(text: string): Condition {
  const sought = text.toLowerCase();
  const isWorthReading = mayHoldText("held.id", sought);
  return {
    sql: `EXISTS (SELECT 1 FROM messages AS held CROSS JOIN texts ON texts.message = held.id
      WHERE held.thread = threads.id AND ${isWorthReading.sql} AND instr(texts.text, ?) AND held.place IS NOT NULL)`,
    values: [...isWorthReading.values, sought],
  };
}

function toListedThread(row: MessageRow & ThreadColumns): ListedThread {
  const labelIds = row.tags.trim().split(" ");
  return {
    id: row.thread,
    mailbox: row.mailbox,
    latest: toMessage(row),
    total: row.total,
    labelIds,
    wakeAt: labelIds.includes("SNOOZED") ? row.wake_at : null,
  };
}

/** Reading threads and their lists. */
export function createThreads({ store }: MailServices) {
  function get(owner: number, id: number): Thread {
    const row = store.get<MessageRow & ThreadColumns & { summary: string | null }>(
      `SELECT ${COLUMNS}, summary FROM threads JOIN messages ON messages.id = latest WHERE threads.id = ? AND owner = ?`,
      id,
      owner,
    );
    if (!row) throw notFound("邮件不存在或已被删除");
    const messages = store.all<MessageRow>(
      "SELECT * FROM messages WHERE thread = ? AND place IS NOT NULL ORDER BY time, id",
      id,
    );
    const summary = row.summary ? (parseJson(row.summary) as Thread["summary"]) : undefined;
    return { ...toListedThread(row), messages: messages.map(toMessage), summary };
  }

  const chosen = (owner: number, mailbox?: number) =>
    mailboxesOf(store, owner).filter(({ id }) => id === (mailbox ?? id));

  return {
    get,

    /** Newest first. In "draft" each entry's `latest` is the draft. */
    list(owner: number, { mailbox, list, labelIds = [], where, after = END, limit = 50 }: ThreadQuery) {
      const condition = [...labelIds.map(() => "instr(tags, ?)"), `(${where?.sql ?? "1"})`].join(" AND ");
      const rows = chosen(owner, mailbox)
        .flatMap(({ id }) =>
          store.all<MessageRow & ThreadColumns & { entry: number }>(
            WALKS[list === "draft" ? "drafts" : "threads"](condition),
            id,
            list === "draft" ? "drafts" : list,
            after.time,
            after.id,
            ...labelIds.map((label) => ` ${label} `),
            ...(where?.values ?? []),
            limit + 1,
          ),
        )
        .sort((a, b) => b.time - a.time || b.entry - a.entry);
      const last = rows.length > limit ? rows[limit - 1] : undefined;
      const next: Cursor | undefined = last && { time: last.time, id: last.entry };
      return { threads: rows.slice(0, limit).map(toListedThread), next };
    },

    /** The entries of a list, or its unread ones. */
    count(
      owner: number,
      { mailbox, list, unread }: Pick<ThreadQuery, "mailbox" | "list"> & { unread?: boolean },
    ) {
      const sql =
        list === "draft"
          ? "SELECT count(*) AS count FROM messages WHERE mailbox = ? AND place = ?"
          : "SELECT count(*) AS count FROM listings WHERE mailbox = ? AND list = ?";
      const countIn = (id: number) =>
        store.get<{ count: number }>(
          unread ? `${sql} AND unread = 1` : sql,
          id,
          list === "draft" ? "drafts" : list,
        );
      return chosen(owner, mailbox).reduce((sum, { id }) => sum + (countIn(id)?.count ?? 0), 0);
    },

    keepSummary(id: number, summary: Thread["summary"]) {
      store.run("UPDATE threads SET summary = ? WHERE id = ?", JSON.stringify(summary), id);
    },

    forgetSummaries(owner: number) {
      const sql = `UPDATE threads SET summary = NULL WHERE mailbox ${AMONG} AND summary IS NOT NULL`;
      store.run(sql, asList(chosen(owner).map(({ id }) => id)));
    },
  };
}
