import { setTimeout as wait } from "node:timers/promises";
import { notFound } from "../core/http";
import { parseMail } from "./mime/parseMail";
import type { MailSource, ParsedMail } from "./mime/types";
import type { Annotations, Condition, Message, Place } from "./records";
import { change, type MailServices } from "./services";
import { applyMoves, MARK_FLAGS, type Marks, movableCopies, retireDraft, setFlag } from "./store/changes";
import { storedLength, storedSource, storeSource } from "./store/intake";
import { planMoves } from "./store/moves";
import { relist } from "./store/relist";
import { type MessageRow, toMessage, withoutNul } from "./store/rows";

interface MessageQuery {
  mailbox?: number;
  places?: Place[];
  /** Over the table `messages`. */
  where?: Condition;
  limit: number;
  offset?: number;
}

const ANNOTATION_COLUMNS: Record<keyof Annotations, string> = {
  aiSummary: "ai_summary",
  aiCategory: "ai_category",
  aiPriority: "ai_priority",
  replyDraft: "reply_draft",
};

/** Of sources whose mails stay parsed: every change in a thread has all of it asked for again. */
const REMEMBERED_BYTES = 16 * 2 ** 20;

/** Of sources that `inTurn` has parsed side by side: that takes many times their size. */
const PARSED_AT_ONCE = 8 * 2 ** 20;

export type Messages = ReturnType<typeof createMessages>;

/** Single messages, found by their ids among all mailboxes of a user. */
export function createMessages(services: MailServices) {
  const { store, files, syncs } = services;
  const parsed = new Map<number, { mail: Promise<ParsedMail>; size: number }>();

  function find(owner: number, id: number): Message | undefined {
    const sql = "SELECT * FROM messages WHERE id = ? AND owner = ? AND place IS NOT NULL";
    const row = store.get<MessageRow>(sql, id, owner);
    return row && toMessage(row);
  }

  function get(owner: number, id: number): Message {
    const message = find(owner, id);
    if (!message) throw notFound("邮件不存在或已被删除");
    return message;
  }

  /** The raw mail, with its large files apart. A large one is fetched the first time, and kept. */
  async function source(owner: number, id: number): Promise<MailSource> {
    const { mailbox } = get(owner, id);
    const stored = storedSource(store, id);
    if (!stored) return syncs.of(mailbox).fetchSource(id);
    if (stored.files.length > 0) return stored;
    // Mails were once stored whole.
    const apart = await files.takeApart(owner, stored.text);
    if (apart.files.length > 0 && find(owner, id)) storeSource(store, id, apart);
    return apart;
  }

  async function read(owner: number, id: number): Promise<ParsedMail> {
    const { draft } = get(owner, id);
    const known = parsed.get(id);
    // Another mail may have taken its place since, as after the notice of a scanner.
    if (known && !draft && known.size === storedLength(store, id)) {
      parsed.delete(id);
      parsed.set(id, known);
      return known.mail;
    }
    const raw = await source(owner, id);
    const mail = parseMail(raw);
    if (draft) return mail;
    parsed.set(id, { mail, size: raw.text.length });
    let size = [...parsed.values()].reduce((sum, one) => sum + one.size, 0);
    for (const [oldest, one] of parsed) {
      if (size <= REMEMBERED_BYTES) break;
      parsed.delete(oldest);
      size -= one.size;
    }
    return mail;
  }

  async function arrive({ id, mailbox }: Message) {
    if (storedLength(store, id) === undefined) await syncs.of(mailbox).fetchSource(id);
  }

  /**
   * For work that reads many mails. It gets them in their order, and after a large one the next only when it is done. What
   * is still on its server comes before all that, side by side: `arrival` tells how it went.
   */
  async function inTurn<Result>(
    messages: Message[],
    work: (message: Message, arrival: Promise<void>) => Promise<Result>,
  ): Promise<Result[]> {
    const arrivals = messages.map((message) => ({ message, arrival: arrive(message) }));
    await Promise.allSettled(arrivals.map(({ arrival }) => arrival));
    const results: Promise<Result>[] = [];
    let [size, began] = [0, performance.now()];
    for (const { message, arrival } of arrivals) {
      if (size > PARSED_AT_ONCE) {
        await Promise.all(results);
        // Requests have come in the meantime, and need several turns of the event loop each.
        await wait((performance.now() - began) / 50);
        [size, began] = [0, performance.now()];
      }
      size += storedLength(store, message.id) ?? 0;
      results.push(work(message, arrival));
    }
    return Promise.all(results);
  }

  function changeMessage(owner: number, id: number, work: (message: Message) => void) {
    const message = get(owner, id);
    change(services, owner, () => {
      work(message);
      relist(store, [message.thread]);
    });
  }

  return {
    find,
    get,
    source,
    /** Shared: nobody may change it. */
    read,
    inTurn,

    /** Newest first, then by id. */
    list(owner: number, { mailbox, places = ["inbox"], where, limit, offset = 0 }: MessageQuery): Message[] {
      if (!store.exists() || places.length === 0) return [];
      // The plus keeps the database from choosing the owner's index where the mailbox's is the narrower one.
      const whose = mailbox === undefined ? "owner = ?" : "+owner = ? AND mailbox = ?";
      // One walk down the index for each place, merged: nothing is sorted, and the search stops at a full page.
      const walk = `SELECT * FROM messages WHERE ${whose} AND place = ? AND (${where?.sql ?? "1"})`;
      const values = (place: Place) => [
        owner,
        ...(mailbox === undefined ? [] : [mailbox]),
        place,
        ...(where?.values ?? []),
      ];
      return store
        .all<MessageRow>(
          `${places.map(() => walk).join(" UNION ALL ")} ORDER BY time DESC, id DESC LIMIT ? OFFSET ?`,
          ...places.flatMap(values),
          limit,
          offset,
        )
        .map(toMessage);
    },

    /** What has arrived, and was not settled before the process ended. Oldest first, of all users. */
    unsettledArrivals: () =>
      store.exists()
        ? store
            .all<MessageRow>(
              "SELECT messages.* FROM arrivals JOIN messages ON messages.id = message ORDER BY id",
            )
            .map(toMessage)
        : [],
    settleArrival: (id: number) =>
      void store.withoutFlush(() => store.run("DELETE FROM arrivals WHERE message = ?", id)),

    mark: (owner: number, id: number, marks: Marks) =>
      changeMessage(owner, id, () => {
        for (const [mark, flag] of Object.entries(MARK_FLAGS)) {
          const isSet = marks[mark as keyof Marks];
          if (isSet !== undefined) setFlag(store, [id], flag, isSet);
        }
      }),

    move: (owner: number, id: number, to: "inbox" | "archive" | "spam" | "bin") =>
      changeMessage(owner, id, ({ mailbox, thread, draft }) => {
        if (draft && to === "bin") retireDraft(store, id);
        applyMoves(store, mailbox, thread, planMoves(movableCopies(store, "id", id), to));
      }),

    /** What is absent stays; null removes. */
    annotate(owner: number, id: number, patch: Partial<Annotations>) {
      get(owner, id);
      change(services, owner, () => {
        for (const [field, column] of Object.entries(ANNOTATION_COLUMNS)) {
          const value = patch[field as keyof Annotations];
          if (value === undefined) continue;
          const stored = typeof value === "string" ? withoutNul(value) : value;
          store.run(`UPDATE messages SET ${column} = ? WHERE id = ?`, stored, id);
        }
      });
    },
  };
}
