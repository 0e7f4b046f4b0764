import { groupBy } from "common/groupBy";
import { Refusal } from "../../core/http";
import { FLAG, FLAG_NAMES, isRefused, MailFailure, type OpenFolder } from "../servers/mail-server";
import { storedSource } from "../store/intake";
import { AMONG, asList } from "../store/openStore";
import { relistMessages } from "../store/relist";
import { type CopyRow, WAITING } from "../store/rows";
import { fetchSource, folderOnServer, type MailboxSession, openFolder } from "./mailbox-session";
import { batchesOf, pull } from "./pull";

/** A mail that the server would not take exists here alone: it stays, and is offered again. */
const OFFER_AGAIN_MS = 600_000;
const LOOK_AGAIN_MS = 5000;

const RESTORED = "刚才的更改已恢复原状";
const LATER = "草稿和已发邮件稍后再同步到服务器";

type Waiting = CopyRow & { time: number; draft: number };
type Placed = Waiting & { uid: number };

/** Sends what the user has changed. Can be cut short anywhere and repeated. Gives the folders that it touched. */
export async function push(
  session: MailboxSession,
): Promise<{ touched: Set<number>; refusal?: MailFailure }> {
  const { store, files, mailbox } = session;
  const touched = new Set<number>();
  let refusal: MailFailure | undefined;

  // Read anew before every step: the user goes on while we wait for the server.
  const waiting = () =>
    store.all<Waiting>(
      `SELECT copies.*, time, draft FROM copies INDEXED BY copies_waiting JOIN messages ON messages.id = message
      WHERE ${WAITING} AND due <= ? AND mailbox = ? ORDER BY copies.id`,
      store.now(),
      mailbox.id,
    );
  const waitingIn = (folder: number) => waiting().filter(({ server_folder }) => server_folder === folder);
  const placedIn = (folder: number) => waitingIn(folder).filter((copy): copy is Placed => copy.uid !== null);
  const idsOf = (copies: CopyRow[]) => asList(copies.map(({ id }) => id));
  const uidsOf = (copies: Placed[]) => copies.map(({ uid }) => uid);
  const update = (copies: CopyRow[], set: string, ...values: (number | null)[]) =>
    session.write(() => store.run(`UPDATE copies SET ${set} WHERE id ${AMONG}`, ...values, idsOf(copies)));
  const forget = (copies: CopyRow[]) =>
    session.write(() => store.run(`DELETE FROM copies WHERE id ${AMONG}`, idsOf(copies)));
  const postpone = (copies: CopyRow[], milliseconds: number) =>
    update(copies, "due = max(due, ?)", store.now() + milliseconds);

  function show(copies: CopyRow[], work: () => void) {
    session.write(() => {
      work();
      relistMessages(
        store,
        copies.map(({ message }) => message),
      );
    });
    session.events.changed(mailbox.owner);
  }

  /** A lost connection ends the push; the server's no only ends this step. `onRefusal` says what becomes of it. */
  async function attempt(step: () => Promise<unknown>, onRefusal: () => string) {
    try {
      await step();
    } catch (error) {
      if (!isRefused(error)) throw error;
      const outcome = onRefusal();
      refusal ??= error.retold(`${error.message}，${outcome}`);
    }
  }
  function offerAgain(copies: CopyRow[]) {
    postpone(copies, OFFER_AGAIN_MS);
    return LATER;
  }
  function putBack(copies: Waiting[], set = "folder = server_folder, moving_to = NULL") {
    // What was sent or discarded must not turn up among the drafts again.
    const isRetired = ({ draft, folder }: Waiting) => draft === 1 && folder === null;
    offerAgain(copies.filter(isRetired));
    const others = copies.filter((copy) => !isRetired(copy));
    if (others.length === 0) return LATER;
    show(others, () => update(others, set));
    return RESTORED;
  }

  /**
   * Some servers hang up at a large mail, each time: from the second loss on that is their no to it. The first ends the
   * push, and so does a server that cannot be reached. Gives the folder on the new line.
   */
  async function takeLoss(copy: CopyRow, error: unknown) {
    if (!(error instanceof MailFailure)) throw error;
    session.lostAt ??= new Map();
    const before = session.lostAt.get(copy.message) ?? 0;
    if (before === 0) {
      session.lostAt.set(copy.message, 1);
      throw error;
    }
    const { open } = await pull(session, copy.server_folder);
    // Else it has been stored all the same.
    if (waitingIn(copy.server_folder).some(({ id, to_append }) => id === copy.id && to_append)) {
      session.lostAt.set(copy.message, before + 1);
      postpone([copy], OFFER_AGAIN_MS * before ** 2);
      refusal ??= new MailFailure("refused", `邮件服务器在保存邮件时断开了连接，${LATER}`, error.serverWords);
    }
    return open;
  }

  /** Gives the folder as it is open then. */
  async function append(folder: number, open: OpenFolder) {
    let isUnplaced = false;
    for (const { id } of waitingIn(folder).filter(({ to_append }) => to_append)) {
      const copy = waitingIn(folder).find((one) => one.id === id);
      if (!copy) continue;
      const source = copy.folder === null ? undefined : storedSource(store, copy.message);
      if (!source) {
        show([copy], () => forget([copy]));
        continue;
      }
      try {
        await attempt(
          async () => {
            const uid = await open.append(await files.join(source), copy.flags, copy.time);
            update([copy], "to_append = 0, uid = ?, server_flags = ?", uid ?? null, copy.flags);
            isUnplaced ||= uid === undefined;
          },
          () => offerAgain([copy]),
        );
        session.lostAt?.delete(copy.message);
      } catch (error) {
        // The next push goes on with the others.
        return takeLoss(copy, error);
      }
    }
    // That one has yet to be found by its fingerprint.
    return isUnplaced ? (await pull(session, folder)).open : open;
  }

  async function sendFlags(folder: number, open: OpenFolder) {
    const placed = placedIn(folder);
    for (const [flag] of FLAG_NAMES)
      for (const isSet of [true, false]) {
        const wanted = isSet ? flag : 0;
        const differing = placed.filter(
          (copy) => (copy.flags & flag) === wanted && (copy.server_flags & flag) !== wanted,
        );
        for (const copies of batchesOf(differing))
          await attempt(
            async () => {
              if (flag !== FLAG.important || open.keepsKeywords)
                await open.setFlags(uidsOf(copies), flag, isSet);
              update(copies, "server_flags = (server_flags & ~?) | ?", flag, wanted);
            },
            () => putBack(copies, `flags = (flags & ~${flag}) | (server_flags & ${flag})`),
          );
      }
  }

  async function move(open: OpenFolder, copies: Placed[], to: number) {
    const { path } = await folderOnServer(session, to);
    touched.add(to);
    update(copies, "moving_to = ?", to);
    const newUids = await open.move(uidsOf(copies), path);
    session.write(() => {
      for (const copy of copies) {
        const uid = newUids.get(copy.uid) ?? null;
        // A server whose archive holds every mail names the copy that is there already.
        const twin = store.get<CopyRow>("SELECT * FROM copies WHERE server_folder = ? AND uid = ?", to, uid);
        if (twin?.message === copy.message) forget([twin]);
        update(
          [copy],
          "server_folder = ?, uid = ?, moving_to = NULL",
          to,
          twin && twin.message !== copy.message ? null : uid,
        );
      }
    });
  }

  async function erase(open: OpenFolder, copies: Placed[]) {
    // The older copy of a draft goes only once the newer one is on the server.
    const hasSuccessor = ({ message }: CopyRow) =>
      store.get("SELECT 1 FROM copies WHERE message = ? AND to_append = 1 AND folder IS NOT NULL", message);
    const erasable = copies.filter((copy) => !hasSuccessor(copy));
    postpone(copies.filter(hasSuccessor), OFFER_AGAIN_MS);
    if (erasable.length === 0) return;
    await open.erase(uidsOf(erasable));
    forget(erasable);
  }

  async function pushFolder(folder: number) {
    let open = await openFolder(session, folder);
    if (waitingIn(folder).some(({ uid }) => uid === null)) {
      ({ open } = await pull(session, folder));
      open = await append(folder, open);
      // The first fill has not come to these yet.
      postpone(
        waitingIn(folder).filter(({ uid, to_append }) => uid === null && !to_append),
        LOOK_AGAIN_MS,
      );
    }
    await sendFlags(folder, open);
    const leaving = placedIn(folder).filter((copy) => copy.folder !== folder);
    for (const [to, all] of groupBy(leaving, (copy) => copy.folder))
      for (const copies of batchesOf(all))
        await attempt(
          () => (to === null ? erase(open, copies) : move(open, copies, to)),
          () => putBack(copies),
        );
  }

  // Where a move was cut short, only its destination can tell whether it has happened.
  for (const [to, copies] of groupBy(waiting(), ({ moving_to }) => moving_to))
    if (to !== null)
      await attempt(
        () => pull(session, to),
        () => putBack(copies),
      );

  for (const { message } of waiting().filter(({ to_append, folder }) => to_append && folder !== null))
    await fetchSource(session, message, (folder) => pull(session, folder)).catch((error) => {
      // A copy of a mail that is gone is dropped when its turn comes.
      if (error instanceof MailFailure ? !isRefused(error) : !(error instanceof Refusal)) throw error;
    });

  for (const folder of new Set(waiting().map(({ server_folder }) => server_folder))) {
    touched.add(folder);
    await attempt(
      () => pushFolder(folder),
      () => {
        const copies = waitingIn(folder);
        offerAgain(copies.filter(({ to_append }) => to_append));
        return putBack(
          copies.filter(({ to_append }) => !to_append),
          "folder = server_folder, flags = server_flags, moving_to = NULL",
        );
      },
    );
  }
  return { touched, refusal };
}
