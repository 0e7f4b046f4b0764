import { setImmediate } from "node:timers/promises";
import { recordAudit } from "../../core/audit";
import type { Backend } from "../../core/backend";
import { ModelFailure } from "../../models";
import { mailEngine } from "../engine";
import type { Message } from "../records";
import { createMailAI } from "./mail-ai";

const TIME_LIMIT_MS = 12_000;
const AT_ONCE = 4;
const PAGE = 200;
const UNSORTED =
  "(messages.ai_summary IS NULL OR messages.ai_category IS NULL OR messages.ai_priority IS NULL)";

/** Gives messages their summary, category and priority. */
export function createSorting(backend: Backend) {
  const { messages, mailboxes } = mailEngine(backend);
  const ai = createMailAI(backend);

  /** Fills only what is still empty when the answer comes: a rule's word holds over the model's. */
  async function sort(message: Message, signal: AbortSignal, { summary = true, category = true } = {}) {
    const found = await ai.assess(message, signal);
    signal.throwIfAborted();
    const now = messages.find(message.owner, message.id);
    if (!now) return;
    messages.annotate(now.owner, now.id, {
      ...(summary && { aiSummary: now.aiSummary ?? found.summary }),
      ...(category && {
        aiCategory: now.aiCategory ?? found.category,
        aiPriority: now.aiPriority ?? found.priority,
      }),
    });
  }

  /** As much of the inboxes as the time allows, newest first. It fails only where it has achieved nothing. */
  async function sortInboxes(owner: number, left: AbortSignal, timeLimitMs = TIME_LIMIT_MS): Promise<number> {
    if (mailboxes.list(owner).length === 0) return 0;
    const signal = AbortSignal.any([left, AbortSignal.timeout(timeLimitMs)]);
    const failures: unknown[] = [];
    let processed = 0;

    async function work(waiting: Message[]) {
      // A provider that keeps failing is not asked about every mail.
      while (!signal.aborted && failures.length < AT_ONCE) {
        const message = waiting.shift();
        if (!message) return;
        await sort(message, signal).then(
          () => (processed += 1),
          (error) => signal.aborted || failures.push(error),
        );
        await setImmediate();
      }
    }
    while (!signal.aborted && failures.length < AT_ONCE) {
      // Those that failed are still unsorted, and newer than all that have not been tried.
      const waiting = messages.list(owner, {
        where: { sql: UNSORTED, values: [] },
        limit: PAGE,
        offset: failures.length,
      });
      if (waiting.length === 0) break;
      await Promise.all(Array.from({ length: AT_ONCE }, () => work(waiting)));
    }

    const details = { processed, failed: failures.length };
    if (processed || failures.length)
      recordAudit(backend, { source: "mail", action: "batch_processed", actor: owner, details });
    if (processed > 0) return processed;
    if (failures.length) throw failures[0];
    if (signal.aborted) throw new ModelFailure("模型服务响应太慢，请稍后重试");
    return 0;
  }

  return { sort, sortInboxes };
}
