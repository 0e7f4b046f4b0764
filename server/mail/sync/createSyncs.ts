import { warmUpReading } from "../html/warmUpReading";
import type { MailServices } from "../services";
import { mailboxById } from "../store/mailbox-rows";
import { AMONG, asList } from "../store/openStore";
import { relist } from "../store/relist";
import { WAITING } from "../store/rows";
import { markNextRun } from "../store/text-marks";
import { createMailboxSync, type MailboxSync } from "./createMailboxSync";

const TICK_MS = 1000;
/** The machine has slept, or the process was busy. */
const PAUSE_MS = 30_000;
/** Longer than a busy process is ever late. */
const ASLEEP_MS = 150_000;
/**
 * Some servers refuse the right password while they are busy: it is tried again 10 minutes, 1 hour and 6 hours after that.
 * More would get the account locked.
 */
const SIGN_IN_AGAIN_AFTER_MS = [600_000, 3_000_000, 18_000_000];
/** A message without copies may turn up in another folder, and then keeps its id, labels and notes. */
const KEPT_GONE_MS = 86_400_000;
const SWEPT_AT_ONCE = 500;

export type Syncs = ReturnType<typeof createSyncs>;

/** The syncs of all mailboxes, and what comes due by the clock. Nothing happens by itself before `start`. */
export function createSyncs(services: Omit<MailServices, "syncs">) {
  const { store, files, events } = services;
  const syncs = new Map<number, MailboxSync>();
  const closing = new Set<Promise<void>>();
  let ticker: NodeJS.Timeout | undefined;
  let tickedAt = 0;

  function of(mailbox: number, signsInAgain = false) {
    const sync =
      syncs.get(mailbox) ??
      createMailboxSync(services, mailboxById(store, mailbox), Boolean(ticker), signsInAgain);
    syncs.set(mailbox, sync);
    return sync;
  }

  function close(mailbox: number) {
    const closed = syncs.get(mailbox)?.close();
    syncs.delete(mailbox);
    if (!closed) return;
    closing.add(closed);
    closed.then(() => closing.delete(closed));
  }

  /** With the mailbox as it is stored now. */
  function restart(mailbox: number, signsInAgain = false) {
    close(mailbox);
    if (!ticker) return;
    // How the round went stands in the mailbox's `syncError`.
    const read = of(mailbox, signsInAgain)
      .settled()
      .catch(() => {});
    // Not beside the first fill, which has enough to do.
    read.then(warmUpReading).catch(console.error);
  }

  /** The machine may have woken at another place, where its old lines are dead and nobody says so. */
  function restartAfterSleep() {
    // By the machine's own clock: tests move the other one.
    const pause = Date.now() - tickedAt;
    tickedAt = Date.now();
    if (!ticker || pause <= PAUSE_MS) return;
    for (const mailbox of [...syncs.keys()])
      if (pause > ASLEEP_MS) restart(mailbox);
      else restartIfDead(mailbox);
  }

  async function restartIfDead(mailbox: number) {
    const sync = of(mailbox);
    if (!(await sync.isAlive()) && syncs.get(mailbox) === sync) restart(mailbox);
  }

  function signInAgain() {
    if (!ticker) return;
    const refused = store.all<{ mailbox: number; tries: number; tried_at: number }>(
      `SELECT refused_sign_ins.* FROM refused_sign_ins JOIN mailboxes ON id = mailbox
      WHERE state = 'disconnected'`,
    );
    for (const { mailbox, tries, tried_at } of refused) {
      const pause = SIGN_IN_AGAIN_AFTER_MS[tries];
      if (pause === undefined || store.now() < tried_at + pause) continue;
      // Stored first, so that each is made once, whatever happens meanwhile.
      const sql = "UPDATE refused_sign_ins SET tries = tries + 1, tried_at = ? WHERE mailbox = ?";
      store.transaction(() => store.run(sql, store.now(), mailbox));
      restart(mailbox, true);
    }
  }

  /**
   * For somebody who asks for it: a refused sign-in is tried again, and the next try by itself waits from now on. While
   * one is at work, others join it, since providers count each.
   */
  function signedIn(mailbox: number) {
    if (syncs.get(mailbox)?.hasEnded()) {
      close(mailbox);
      const sql = "UPDATE refused_sign_ins SET tried_at = ? WHERE mailbox = ?";
      store.transaction(() => store.run(sql, store.now(), mailbox));
    }
    return of(mailbox, true);
  }

  function pushSoon() {
    if (!ticker) return;
    const due = store.all<{ mailbox: number }>(
      `SELECT DISTINCT mailbox FROM copies INDEXED BY copies_waiting JOIN messages ON messages.id = message
      WHERE ${WAITING} AND due <= ?`,
      store.now(),
    );
    for (const { mailbox } of due) of(mailbox).pushSoon();
  }

  function wakeThreads() {
    const due = store.all<{ id: number; owner: number }>(
      "SELECT threads.id, owner FROM threads CROSS JOIN mailboxes ON mailboxes.id = mailbox WHERE wake_at <= ?",
      store.now(),
    );
    if (due.length === 0) return;
    const ids = due.map(({ id }) => id);
    store.transaction(() => {
      store.run(`UPDATE threads SET wake_at = NULL WHERE id ${AMONG}`, asList(ids));
      relist(store, ids);
    });
    for (const owner of new Set(due.map(({ owner }) => owner))) events.changed(owner);
  }

  function sweep() {
    const gone = store.all<{ id: number; thread: number }>(
      "SELECT id, thread FROM messages WHERE gone_at <= ? LIMIT ?",
      store.now() - KEPT_GONE_MS,
      SWEPT_AT_ONCE,
    );
    if (gone.length === 0) return;
    const ids = asList(gone.map(({ id }) => id));
    store.transaction(() => {
      store.run(
        `DELETE FROM messages WHERE id ${AMONG} AND NOT EXISTS (SELECT 1 FROM copies WHERE message = messages.id)`,
        ids,
      );
      // The others are hidden and still on the server: they get another day.
      store.run(`UPDATE messages SET gone_at = ? WHERE id ${AMONG}`, store.now(), ids);
      store.run(
        `DELETE FROM threads WHERE id ${AMONG} AND NOT EXISTS (SELECT 1 FROM messages WHERE thread = threads.id)`,
        asList(gone.map(({ thread }) => thread)),
      );
    });
  }

  /** Asks the clock each time instead of setting timers: it may be moved, and the machine may have slept. */
  function tick() {
    try {
      restartAfterSleep();
      files.sweep();
      // No sync, no mailbox.
      if (syncs.size === 0) return;
      wakeThreads();
      pushSoon();
      sweep();
      store.withoutFlush(() => store.transaction(() => markNextRun(store)));
      signInAgain();
    } catch (error) {
      console.error(error);
    }
  }

  async function closeAll() {
    for (const mailbox of [...syncs.keys()]) close(mailbox);
    await Promise.all(closing);
  }

  return {
    of,
    close,
    closeAll,
    restart,
    signedIn,
    pushSoon,
    tick,
    start() {
      ticker = setInterval(tick, TICK_MS).unref();
      tickedAt = Date.now();
      if (store.exists())
        for (const { id } of store.all<{ id: number }>("SELECT id FROM mailboxes")) restart(id);
    },
    stop() {
      clearInterval(ticker);
      ticker = undefined;
      return closeAll();
    },
  };
}
