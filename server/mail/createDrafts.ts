import { escapeHtml } from "common/text";
import { notFound } from "../core/http";
import type { Messages } from "./createMessages";
import { change, type Ground } from "./ground";
import { formatAddress, isAddress, parseAddresses } from "./mime/addresses";
import { buildMail } from "./mime/buildMail";
import { digest } from "./mime/digest";
import type { Address, Attachment, ParsedMail } from "./mime/types";
import { withInlinePictures } from "./mime/withInlinePictures";
import type { Draft, DraftForm, DraftInput, Message } from "./records";
import { FLAG } from "./servers/mail-server";
import { retireDraft } from "./store/changes";
import { folderOfRole } from "./store/folders";
import { addCopy, storeMessage } from "./store/intake";
import { aliasesOf, isAliasOf, ownedMailbox } from "./store/mailbox-rows";
import { relist, relistMessages } from "./store/relist";

/** Saves come every few seconds while somebody types; the server gets the one that they rest at. */
const PUSH_AFTER_MS = 10_000;
/** How long the files of the draft that is being written stay at hand. */
const WRITING_MS = 60_000;
const BLANK: DraftForm = { to: "", cc: "", bcc: "", subject: "", html: "", from: "" };

/** What is half typed stays in the form, and out of the mail. */
const finished = (typed: string) => parseAddresses(typed).filter(({ address }) => isAddress(address));
const asTyped = (addresses: Address[]) => addresses.map(formatAddress).join(", ");

/** The form of a draft that another program wrote. */
function formOf(mail: ParsedMail): DraftForm {
  const html = withInlinePictures(mail) || escapeHtml(mail.text).replace(/\r?\n/g, "<br>");
  const { subject, inReplyTo, references } = mail;
  const from = formatAddress(mail.from);
  return {
    to: asTyped(mail.to),
    cc: asTyped(mail.cc),
    bcc: asTyped(mail.bcc),
    from,
    subject,
    html,
    inReplyTo,
    references,
  };
}

export type Drafts = ReturnType<typeof createDrafts>;

/** A draft is a message whose id stays the same over all saves. */
export function createDrafts(ground: Ground, messages: Messages) {
  const { store } = ground;
  /** Else every save of the text would read them out of the whole mail again. */
  let atHand: { id: number; time: number; attachments: Attachment[]; expiry: NodeJS.Timeout } | undefined;

  function keepAtHand(id: number, time: number, attachments: Attachment[]) {
    clearTimeout(atHand?.expiry);
    const forget = () => {
      atHand = undefined;
    };
    atHand = { id, time, attachments, expiry: setTimeout(forget, WRITING_MS).unref() };
  }

  async function readFiles(owner: number, { id, time }: Message) {
    if (atHand?.id === id && atHand.time === time) return atHand.attachments;
    const { attachments } = await messages.read(owner, id);
    return attachments
      .filter(({ inline }) => !inline)
      .map(({ filename, mimeType, content }) => ({ filename, mimeType, content }));
  }

  function find(owner: number, id: number | undefined) {
    const message = id === undefined ? undefined : messages.find(owner, id);
    return message?.place === "drafts" ? message : undefined;
  }

  async function get(owner: number, id: number): Promise<Draft> {
    const draft = find(owner, id);
    if (!draft) throw notFound("草稿不存在或已被删除");
    const typed = store.get<{ form: string | null }>("SELECT form FROM messages WHERE id = ?", id)?.form;
    return {
      ...(typed ? (JSON.parse(typed) as DraftForm) : formOf(await messages.read(owner, id))),
      id,
      mailbox: draft.mailbox,
      thread: draft.thread,
      time: draft.time,
      attachments: await readFiles(owner, draft),
    };
  }

  /** A known id updates that draft, in the mailbox that it began in; any other makes a new one. Gives its id. */
  async function save(owner: number, mailboxId: number, input: DraftInput): Promise<number> {
    const before = input.id !== undefined && find(owner, input.id) ? await get(owner, input.id) : undefined;
    const mailbox = ownedMailbox(store, owner, before?.mailbox ?? mailboxId);
    const given: DraftInput = Object.fromEntries(
      Object.entries(input).filter(([, value]) => value !== undefined),
    );
    const {
      id,
      mailbox: _mailbox,
      thread,
      time: _time,
      attachments,
      ...form
    } = { ...BLANK, ...(before as Draft), ...given };
    const time = store.now();
    const { ownCopy } = await buildMail({
      ...form,
      from: finished(form.from).find(({ address }) => isAliasOf(mailbox, address)) ?? aliasesOf(mailbox)[0],
      to: finished(form.to),
      cc: finished(form.cc),
      bcc: finished(form.bcc),
      attachments,
      date: new Date(time),
    });
    const mail = await digest(ownCopy, { isWhole: true });
    mail.hasAttachment = Boolean(attachments?.length);

    // Sent or discarded while this version was being built: it must not return.
    if (before && !find(owner, id)) throw notFound("草稿不存在或已被删除");
    const draft = change(ground, owner, () => {
      ownedMailbox(store, owner, mailbox.id);
      const due = time + PUSH_AFTER_MS;
      if (before) retireDraft(store, id, due);
      const answered = store.get<{ id: number }>(
        "SELECT id FROM threads WHERE id = ? AND mailbox = ?",
        thread ?? null,
        mailbox.id,
      );
      const formerThread = find(owner, before?.id)?.thread;
      const circumstances = { time, own: true, draft: true, form, replaces: before?.id };
      const saved = storeMessage(store, mailbox, mail, {
        ...circumstances,
        thread: answered?.id ?? formerThread,
      });
      addCopy(store, saved, folderOfRole(store, mailbox.id, "drafts"), FLAG.seen | FLAG.draft, due);
      relistMessages(store, [saved]);
      if (formerThread) relist(store, [formerThread]);
      return saved;
    });
    keepAtHand(draft, time, attachments ?? []);
    return draft;
  }

  /** Succeeds twice. */
  function remove(owner: number, id: number) {
    if (!find(owner, id)) return;
    change(ground, owner, () => {
      retireDraft(store, id);
      relistMessages(store, [id]);
    });
  }

  return { find, get, save, remove };
}
