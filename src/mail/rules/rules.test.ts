/*
 * Tests the rules that need no server: from address to title and query, sorting, grouping, the
 * prefilled rule form and the task made from a mail. Mails and rules come from shared helpers, and
 * a case overrides the fields it is about.
 */
import type { MailAccount } from "common/mail";
import { expect, test } from "vitest";
import { mailOf, ruleOf } from "../testing";
import { readFilters } from "./address";
import { groupByAggregateRules, prefilledRule } from "./aggregates";
import { pageQuery } from "./list-query";
import { listTitle } from "./listTitle";
import { sortMails } from "./sorting";
import { todoOfMail } from "./todoOfMail";

const filtersOf = (query: string) => readFilters(new URLSearchParams(query));

// Each row holds an address, its title and the query keys besides limit and offset. An unknown
// view falls back to “all”, “7x” is read as 7, and an aggregate without the aggregate view is
// ignored.
test.each([
  ["", "所有收件箱", {}],
  ["view=nonsense", "所有收件箱", {}],
  ["view=today", "今日邮件", { date_from: "2025-03-01" }],
  ["view=important&search=周报", "重要邮件", { priority_min: "4", search: "周报" }],
  ["view=starred&category=other", "other", { is_starred: "1", category: "other" }],
  ["account=1", "工作邮箱", { account_id: "1" }],
  ["account=1&view=unread", "工作邮箱 · 未读邮件", { account_id: "1", is_read: "0" }],
  [
    "account=1&view=attachments&category=ad",
    "工作邮箱 · 推广",
    { account_id: "1", category: "ad", has_attachment: "1" },
  ],
  ["account=9&view=today", "邮箱 · 收件箱", { account_id: "9", date_from: "2025-03-01" }],
  ["view=aggregate&aggregate=7x", "聚合 · 周报", { aggregate_rule_id: "7" }],
  ["aggregate=7", "所有收件箱", {}],
])("the address %j is titled %s and asks for its mail", (query, title, keys) => {
  const filters = filtersOf(query);
  const accounts = [{ id: 1, email: "me@example.com", display_name: "工作邮箱" } as MailAccount];
  expect(listTitle({ filters, accounts, rules: [ruleOf(7, "subject", "周报")] })).toBe(title);
  // Half past midnight on 1 March, local time, as months count from 0. East of Greenwich by an
  // hour or more, a date taken in UTC would still be 28 February.
  expect(pageQuery(filters, 50, new Date(2025, 2, 1, 0, 30))).toEqual({ limit: 50, offset: 50, ...keys });
});

test.each([
  ["newest", [1, 2, 4, 3]],
  ["oldest", [3, 2, 4, 1]],
  ["unread", [2, 4, 3, 1]],
] as const)("sorted by %s, mails of the same moment keep their order", (order, ids) => {
  // Mails 2 and 4 share a moment and 2 comes first in the input, so it must stay first in all
  // three orders. Mail 1 is the newest but read, so “unread” puts it last.
  const mails = [mailOf(3), mailOf(1, { is_read: 1 }), mailOf(2), mailOf(4, { date: mailOf(2).date })];
  expect(sortMails(mails, order).map(({ id }) => id)).toEqual(ids);
});

test("a group stands at its first member, and also holds the mail that an earlier rule took", () => {
  // The sender is written in capitals, and the mails in other ways, to show that case does not
  // matter.
  const rules = [ruleOf(10, "sender", "BOSS@example.com"), ruleOf(20, "subject", "周报")];
  const mails = [
    mailOf(1, { from_address: "boss@example.com", subject: "本周周报" }),
    mailOf(2),
    mailOf(3, { subject: "周报汇总" }),
    mailOf(4, { from_address: "Boss@Example.com" }),
  ];
  const shown = (view: "all" | "aggregate") =>
    groupByAggregateRules(mails, view, rules).map((entry) =>
      entry.kind === "email" ? entry.mail.id : entry.mails.map(({ id }) => id),
    );
  // Mail 1 fits both rules, and the sender rule comes first, so its group [1, 4] stands there.
  // Mail 3 opens the second group, which also takes in mail 1.
  expect(shown("all")).toEqual([[1, 4], 2, [1, 3]]);
  expect(shown("aggregate")).toEqual([1, 2, 3, 4]);
});

// The rows cover mixed prefixes with a later “re:” that stays, a subject of prefixes alone, a word
// that merely begins with “Re”, and the cuts at 40 and 80 characters.
test.each([
  ["RE: 回复：Fwd ： 周报 re: 三月 ", "周报 re: 三月", "周报 re: 三月"],
  ["Re: 转发：", "主题聚合", ""],
  ["Report", "Report", "Report"],
  ["长".repeat(100), "长".repeat(40), "长".repeat(80)],
])("the subject %j prefills a rule", (subject, name, match_value) => {
  expect(prefilledRule(mailOf(1, { subject }), "subject")).toEqual({
    name,
    match_type: "subject",
    match_value,
  });
});

test("a task tells where its mail is, and takes over its urgency", () => {
  // A picture, a link and a double bracket, as a sender could write them. The expected text has a
  // space in each, which breaks the Markdown, while the app's own link stays whole.
  const from_name = "![林晓](https://a.cn/b.png)[[note:1|x]]";
  const ai_summary = "[盖章](https://a.cn)";
  expect(todoOfMail(mailOf(5, { subject: "合同", from_name, ai_summary, ai_priority: 4 }))).toEqual({
    title: "回复：合同",
    description:
      "发件人：![林晓] (https://a.cn/b.png)[ [note:1|x]] <lin@example.com>\n邮箱：me@example.com\n" +
      "邮件入口：[打开邮件](/#/mail/email/5)\nAI 摘要：[盖章] (https://a.cn)",
    priority: "high",
    tags: "邮件",
  });
  // Priority 3 is just below the limit of 4. With no subject the title names the sender, here the
  // label for an unknown one.
  expect(
    todoOfMail(mailOf(5, { subject: "", from_name: "", from_address: "", ai_priority: 3 })),
  ).toMatchObject({
    title: "处理来自 未知发件人 的邮件",
    priority: "medium",
  });
});
