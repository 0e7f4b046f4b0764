import { setTimeout as wait } from "node:timers/promises";
import { AMONG, asList, type Store } from "../store/openStore";
import type { DemoFolder, DemoMail, DemoPost } from "./createDemoPost";
import { demoHome, isDemoAddress } from "./demo-addresses";
import { DEMO_DOMAIN } from "./demo-domain";
import { BEGINNING_BYTES, MailFailure, type MailServer, type OpenFolder } from "./mail-server";
import type { SignIn } from "./sign-in";

type Stored = Required<DemoMail> & { uid: number };

/** A mailbox that exists on this machine alone. It delivers to the same user's demonstration addresses and to no other. */
export function createDemoServer(
  store: Store,
  post: DemoPost,
  { owner, address }: { owner: number; address: string },
  signIn: SignIn,
): MailServer {
  const closing = new AbortController();
  let isWatching = false;

  /** Every command begins with it. */
  async function reach({ changes = false } = {}) {
    const { delay, failure, words } = post.troubles.get(owner) ?? {};
    if (delay) await wait(delay, undefined, { signal: closing.signal }).catch(() => {});
    if (closing.signal.aborted) throw new MailFailure("unreachable");
    if (failure && (failure !== "refused" || changes)) throw new MailFailure(failure, undefined, words);
  }

  async function prove() {
    await reach();
    if ((await signIn()).password === "wrong") throw new MailFailure("password");
  }

  function folderAt(path: string) {
    const folder = post.folders(owner, address).find((one) => one.path === path);
    if (!folder) throw new MailFailure("refused");
    return folder;
  }

  function opened({ id, modseq }: DemoFolder): OpenFolder {
    const stored = (uids: number[]) =>
      uids.flatMap(
        (uid) => store.get<Stored>("SELECT * FROM demo_mails WHERE folder = ? AND uid = ?", id, uid) ?? [],
      );
    const flagsSince = (since: number) =>
      store.all<Stored>("SELECT uid, flags FROM demo_mails WHERE folder = ? AND modseq > ?", id, since);
    function erase(uids: number[]) {
      store.run(`DELETE FROM demo_mails WHERE folder = ? AND uid ${AMONG}`, id, asList(uids));
      post.touch(id);
    }
    const reading = <Result>(work: () => Result) => reach().then(work);
    const changing = <Result>(work: () => Result) =>
      reach({ changes: true }).then(() => store.transaction(work));

    return {
      uidValidity: String(id),
      modseq: String(modseq),
      keepsKeywords: true,
      count: () =>
        store.get<{ count: number }>("SELECT count(*) AS count FROM demo_mails WHERE folder = ?", id)
          ?.count ?? 0,
      uids: (above = 0) =>
        reading((): number[] => {
          // As one text: the library takes some microseconds for each row that it hands over.
          const sql = "SELECT json_group_array(uid) AS uids FROM demo_mails WHERE folder = ? AND uid > ?";
          return JSON.parse(store.get<{ uids: string }>(sql, id, above)?.uids ?? "[]");
        }),
      flags: (changedSince) => reading(() => flagsSince(Number(changedSince))),
      async *fetch(uids) {
        await reach();
        for (const mail of stored(uids)) {
          const { uid, flags, time, raw } = mail;
          const hasAttachment = (await post.whole(mail)).includes("Content-Disposition: attachment");
          yield { uid, flags, time, raw: raw.subarray(0, BEGINNING_BYTES), hasAttachment };
        }
      },
      async source(uid) {
        const [mail] = await reading(() => stored([uid]));
        return mail && post.whole(mail);
      },
      setFlags: (uids, flags, isSet) =>
        changing(() => {
          const sql = `UPDATE demo_mails SET flags = (flags & ~?) | ?, modseq = ? WHERE folder = ? AND uid ${AMONG}`;
          store.run(sql, flags, isSet ? flags : 0, post.touch(id), id, asList(uids));
        }),
      move: (uids, path) =>
        changing(() => {
          const to = folderAt(path).id;
          const moved = new Map(stored(uids).map((mail) => [mail.uid, post.put(to, mail)]));
          erase(uids);
          return moved;
        }),
      async append(raw, flags, time) {
        const mail = await post.prepare(owner, raw);
        return changing(() => post.put(id, { ...mail, flags, time }));
      },
      erase: (uids) => changing(() => erase(uids)),
    };
  }

  return {
    prove,
    async listFolders() {
      await prove();
      await post.furnish(owner, address);
      return post.folders(owner, address).map(({ path, role }) => ({ path, name: path, role }));
    },
    async createFolder(path) {
      await reach({ changes: true });
      return post.folder(owner, address, path).path;
    },
    async open(path) {
      await reach();
      return opened(folderAt(path));
    },
    async watch({ onSignal }) {
      if (isWatching || closing.signal.aborted) return;
      isWatching = true;
      const inbox = String(folderAt("INBOX").id);
      post.signals.on(inbox, onSignal);
      closing.signal.addEventListener("abort", () => post.signals.off(inbox, onSignal));
      onSignal();
    },
    async send(raw, from, recipients) {
      await reach({ changes: true });
      const accepted = recipients.filter(isDemoAddress);
      if (accepted.length === 0)
        throw new MailFailure("refused", `演示邮箱不会把邮件发到本机之外，只能发给 @${DEMO_DOMAIN} 的地址`);
      for (const home of new Set(accepted.map(demoHome))) {
        await post.furnish(owner, home);
        const mail = await post.prepare(owner, raw);
        post.put(post.folder(owner, home, "inbox").id, mail);
      }
      post.noteSent({ owner, from, recipients: accepted, raw });
      return recipients.filter((recipient) => !isDemoAddress(recipient));
    },
    close: () => closing.abort(),
  };
}
