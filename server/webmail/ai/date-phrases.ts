import { composeDateText, plusDays, weekdayOf } from "common/days";
import { ORDINARY_WORDS, uncut } from "common/typed-tasks/ordinary-words";

const MONTHS = "january|february|march|april|may|june|july|august|september|october|november|december";

/** Behind these 上周 is the whole week: 上周日报, 上周三亚行程, 上周五百元报销. */
const NO_DAY = uncut(`${ORDINARY_WORDS}|.[十百千月]`);

/** From one day to another, both included. */
const span = (from: string, to?: string) =>
  [`after:${from}`, ...(to ? [`before:${to}`] : [])].join(" ").replaceAll("-", "/");

/** The phrases of a text that name a time, and the terms that they stand for on this day. */
export function datePhrases(text: string, day: string): [RegExp, (...found: string[]) => string][] {
  const [thisYear = 0, thisMonth = 0] = day.split("-").map(Number);
  const since = (days: number) => span(plusDays(day, -days));
  const monday = plusDays(day, -((weekdayOf(day) + 6) % 7));
  function weekday(sign: string, week: string) {
    const found = plusDays(week, "一二三四五六日".indexOf(sign.replace("天", "日")));
    return span(found, found);
  }
  // No mail has come on a day that lies ahead.
  const begunDays = "一二三四五六日天".slice(0, weekdayOf(day) || 8);
  /** Months may lie outside of 1 to 12. */
  function months(year: number, first: number, count = 1) {
    const startOf = (month: number) =>
      composeDateText(year + Math.floor((month - 1) / 12), ((((month - 1) % 12) + 12) % 12) + 1, 1);
    return span(startOf(first), plusDays(startOf(first + count), -1));
  }
  /** Without a year, the latest one that has begun. */
  const month = (year: string | undefined, number: number) =>
    months(year ? Number(year) : thisYear - Number(number > thisMonth), number);
  // 12月账单 and 2027年度预算 are names. But 12月李安的合同 and 12月账单邮件 tell when a mail came.
  const tellsTime = /邮件|发来|发给|来自|收到|去年/.test(text) ? "" : String.raw`(?=\S*的|[^\p{L}\p{N}]|$)`;

  return [
    [/\btoday\b|今天/gi, () => since(0)],
    [/\byesterday\b|昨天/gi, () => span(plusDays(day, -1), plusDays(day, -1))],
    [/前天/g, () => span(plusDays(day, -2), plusDays(day, -2))],
    [
      /\b(?:last|past) (\d{1,4}) days\b|最?近\s*(\d{1,4})\s*天/gi,
      (_, one, other) => since(Number(one ?? other)),
    ],
    [
      new RegExp(`上个?(?:星期|礼拜|周)(?!${NO_DAY})([一二三四五六日天])`, "g"),
      (_, sign = "") => weekday(sign, plusDays(monday, -7)),
    ],
    [/上个?(?:星期|礼拜|周)/g, () => span(plusDays(monday, -7), plusDays(monday, -1))],
    [
      // But 本周五会议, 会议 本周五 and 本周五的会议 are words of a mail, which may have come before.
      new RegExp(
        String.raw`(?<![到至止在于])[本这]个?(?:周|星期)([${begunDays}])(?:发来(?=的)|(?=\s*(?:的\s*)?邮件)|(?<=^\s*(?:查?找|搜索|帮我|所有)?[本这]个?(?:周|星期).)(?=\s*$))`,
        "g",
      ),
      (_, sign = "") => weekday(sign, monday),
    ],
    [/\b(last|past|this) week\b|[本这]个?(?:周|星期)|最?近一周/gi, () => since(7)],
    [/上个?月/g, () => months(thisYear, thisMonth - 1)],
    [/\b(last|past|this) month\b|本月|这个月|最?近一个月/gi, () => since(30)],
    [
      // Alone, some are ordinary words.
      new RegExp(`(?<=\\b(?:in|from|since|during) +)(${MONTHS})(?:,? +(\\d{4}))?\\b`, "gi"),
      (_, name = "", year) => month(year, MONTHS.split("|").indexOf(name.toLowerCase()) + 1),
    ],
    [
      new RegExp(
        String.raw`(?:((?:19|20)\d\d)年\s*|([去今]年)的?\s*)?(?<!\d)(1[0-2]|0?[1-9])月份?(?!\d)${tellsTime}`,
        "gu",
      ),
      (_, year, named, number) =>
        month(named ? `${thisYear - Number(named === "去年")}` : year, Number(number)),
    ],
    [/\blast year\b|去年/gi, () => months(thisYear - 1, 1, 12)],
    // But 今年计划 and 截至今年 are words of a mail.
    [/(?<![到至止])今年(?:发来)?(?=\s*(?:的|邮件|$))/g, () => months(thisYear, 1, 12)],
    [
      new RegExp(String.raw`((?:19|20)\d\d)年(?!度)${tellsTime}`, "gu"),
      (_, year) => months(Number(year), 1, 12),
    ],
  ];
}
