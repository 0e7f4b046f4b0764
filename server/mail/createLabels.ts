import { notFound, Refusal } from "../core/http";
import { oneLine } from "./mime/addresses";
import type { Label } from "./records";
import { change, type MailServices } from "./services";
import { folderLabelId, ownLabelId } from "./store/describeThread";
import { foldersOf } from "./store/folders";
import { mailboxesOf, ownedMailbox } from "./store/mailbox-rows";
import { relist } from "./store/relist";

type LabelInput = Omit<Label, "id">;

/** The user's labels: those made here, and the server's folders that have no role. */
export function createLabels(services: MailServices) {
  const { store } = services;

  const madeHere = (mailbox: number) =>
    store.all<{ id: number; name: string; color: string | null }>(
      "SELECT * FROM labels WHERE mailbox = ? ORDER BY id",
      mailbox,
    );

  function list(owner: number, mailbox: number): Label[] {
    ownedMailbox(store, owner, mailbox);
    const folders = foldersOf(store, mailbox).filter(({ role }) => !role);
    return [
      ...folders.map(({ id, name }) => ({ id: folderLabelId(id), name })),
      ...madeHere(mailbox).map(({ id, name, color }) => ({
        id: ownLabelId(id),
        name,
        color: color ? JSON.parse(color) : undefined,
      })),
    ];
  }

  function freeName(owner: number, mailbox: number, wanted: string, ofLabel?: string) {
    const name = oneLine(wanted);
    if (!name) throw new Refusal(400, "请输入标签名称");
    const isTaken = list(owner, mailbox).some(
      (label) => label.id !== ofLabel && label.name.toLowerCase() === name.toLowerCase(),
    );
    if (isTaken) throw new Refusal(400, "已有同名标签");
    return name;
  }

  function locate(owner: number, labelId: string) {
    for (const { id: mailbox } of mailboxesOf(store, owner)) {
      const row = madeHere(mailbox).find(({ id }) => ownLabelId(id) === labelId);
      if (row) return { ...row, mailbox };
      if (list(owner, mailbox).some(({ id }) => id === labelId))
        throw new Refusal(400, "这是邮箱服务器上的文件夹，不能在这里改名或删除");
    }
    throw notFound("标签不存在");
  }

  return {
    list,

    create(owner: number, mailbox: number, input: LabelInput): Label {
      const name = freeName(owner, mailbox, input.name);
      const color = input.color ? JSON.stringify(input.color) : null;
      const id = change(services, owner, () =>
        store.insert("INSERT INTO labels (mailbox, name, color) VALUES (?, ?, ?)", mailbox, name, color),
      );
      return { id: ownLabelId(id), name, color: input.color };
    },

    update(owner: number, labelId: string, input: LabelInput) {
      const label = locate(owner, labelId);
      const name = freeName(owner, label.mailbox, input.name, labelId);
      const color = input.color ? JSON.stringify(input.color) : label.color;
      change(services, owner, () =>
        store.run("UPDATE labels SET name = ?, color = ? WHERE id = ?", name, color, label.id),
      );
    },

    remove(owner: number, labelId: string) {
      const { id } = locate(owner, labelId);
      change(services, owner, () => {
        const labelled = store.all<{ thread: number }>(
          "SELECT thread FROM thread_labels WHERE label = ?",
          id,
        );
        store.run("DELETE FROM labels WHERE id = ?", id);
        relist(
          store,
          labelled.map(({ thread }) => thread),
        );
      });
    },
  };
}
