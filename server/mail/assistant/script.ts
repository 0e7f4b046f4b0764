/*
 * Derives a summary, a category, a priority and a reply from the mail's own fields by fixed
 * patterns, with no call to a model. The subject and the snippet are joined for category and
 * urgency, while the summary prefers the snippet alone. Both exported functions put SCRIPTED in
 * front of the text they give, and nothing is kept between calls.
 */
import type { MailCategoryKey } from "common/mail";
import { SCRIPTED } from "common/stand-ins";
import { cutText } from "common/text";
import type { Message } from "../records";

// What stands in for the model where none is set up: rules on the real mail, each text labelled, no invented fact.

export type Tone = "professional" | "friendly" | "brief" | "detailed";

export interface Assessment {
  summary: string;
  category: MailCategoryKey;
  priority: number;
}

/**
 * The first match wins, so the order ranks the categories: a mail with both 发票 and 项目 is finance,
 * not work.
 */
const KEYWORDS: [MailCategoryKey, RegExp][] = [
  ["finance", /账单|发票|报销|交易|付款|收款|工资|invoice|payment|receipt/i],
  ["ad", /优惠|促销|折扣|限时|抽奖|大奖|discount|\bsale\b/i],
  ["social", /团建|聚会|好友|关注了你|评论了/],
  ["work", /项目|会议|周报|排期|评审|审批|面试|合同|需求|meeting|project|proposal/i],
];
const URGENT = /紧急|尽快|截止|审批|务必|请在.{1,12}前|urgent|asap|deadline/i;

/**
 * The label already on the message goes before keywords: an update that mentions a meeting is
 * still a notification, and only finance words override that.
 */
function categoryOf(message: Message, text: string): MailCategoryKey {
  if (message.category === "CATEGORY_PROMOTIONS") return "ad";
  if (message.category === "CATEGORY_FORUMS") return "social";
  const named = KEYWORDS.find(([, words]) => words.test(text))?.[0];
  if (message.category === "CATEGORY_UPDATES") return named === "finance" ? named : "notification";
  return named ?? "personal";
}

function firstSentence(text: string) {
  const greeted = text.replace(
    /^(\S{0,6}(你好|您好|各位好|大家好)|(hi|hello|dear)\b[^,]{0,20})[，,！!：:]\s*/i,
    "",
  );
  // A Latin stop counts only before white space, so "3.5" does not end a sentence. "Hi Bob, it is
  // ready. Thanks" gives "it is ready."
  return cutText(/^.*?([。！？]|[.!?](?=\s))/.exec(greeted)?.[0] ?? greeted, 60);
}

export function scriptedAssessment(message: Message): Assessment {
  const text = `${message.subject}\n${message.snippet}`;
  const category = categoryOf(message, text);
  const usual = message.isAutomatic ? 2 : 3;
  // An advertisement stays at 1 even if it says "urgent"; otherwise urgent words give 4.
  return {
    summary: SCRIPTED + (firstSentence(message.snippet) || message.subject || "这封邮件没有文字内容"),
    category,
    priority: category === "ad" ? 1 : URGENT.test(text) ? 4 : usual,
  };
}

export function scriptedReply({ from, subject }: Message, tone: Tone): string {
  const name = from.name && `${from.name}，`;
  const letter = subject ? `关于“${subject}”的邮件` : "邮件";
  const replies: Record<Tone, string> = {
    professional: `${name}您好：\n\n您${letter}已收到，我看过之后会给您答复。\n\n祝好！`,
    friendly: `${name}你好呀！\n\n你${letter}我收到啦，谢谢！我看看再回你。`,
    brief: `${letter}已收到，谢谢。`,
    detailed: `${name}您好：\n\n您${letter}已收到，感谢来信。\n\n我会逐项查看其中的内容再给您答复；如果还有补充，请直接回复这封邮件。\n\n祝好！`,
  };
  return SCRIPTED + replies[tone];
}
