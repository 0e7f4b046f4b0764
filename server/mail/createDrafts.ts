/*
 * Keeps drafts as ordinary messages that also carry the form as it was typed. A save lays the new
 * input over the stored draft, builds a real mail from the result, and then replaces the old
 * content under the same id in one change. Building is asynchronous, so a save notes the draft's
 * version first and compares it before writing: a vanished draft is refused, a changed one starts
 * the save over. Reading gives the typed form back, or makes one from the mail if none was stored.
 */
import { escapeHtml } from "common/text";
import { notFound } from "../core/http";
import type { Messages } from "./createMessages";
import { formatAddress, isAddress, parseAddresses } from "./mime/addresses";
import { buildMail } from "./mime/buildMail";
import { digestOwn } from "./mime/digest";
import type { Address, Attachment, ParsedMail } from "./mime/types";
import { withInlinePictures } from "./mime/withInlinePictures";
import type { Draft, DraftForm, DraftInput } from "./records";
import { FLAG } from "./servers/mail-server";
import { change, type MailServices } from "./services";
import { retireDraft } from "./store/changes";
import { folderOfRole } from "./store/folders";
import { addCopy, storeMessage } from "./store/intake";
import { aliasesOf, isAliasOf, ownedMailbox } from "./store/mailbox-rows";
import { relist, relistMessages } from "./store/relist";

/** Saves come every few seconds while somebody types; the server gets the one that they rest at. */
const PUSH_AFTER_MS = 10_000;
/**
 * The lowest layer in a save: fields that neither the stored draft nor the input has become empty
 * strings, which the address parsing can take.
 */
const BLANK: DraftForm = { to: "", cc: "", bcc: "", subject: "", html: "", from: "" };

/** What is half typed stays in the form, and out of the mail. */
const finished = (typed: string) => parseAddresses(typed).filter(({ address }) => isAddress(address));
const asTyped = (addresses: Address[]) => addresses.map(formatAddress).join(", ");

/** The form of a draft that another program wrote. */
function formOf(mail: ParsedMail, pictures: Attachment<Buffer>[]): DraftForm {
  // Text is escaped before line breaks become tags, or the tags would be escaped too: "a<b" and
  // "c" on two lines give "a&lt;b<br>c".
  const html = withInlinePictures(mail.html, pictures) || escapeHtml(mail.text).replace(/\r?\n/g, "<br>");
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

/**
 * Inline parts are left out because they belong to the HTML and would otherwise show up twice.
 */
const filesOf = ({ attachments }: ParsedMail): Attachment[] =>
  attachments
    .filter(({ inline }) => !inline)
    .map(({ filename, mimeType, content }) => ({ filename, mimeType, content }));

export type Drafts = ReturnType<typeof createDrafts>;

/** A draft is a message whose id stays the same over all saves. */
export function createDrafts(services: MailServices, messages: Messages) {
  const { store, files } = services;

  // A message that has left the drafts, for instance by being sent, counts as missing here, so
  // reading, saving and removing cannot touch it.
  function find(owner: number, id: number | undefined) {
    const message = id === undefined ? undefined : messages.find(owner, id);
    return message?.place === "drafts" ? message : undefined;
  }

  /** Each save makes another. */
  const versionOf = (id: number | undefined) =>
    store.get<{ fingerprint: string }>("SELECT fingerprint FROM messages WHERE id = ?", id ?? 0)?.fingerprint;

  // The typed form wins over the mail, since the mail lacks half-typed addresses. The attachments
  // come from the mail in either case.
  async function get(owner: number, id: number): Promise<Draft> {
    const draft = find(owner, id);
    if (!draft) throw notFound("草稿不存在或已被删除");
    const { mailbox, thread, time } = draft;
    const typed = store.get<{ form: string | null }>("SELECT form FROM messages WHERE id = ?", id)?.form;
    const form = typed ? (JSON.parse(typed) as DraftForm) : undefined;
    const mail = await messages.read(owner, id);
    return {
      ...(form ?? formOf(mail, await files.pictures(mail))),
      id,
      mailbox,
      thread,
      time,
      attachments: filesOf(mail),
    };
  }

  /** A known id updates that draft, in the mailbox that it began in; any other makes a new one. Gives its id. */
  async function save(owner: number, mailboxId: number, input: DraftInput): Promise<number> {
    // Read before the draft's content. The other way round, a save between the two reads would go
    // unnoticed and be overwritten.
    const version = versionOf(input.id);
    const before = input.id !== undefined && find(owner, input.id) ? await get(owner, input.id) : undefined;
    const mailbox = ownedMailbox(store, owner, before?.mailbox ?? mailboxId);
    // A key that is present but undefined would win in the spread below and wipe the stored value;
    // without it, the field keeps what it had.
    const given: DraftInput = Object.fromEntries(
      Object.entries(input).filter(([, value]) => value !== undefined),
    );
    // Later layers win: blanks, then the stored draft, then the input. Id, mailbox, thread, time
    // and attachments are taken out, so `form` holds just what is stored as typed.
    const {
      id,
      mailbox: _mailbox,
      thread,
      time: _time,
      attachments,
      ...form
    } = { ...BLANK, ...(before as Draft), ...given };
    const time = store.now();
    const held = [...(await files.ready(owner, attachments ?? [])), ...files.picturesIn(owner, form.html)];
    // The sender must be an address of this mailbox; anything else, also an empty or half-typed
    // one, falls back to the first alias.
    const built = await buildMail({
      ...form,
      from: finished(form.from).find(({ address }) => isAliasOf(mailbox, address)) ?? aliasesOf(mailbox)[0],
      to: finished(form.to),
      cc: finished(form.cc),
      bcc: finished(form.bcc),
      attachments: held,
      date: new Date(time),
    });
    const mail = await digestOwn(built, held);

    // Sent or discarded while this version was being built: it must not return.
    if (before && !find(owner, id)) throw notFound("草稿不存在或已被删除");
    // Another save may have changed what this one leaves out.
    if (before && versionOf(id) !== version) return save(owner, mailboxId, input);
    // Nothing is awaited between the version check and this change, so no other save can slip in
    // between.
    return change(services, owner, () => {
      // Checked again, since the mailbox may have been removed while the mail was being built.
      ownedMailbox(store, owner, mailbox.id);
      const due = time + PUSH_AFTER_MS;
      if (before) retireDraft(store, id, due);
      // A thread from the input counts only if it is in this mailbox; otherwise the draft stays in
      // its former one. Without a thread the query compares with NULL, which matches no row.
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
      // Each save sets the time anew: saves at 0, 4 and 8 seconds leave the last copy due at 18.
      addCopy(store, saved, folderOfRole(store, mailbox.id, "drafts"), FLAG.seen | FLAG.draft, due);
      relistMessages(store, [saved]);
      // The draft may have moved to another thread, and the one it left has to be listed anew as
      // well.
      if (formerThread) relist(store, [formerThread]);
      return saved;
    });
  }

  /** Succeeds twice. */
  function remove(owner: number, id: number) {
    if (!find(owner, id)) return;
    change(services, owner, () => {
      retireDraft(store, id);
      relistMessages(store, [id]);
    });
  }

  return { find, get, save, remove };
}
