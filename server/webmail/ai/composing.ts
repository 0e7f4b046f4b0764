import { SCRIPTED } from "common/stand-ins";
import { cutText } from "common/text";
import type { AiComposeRequest } from "common/webmail";
import { htmlToText, oneLine } from "../../mail";
import { askText } from "../../models";
import type { Caller } from "../caller";
import { firstSentence, promptOf, providerFor, quoteLetters } from "./asking";

const SUBJECT =
  "为用户写的这封邮件拟一个主题。使用正文的语言，不超过 30 个字或 10 个词，只输出主题本身，不加引号和前缀。";
const TYPED_LENGTH = 12_000;

/** Plain text. */
export async function composeBody(caller: Caller, request: AiComposeRequest) {
  const { prompt, emailSubject = "", to = [], cc = [], threadMessages = [] } = request;
  const provider = providerFor(caller);
  if (!provider) return `${SCRIPTED}您好：\n\n${prompt.trim()}\n\n祝好！`;
  const letters = threadMessages.map(
    ({ from, subject, body }) => `From: ${from}\nSubject: ${subject}\n\n${htmlToText(body)}`,
  );
  const { customPrompt } = caller.preferences.settings();
  const text = [
    letters.length > 0 && quoteLetters(letters),
    `<current_subject>${oneLine(emailSubject)}</current_subject>`,
    `<recipients>${oneLine([...to, ...cc].join(", "))}</recipients>`,
    customPrompt && `<style_profile>${customPrompt}</style_profile>`,
    `<current_draft>\n${cutText(prompt, TYPED_LENGTH)}\n</current_draft>`,
  ];
  return askText(provider, {
    purpose: "mail",
    instruction: promptOf(caller, "Compose"),
    text: text.filter(Boolean).join("\n"),
    signal: caller.signal,
  });
}

export async function composeSubject(caller: Caller, body: string) {
  const provider = providerFor(caller);
  // A greeting says nothing of the matter.
  if (!provider) return SCRIPTED + firstSentence(body.replace(/^.{0,20}[：:,，]\s*\n(?=.*\S)/s, ""), 30);
  const text = cutText(body, TYPED_LENGTH);
  const subject = await askText(provider, {
    purpose: "mail",
    instruction: SUBJECT,
    text,
    signal: caller.signal,
  });
  return cutText(oneLine(subject).replace(/^(subject|主题)[:：]\s*|^["“]|["”]$/gi, ""), 200);
}
