import { INVALID_CONNECTION } from "common/webmail";
import type { Backend } from "../core/backend";
import { Refusal } from "../core/http";
import { type Mailbox, mailEngine } from "../mail";
import { createPreferences } from "./createPreferences";

/** Ids travel as texts. One that is no number finds nothing. */
export const toId = (text: string | null | undefined) => (/^\d{1,15}$/.test(text ?? "") ? Number(text) : 0);

export type Caller = ReturnType<typeof createCaller>;

/** A user at work on their mail. `named` is the mailbox that the request's header names. */
export function createCaller(backend: Backend, owner: number, signal: AbortSignal, named?: string) {
  const mail = mailEngine(backend);
  const preferences = createPreferences(backend, owner);

  /** The first takes over when none was chosen, or the chosen one has gone. */
  function defaultMailbox(): Mailbox | undefined {
    const mailboxes = mail.mailboxes.list(owner);
    return mailboxes.find(({ id }) => id === preferences.defaultMailbox()) ?? mailboxes[0];
  }

  /** The input comes first: an action that is sent late names its mailbox, while the header names the next. */
  function mailbox(connectionId?: string | null): Mailbox {
    const wanted = connectionId || named;
    const found = wanted
      ? mail.mailboxes.list(owner).find(({ id }) => id === toId(wanted))
      : defaultMailbox();
    if (found) return found;
    throw wanted
      ? new Refusal(404, `${INVALID_CONNECTION}：邮箱不存在或已被移除`)
      : new Refusal(400, "请先连接一个邮箱");
  }

  return { backend, owner, signal, mail, preferences, defaultMailbox, mailbox };
}
