/*
 * Sums up a thread in Markdown. With a provider a model writes the summary, and without one a
 * fixed text quotes the last five messages. The model's answer is stored on the thread with the
 * ids it covers, so a later call sends just the messages not yet told, next to the old text.
 */
import { SCRIPTED } from "common/stand-ins";
import type { PromptType } from "common/webmail";
import type { Message } from "../../mail";
import { askText, quoteForeign } from "../../models";
import type { Caller } from "../caller";
import { firstSentence, promptOf, providerFor, quoteMessages, writtenMessages } from "./asking";

export function scriptedSummary(messages: Message[]) {
  const lines = messages
    .slice(-5)
    .map(
      ({ from, snippet, subject }) =>
        `- ${from.name || from.address}：${firstSentence(snippet, 60) || subject}`,
    );
  return `${SCRIPTED}这个会话有 ${messages.length} 封邮件，最近的开头是：\n\n${lines.join("\n")}`;
}

/** Markdown; none where summaries are off or there is nothing to tell. A model's is kept until its thread changes. */
export async function summarizeThread(
  caller: Caller,
  id: number,
  purpose: "mail" | "mail-background" = "mail",
) {
  const { mail, owner, signal, preferences } = caller;
  const thread = mail.threads.get(owner, id);
  const messages = writtenMessages(thread);
  const { disabled, summaries } = preferences.settings().ai;
  if (disabled || !summaries || messages.length === 0) return undefined;
  const provider = providerFor(caller);
  if (!provider) return scriptedSummary(messages);

  const messageIds = messages.map(({ id }) => id);
  // One that tells of a message which has gone is no use.
  const kept = thread.summary?.messageIds.every((one) => messageIds.includes(one))
    ? thread.summary
    : undefined;
  // With a summary of 1 and 2 and messages 1, 2 and 3, this leaves 3; without a summary it leaves
  // all three.
  const untold = messages.filter(({ id }) => !kept?.messageIds.includes(id));
  // An empty kept text means that the model found nothing to tell; it gives undefined here without
  // asking again.
  if (kept && untold.length === 0) return kept.text || undefined;

  const type: PromptType = kept
    ? "ReSummarizeThread"
    : messages.length > 1
      ? "SummarizeThread"
      : "SummarizeMessage";
  const before = kept ? `${quoteForeign("已有的摘要", kept.text)}\n` : "";
  const answer = await askText(provider, {
    purpose,
    instruction: promptOf(caller, type),
    text: before + (await quoteMessages(caller, untold)),
    signal,
  });
  const text = /^none\.?$/i.test(answer) ? "" : answer;
  // The ids are those of the whole thread, because the new text builds on the kept one; an aborted
  // call stores nothing.
  if (!signal.aborted) mail.threads.keepSummary(id, { text, messageIds });
  return text || undefined;
}
