/*
 * Checks the reply rules as plain functions, without a page or a server: subjects, address lists,
 * recipients, aliases, robots, quotes, drafts and inline files. Most inputs are header texts that
 * one helper turns into a message, so parsing is exercised along with the rule under test.
 */
import { expect, test } from "vitest";
import {
  collectDisplayNames,
  getReplyRecipients,
  isAutomatedSender,
  parseAddressList,
  pickOwnAddress,
  toRecipient,
} from "./addresses";
import { findReplyDraft, isInlineAttachment } from "./drafts";
import { buildForwardedQuote, buildReplyQuote } from "./quotes";
import { buildReplySubject } from "./subjects";

/**
 * Builds a message from header texts, with blank for whatever a case leaves out. replyTo stays
 * text, because the rules parse it themselves.
 */
const addressed = ({ from = "", to = "", cc = "", bcc = "", replyTo = "" }) => ({
  sender: toRecipient(from),
  to: parseAddressList(to),
  cc: parseAddressList(cc),
  bcc: parseAddressList(bcc),
  replyTo,
});

// A reply loses one leading reply prefix, so "Re: re:" keeps its second; a forward loses them all,
// also when mixed. "Trip:" stays, as "tr" counts only when the colon follows it, apart from blanks
// or a number in brackets.
test.each([
  ["AW[2]: 排期", "reply", "Re: 排期"],
  ["Re: re: 排期", "replyAll", "Re: re: 排期"],
  ["Fwd: 排期", "reply", "Re: Fwd: 排期"],
  ["Re: FW: sv : 排期", "forward", "Fwd: 排期"],
  ["Trip: plans", "forward", "Fwd: Trip: plans"],
  [undefined, "reply", "Re:"],
] as const)("the subject %s becomes, for a %s, %s", (subject, mode, expected) => {
  expect(buildReplySubject(subject, mode)).toBe(expected);
});

test("an address list is split outside quotes and brackets, and keeps only addresses", () => {
  expect(
    parseAddressList(
      '"Lee, Ann" <ann@x.cn> , MAILTO:123@qq.com,, nobody, Bob <bob>, <c,d@x.cn>, 李雷 <mailto:li@x.cn>',
    ),
  ).toEqual([
    { name: "Lee, Ann", email: "ann@x.cn" },
    { email: "123@qq.com" },
    { email: "c,d@x.cn" },
    { name: "李雷", email: "li@x.cn" },
  ]);
});

// In the long case the list from replyTo replaces a@x, ME@x drops out as an own address, and b@x
// and list@x are not repeated in "cc", which leaves c@x. The cases from me@x go to the people
// first written to, and back to me@x only when nobody else is left.
test.each([
  ["reply", { from: "a@x", to: "me@x,b@x", cc: "c@x" }, "a@x", ""],
  [
    "replyAll",
    { from: "a@x", replyTo: "列表 <list@x>", to: "ME@x,b@x", cc: "B@x,list@x,c@x" },
    "list@x,b@x",
    "c@x",
  ],
  ["reply", { from: "Me@x", to: "a@x,b@x", cc: "c@x" }, "a@x,b@x", ""],
  ["replyAll", { from: "me@x", to: "me@x", cc: "c@x" }, "", "c@x"],
  ["reply", { from: "me@x", to: "me@x" }, "me@x", ""],
  ["forward", { from: "a@x", to: "b@x" }, "", ""],
] as const)("a %s to %o goes to %s", (mode, headers, to, cc) => {
  // The blank entry stands in for a mailbox whose address is not known yet, as the form passes it.
  const recipients = getReplyRecipients(addressed(headers), mode, ["me@x", ""]);
  const written = [recipients.to, recipients.cc].map((list) => list.map(({ email }) => email).join());
  expect(written).toEqual([to, cc]);
});

test("a reply leaves from the alias that was written to, and knows the names of the thread", () => {
  const aliases = [{ email: "me@x" }, { email: "Sales@x" }];
  const message = addressed({ from: "me@x", to: "小王 <wang@x>, b@x <b@x>", cc: "sales@X" });
  // The sender is looked at last, so the alias in "cc" wins over me@x. The result has the alias's
  // own spelling, not the header's "sales@X".
  expect(pickOwnAddress(message, aliases)).toBe("Sales@x");
  expect(pickOwnAddress(addressed({ from: "a@x" }), aliases)).toBeUndefined();
  const names = collectDisplayNames([message, addressed({ from: "王敏 <Wang@x>" })]);
  // The later message renames wang@x, a name in the text itself beats both, and b@x has none
  // because its name was only its address.
  expect(["wang@x", "老王 <wang@x>", "b@x"].map((text) => toRecipient(text, names).name)).toEqual([
    "王敏",
    "老王",
    undefined,
  ]);
});

test("robots are told from people with similar addresses", () => {
  const robots = ["No-Reply@x.cn", "do_not.reply+7@x.cn", "alerts.cn@x.cn", "ann@eu.mailer.shop.com"];
  // Each one just misses: no domain, "news" running on without a separator, "marketing" with one
  // label after it, and "mailer" with three where the pattern wants exactly two.
  const people = ["noreply", "newsom@x.cn", "ann@marketing.com", "ann@mailer.shop.com.cn"];
  expect([...robots, ...people].filter(isAutomatedSender)).toEqual(robots);
});

test("a quote escapes the headers and keeps the body", () => {
  const mail = { sender: { name: "<b>Ann", email: "a@x" }, date: "3月5日", body: "<p>你好</p>" };
  expect(buildReplyQuote(mail)).toMatch(
    /On 3月5日, &lt;b&gt;Ann &lt;a@x&gt; wrote:.*<p>你好<\/p><\/blockquote>/,
  );
  // The recipient's name equals the address, so the address is written once and without brackets.
  const forwarded = buildForwardedQuote({ ...mail, subject: "A & <B>", to: [{ name: "b@x", email: "b@x" }] });
  expect(forwarded).toContain("Subject: A &amp; &lt;B&gt;<br>To: b@x<br></div><br><p>你好</p>");
});

test("a reply resumes only a draft of its own message and kind", () => {
  const message = (id: string) => ({
    id,
    messageId: `<${id}@x>`,
    inReplyTo: "",
    subject: "排期",
    isDraft: false,
  });
  const draft = (id: string, inReplyTo: string, subject = "Re: 排期") => ({
    ...message(id),
    inReplyTo,
    subject,
    isDraft: true,
  });
  const [old, latest] = [message("old"), message("latest")];
  const toOld = [
    draft("first", "<old@x>"),
    draft("second", "OLD@x"),
    draft("forward", "<old@x>", "Fwd: 排期"),
  ];
  const thread = [old, latest, ...toOld];
  // Two drafts answer the old message and the later one in the list is taken, though its id
  // differs in case and brackets.
  expect(findReplyDraft(thread, old, "reply", false)?.id).toBe("second");
  expect(findReplyDraft(thread, old, "forward", false)?.id).toBe("forward");
  // Being the latest message is not enough: these drafts answer the old one.
  expect(findReplyDraft(thread, latest, "reply", true)).toBeUndefined();
  const withLoose = [old, latest, draft("loose", "")];
  // A draft that answers nothing known goes to the latest message, and to no other.
  expect(findReplyDraft(withLoose, latest, "replyAll", true)?.id).toBe("loose");
  expect(findReplyDraft(withLoose, old, "reply", false)).toBeUndefined();
});

test("a file is inline only with an id by which the text can name it", () => {
  const inline = { name: "Content-Disposition", value: "INLINE; filename=a.png" };
  expect(isInlineAttachment({ headers: [inline, { name: "Content-ID", value: "<a>" }] })).toBe(true);
  expect(isInlineAttachment({ headers: [inline] })).toBe(false);
});
