import { defaultAutoLabels } from "common/webmail-settings";
import { z } from "zod";
import { recordAudit } from "../../core/audit";
import { Refusal } from "../../core/http";
import { createJobs, perBackend } from "../../core/jobs";
import { formatAddress, type Message, mailEngine } from "../../mail";
import { askJson, askText, createGateway, type Provider, quoteForeign } from "../../models";
import { type Caller, createCaller } from "../caller";
import { asParagraphs } from "../writing";
import { promptOf, quoteMessages, writtenMessages } from "./asking";
import { summarizeThread } from "./summarizeThread";

const purpose = "mail-background";

/** By sender, subject and snippet: sorting never sends the body. A label is made when it is first used. */
async function applyLabels(
  { mail, owner, signal, preferences }: Caller,
  provider: Provider,
  message: Message,
) {
  const rules = preferences.settings().ai.labels ?? defaultAutoLabels;
  if (rules.length === 0) return;
  const { labels } = await askJson(provider, z.object({ labels: z.array(z.string()) }), {
    purpose,
    instruction: `从下列标签中选出适用于这封邮件的，可以一个都不选：\n${JSON.stringify(rules)}`,
    text: quoteForeign(
      "一封邮件",
      `发件人：${formatAddress(message.from)}\n主题：${message.subject}\n\n${message.snippet}`,
    ),
    signal,
  });
  signal.throwIfAborted();
  const isNamed = (name: string) => (other: string) => other.toLowerCase() === name.toLowerCase();
  const { thread, mailbox } = mail.messages.get(owner, message.id);
  const known = mail.labels.list(owner, mailbox);
  const add = rules
    .filter(({ name }) => labels.some(isNamed(name)))
    .map(
      ({ name }) =>
        known.find((label) => isNamed(name)(label.name)) ?? mail.labels.create(owner, mailbox, { name }),
    )
    .map(({ id }) => id)
    // The label of a server's folder would move the mail out of the inbox unseen.
    .filter((id) => id.startsWith("label-"));
  if (add.length > 0) mail.threads.relabel(owner, [thread], { add });
}

async function draftReply(caller: Caller, provider: Provider, message: Message) {
  const { mail, owner, signal } = caller;
  /** Not beside a draft, and not for a mail that is no longer the last word. */
  function unanswered() {
    const thread = mail.threads.get(owner, mail.messages.get(owner, message.id).thread);
    return thread.latest.id === message.id && !thread.labelIds.includes("DRAFT") ? thread : undefined;
  }
  const thread = message.isAutomatic ? undefined : unanswered();
  if (!thread) return;
  const text = await askText(provider, {
    purpose,
    instruction: promptOf(caller, "Compose"),
    text: `${await quoteMessages(caller, writtenMessages(thread))}\n替我回复最后一封邮件。不要编造事实、时间或承诺。`,
    signal,
  });
  const now = signal.aborted ? undefined : unanswered();
  if (!now) return;
  const { replyTo, from, subject } = message;
  await mail.drafts.save(owner, message.mailbox, {
    thread: now.id,
    to: (replyTo.length > 0 ? replyTo : [from]).map(formatAddress).join(", "),
    subject: /^(re|回复)\s*[:：]/i.test(subject) ? subject : `Re: ${subject}`,
    html: asParagraphs(text),
    inReplyTo: message.messageId,
    references: message.references,
    replyToMessageId: message.id,
    isSuggestion: true,
  });
}

const STEPS = {
  autoLabels: applyLabels,
  summaries: (caller: Caller, _provider: Provider, { thread }: Message) =>
    summarizeThread(caller, thread, purpose),
  replyDrafts: draftReply,
};

/** Labels, a summary and a reply draft for each mail that arrives. Without a model nothing happens. */
export const arrivalWork = perBackend((backend) => {
  const jobs = createJobs({ atOnce: 1 });

  async function receive(message: Message, signal: AbortSignal) {
    const caller = createCaller(backend, message.owner, signal);
    for (const step of Object.keys(STEPS) as (keyof typeof STEPS)[]) {
      const { ai } = caller.preferences.settings();
      const provider = createGateway(backend).provider();
      const current = signal.aborted ? undefined : caller.mail.messages.find(message.owner, message.id);
      if (ai.disabled || !provider?.ready || !current) return;
      if (!ai[step]) continue;
      await STEPS[step](caller, provider, current).catch((error) => {
        if (signal.aborted || !(error instanceof Refusal)) throw error;
        recordAudit(backend, { source: "mail", action: "email_process_failed", actor: message.owner });
      });
    }
  }

  return {
    idle: jobs.idle,
    cancelOwner: jobs.cancelOwner,
    /** Gives what ends it. */
    start() {
      const stopListening = mailEngine(backend).onArrival((message) => {
        if (message.category !== "CATEGORY_PROMOTIONS")
          jobs.start(message.id, message.owner, (signal) => receive(message, signal));
      });
      return () => {
        stopListening();
        return jobs.stop();
      };
    },
  };
});
