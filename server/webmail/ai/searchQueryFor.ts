import { z } from "zod";
import { oneLine } from "../../mail";
import { askJson } from "../../models";
import type { Caller } from "../caller";
import { providerFor, today } from "./asking";
import { datePhrases } from "./date-phrases";

export const SEARCH_LANGUAGE = `from:文字 to:文字 subject:"文字" has:attachment is:unread is:starred is:important
after:yyyy/MM/dd before:yyyy/MM/dd（都含当天） label:标签名；普通词和 "短语" 匹配正文、主题和收发件人；空格表示并且，还有 OR、NOT 和括号`;

const FILLERS =
  /\b(show|find|search|me|my|all|the|any|e-?mails?|mails?|messages?|with|that|have|are|from|in|for|about|regarding|and)\b|帮我|请|有没有|查找|搜索|找一下|找出|(?<=^\s*)找|最近|所有|关于|的?邮件|的(?=\s|$)|(?<=^|\s)的|(?<=\p{sc=Han}{2})的(?!地)(?=\p{sc=Han}{2})|[？?！!。，](?=\s|$)/giu;
/** 李安的11月账单 */
const BEFORE_NAME = /(?<=(?!年)\p{L})(?=\d{4}年|\d\d?月)/gu;

/** Where no model is set up: the phrases that it knows become terms, and the other words stay. */
export function searchQueryByRules(text: string, day: string) {
  const rules: [RegExp, (...found: string[]) => string][] = [
    [/(?<=^|\s)(from|to|subject|has|is|after|before|label)[:：]("[^"]*"|\S+)/gi, (term) => term],
    [/\bunread\b|未读/gi, () => "is:unread"],
    [/\b(starred|flagged)\b|星标|红旗/gi, () => "is:starred"],
    // 重要通知 is a name.
    [/\bimportant\b|重要(?!\p{sc=Han})|重要(?=的|邮件|[带有含]*附件)/giu, () => "is:important"],
    [/\battachments?\b|[带有含]*附件/gi, () => "has:attachment"],
    ...datePhrases(text, day),
    [
      /\bfrom +([^\s]+)|来自\s*([^\s的]+)|([^\s的]{1,20}?)发来/gi,
      (_, ...names) => `from:${names.find(Boolean)}`,
    ],
    [/\b(?:sent )?to +([^\s]+)|发给\s*([^\s的]+)/gi, (_, one, other) => `to:${one ?? other}`],
  ];
  const terms: string[] = [];
  let rest = text;
  for (const [phrase, term] of rules) {
    for (const found of rest.matchAll(phrase)) terms.push(term(...found));
    rest = rest.replace(phrase, "  ").replace(/\bfrom( {2,}|\s*$)/i, " ");
  }
  const words = rest.replace(BEFORE_NAME, " ").replace(FILLERS, " ");
  return [...terms, ...words.split(/\s+/)].filter(Boolean).join(" ") || text.trim();
}

export async function searchQueryFor(caller: Caller, text: string) {
  const provider = providerFor(caller);
  if (!provider) return searchQueryByRules(text, today(caller));
  const { query } = await askJson(provider, z.object({ query: z.string().trim().min(1) }), {
    purpose: "mail",
    instruction: `把用户的话改写成一条邮件搜索式，不添加用户没有说的条件。今天是 ${today(caller)}。可用的写法：\n${SEARCH_LANGUAGE}`,
    text,
    signal: caller.signal,
  });
  return oneLine(query);
}
