import { recordAudit } from "../../core/audit";
import type { Backend } from "../../core/backend";
import { Refusal } from "../../core/http";
import { createJobs, perBackend } from "../../core/jobs";
import { mailEngine } from "../engine";
import { formatAddress } from "../mime/addresses";
import type { Message } from "../records";
import { isAiOff } from "./ai-vetoes";
import { createAutomaticReplies } from "./automatic-replies";
import { createMailRules, meetsRule } from "./rules";
import { createSorting } from "./sorting";

const TOP_PRIORITY = 5;

/** What happens to each mail that arrives: the AI sorts it, then the user's rules have their say. */
export const mailWork = perBackend((backend: Backend) => {
  const mail = mailEngine(backend);
  const rules = createMailRules(backend);
  const sorting = createSorting(backend);
  const answer = createAutomaticReplies(backend);
  const jobs = createJobs({ atOnce: 3 });

  const audit = (actor: number, action: string) => recordAudit(backend, { source: "mail", action, actor });

  /** A model or a mail server that fails leaves the rest of the work to be done. */
  async function tolerating<Result>(owner: number, work: Promise<Result>, signal: AbortSignal) {
    return work.catch((error) => {
      if (signal.aborted || !(error instanceof Refusal)) throw error;
      audit(owner, "email_process_failed");
      return undefined;
    });
  }

  async function applyRules({ owner, id }: Message, signal: AbortSignal) {
    const active = rules.list(owner).filter((rule) => rule.is_active);
    const needsBody = active.some((rule) => rule.condition_type === "body_contains");
    const read = needsBody ? await tolerating(owner, mail.messages.read(owner, id), signal) : undefined;
    const message = mail.messages.find(owner, id);
    if (!message || signal.aborted) return;

    const { from, subject, snippet, aiCategory: category } = message;
    const facts = { sender: formatAddress(from), subject, body: read?.text ?? snippet, category };
    // In their order, so that a later rule sees the category which an earlier one gave.
    const met = active.filter((rule) => {
      if (!meetsRule(rule, facts)) return false;
      if (rule.action === "auto_classify") facts.category = rule.action_value;
      return true;
    });
    if (facts.category !== category) mail.messages.annotate(owner, id, { aiCategory: facts.category });
    if (met.some((rule) => rule.action === "mark_important")) {
      mail.messages.annotate(owner, id, { aiPriority: TOP_PRIORITY });
      mail.messages.mark(owner, id, { important: true });
    }
    const replying = met.find((rule) => rule.action === "auto_reply");
    if (replying) await tolerating(owner, answer(message, replying, signal), signal);
  }

  async function receive(message: Message, signal: AbortSignal) {
    const { owner } = message;
    // Its mailbox may have been removed while it waited.
    if (!mail.messages.find(owner, message.id)) return;
    const { auto_classify: category, auto_summarize: summary } = rules.switches(owner);
    if ((category || summary) && !isAiOff(backend, owner)) {
      const sorted = sorting
        .sort(message, signal, { category, summary })
        .then(() => audit(owner, "email_processed"));
      await tolerating(owner, sorted, signal);
    }
    await applyRules(message, signal);
  }

  return {
    idle: jobs.idle,
    cancelOwner: jobs.cancelOwner,
    /** Gives what ends it. */
    start() {
      for (const message of mail.messages.unsettledArrivals())
        jobs.start(message.id, message.owner, (signal) => {
          // Only once more: it may be what has ended the process.
          mail.messages.settleArrival(message.id);
          return receive(message, signal);
        });
      const stopListening = mail.onArrival((message) =>
        jobs.start(message.id, message.owner, async (signal) => {
          await receive(message, signal);
          if (!signal.aborted) mail.messages.settleArrival(message.id);
        }),
      );
      return () => {
        stopListening();
        return jobs.stop();
      };
    },
  };
});
