import { DAY_MS } from "common/days";
import type { MailRule } from "common/mail";
import type { Backend } from "../../core/backend";
import type { Stored } from "../../core/data";
import { defineKind } from "../../core/kinds";
import { mailEngine } from "../engine";
import { isAddress, isNoReplyAddress } from "../mime/addresses";
import type { Message } from "../records";
import { createMailAI } from "./mail-ai";
import { createMailRules } from "./rules";

/** Who was answered in the last day. */
const ANSWERED = defineKind<{ sender: string; time: number } & Stored>("mail-automatic-reply");

export function createAutomaticReplies(backend: Backend) {
  const { data, clock } = backend;
  const answered = data.collection(ANSWERED);
  const mail = mailEngine(backend);
  const rules = createMailRules(backend);
  const ai = createMailAI(backend);

  const isRecent = (time: number) => clock.now().getTime() - time < DAY_MS;

  function mayAnswer({ owner, id }: Message, ruleId: number) {
    const message = mail.messages.find(owner, id);
    if (!message || message.place === "spam" || message.place === "bin") return false;
    const sender = message.from.address.toLowerCase();
    return (
      rules.switches(owner).auto_reply_enabled &&
      rules.list(owner).some((rule) => rule.id === ruleId && rule.is_active) &&
      isAddress(sender) &&
      !message.isAutomatic &&
      !message.replyTo.some(({ address }) => isNoReplyAddress(address)) &&
      !mail.mailboxes
        .aliases(owner, message.mailbox)
        .some(({ address }) => address.toLowerCase() === sender) &&
      // Old mail that another program has copied into this mailbox arrives like new mail.
      message.time > mail.mailboxes.get(owner, message.mailbox).connectedAt - DAY_MS &&
      !answered.list(owner).some((reply) => reply.sender === sender && isRecent(reply.time))
    );
  }

  /** At most once: a reply that fails, or is cut off by a stop, is not tried again. */
  return async function answer(message: Message, rule: MailRule, signal: AbortSignal) {
    const { owner, from, subject } = message;
    if (!mayAnswer(message, rule.id)) return;
    const text = rule.action_value || (await ai.automaticReply(message, signal));
    // While the model wrote, the user may have switched it off, or another mail of this sender been answered.
    if (!text || signal.aborted || !mayAnswer(message, rule.id)) return;
    data.transaction(() => {
      for (const reply of answered.list(owner)) if (!isRecent(reply.time)) answered.remove(owner, reply.id);
      answered.insert(owner, { sender: from.address.toLowerCase(), time: clock.now().getTime() });
    });
    await mail.send(owner, message.mailbox, {
      to: [from],
      subject: /^re:/i.test(subject) ? subject : `Re: ${subject}`,
      text,
      answers: message.id,
      autoSubmitted: true,
    });
  };
}
