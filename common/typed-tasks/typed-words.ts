// Chinese has no blanks between its words: a sign that could belong to a date or time may as well begin the next word.

import { WEB_ADDRESS } from "../web-address";
import { CLOCK, OCLOCK, PART_OF_DAY } from "./typed-times";

let segmenter: Intl.Segmenter | undefined;

function wordsOf(text: string) {
  segmenter ??= new Intl.Segmenter("zh", { granularity: "word" });
  return segmenter.segment(text);
}

/** The word that begins at this place: 前 in 周五前交报告, 前沿 in 周五前沿讲座. */
const wordFrom = (text: string, index: number) => wordsOf(text.slice(index)).containing(0)?.segment ?? "";

const MEASURES = new Set([
  ..."个位名人件份张条本次篇集只场间台辆套元块斤米页道题天岁节门瓶杯箱盒袋棵首楼层号",
  ...["个人", "公里", "公斤", "小时", "分钟", "周年"],
]);

/** The segmenter does not know these words, and takes their first sign for a measure. */
const NO_MEASURE = /^(?:集训|集市)/;

/** Whether the number at this place counts something, as in 10个人 and 三场. */
function countsThings(number: string, text: string, index: number) {
  const word = wordsOf(text.slice(index)).containing(number.length);
  if (!word || NO_MEASURE.test(text.slice(index + number.length))) return false;
  const joined = Math.max(0, number.length - word.index);
  const unit = word.segment.slice(joined);
  // 一本书 is one word.
  return MEASURES.has(unit) || (joined > 0 && MEASURES.has(unit.charAt(0)));
}

/** Whether the sign behind 周 is no day: 每周一次, 下周日本出差. But 每周一早会, 下周三张总来访. */
function isNoWeekday(day: string, text: string, index: number) {
  const rest = text.slice(index);
  if ([...wordsOf(rest.slice(1))].length < [...wordsOf(rest)].length) return false;
  const week = text.charAt(index - 2);
  if (!/[日天]/.test(day) && countsThings(day, text, index)) return /[每一两二三四五六七八九十]/.test(week);
  return day !== "一" && /[每本这下]/.test(week);
}

/** 周一三五, 每周二四, 周六日: of several days none is the one that is meant. */
function isDayList(found: string, text: string, index: number) {
  const days = [...found.replaceAll("、", "")].map((day) => "一二三四五六日".indexOf(day));
  const isRising = days.every((day, place) => place === 0 || day > (days[place - 1] ?? day));
  return isRising && (found.length > 2 || found === "六日" || text.charAt(index - 2) === "每");
}

/** Signs in the place of a phrase that are none, each with how the words around them tell. */
const NO_PHRASES: [RegExp, (found: string, text: string, index: number) => boolean][] = [
  // 《明天会更好》
  [/《[^《》]*》|「[^「」]*」|“[^“”]*”|"[^"]*"/g, () => true],
  // 明后天有雨, 以后天天早起
  [/[后前]天/g, (_, text, index) => wordsOf(text).containing(index)?.index !== index],
  // 每周末, 每月底
  [/每[周月年](?=[末底])/g, () => true],
  // 上周五的纪要, but not 线上周五开会
  [/(?<=上)周[一二三四五六日天]/g, (_, text, index) => wordsOf(text).containing(index - 1)?.segment === "上"],
  // 跟上周一样, 和周一一样
  [/(?<=[跟和与同像]\S?周)一(?=样)/g, () => true],
  [/(?<=周)[一二三四五六日](?:、?[一二三四五六日])+/g, isDayList],
  [/(?<=周)[一二三四五六日天]/g, isNoWeekday],
  // 下午3点10个人聚餐, 上午2场面试
  [/(?<=[点时晨上午晚早]\s*)(?:\d{1,2}(?![\d点时:])|[一二三四五六七八九十]+(?![点时])|半)/g, countsThings],
  // 今晚0点 and 半夜12点 are already tomorrow, where no task of today can be due.
  [/(?<=晚上?\s*)(?:00?|零)[点时:]|(?<=夜里?\s*)(?:00?|零|12|十二)[点时:]/g, () => true],
  // 6月20公里越野
  [/(?<=月)\d{1,2}(?![\d日号])/g, countsThings],
  // 下午3点15分享会, 9点半价, 9时装周. But 3点30分开会 is no 分开.
  [
    /(?<=(?:[点时](?:\d{1,2}|[零一二三四五六七八九十]+)?|:\d\d|刻)\s*)[半分钟](?!开)|(?<=\d)时/g,
    (sign, text, index) => wordFrom(text, index) !== sign,
  ],
];

const blankOut = (found: string) => "_".repeat(found.length);

/** Digits and colons as a Chinese keyboard may type them; the length stays. */
const toHalfWidth = (text: string) =>
  text.replace(/[０-９：]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0));

/** Many set numbers apart: 5 月 15 日下午 3 点 30 分. */
const BLANKS_AROUND_NUMBERS = /(?<=\d) +(?=\p{Script=Han})|(?<=[年月点时]) +(?=\d{1,2} *[月日号分])/gu;

/** A weekday behind this is that of the date, which may lie weeks ahead: 3月20日（周四）. */
export const DATE_BEFORE = /月\d{1,2}[日号]?\s*[（(]?$/;

/** 星期三, 下个礼拜天: without an hour beside them, they are words of the title, as 星期一三五 always is. */
const LONG_WEEK =
  /(?:(?<=[上下本这每])个)?(?:星期|礼拜)(?=[一二三四五六日天])(?!.、?[一二三四五六日天](?!点))/g;
/** The hour may follow further weekdays: 星期一到星期五上午9点. */
const HOUR_BESIDE = new RegExp(
  String.raw`^(?:[一二三四五六日天周、和或到至]|星期|礼拜)+[\s，,]*(?:${[PART_OF_DAY, CLOCK, OCLOCK].map(({ source }) => source).join("|")})`,
  "iu",
);

const shortenWeek = (found: string, index: number, text: string) =>
  HOUR_BESIDE.test(text.slice(index + found.length)) && !DATE_BEFORE.test(text.slice(0, index))
    ? "周".padEnd(found.length, "\0")
    : found;

/** The text in which dates and times are looked for, and the place of each of its signs in the typed one. */
export function searchableText(typed: string) {
  // An address ends at a wide colon.
  const spaced = toHalfWidth(typed.replace(WEB_ADDRESS, blankOut));
  const tight = spaced
    .replace(BLANKS_AROUND_NUMBERS, (blanks) => "\0".repeat(blanks.length))
    .replace(LONG_WEEK, shortenWeek);
  const places = Array.from(tight.matchAll(/[^\0]/g), ({ index }) => index);
  const text = NO_PHRASES.reduce(
    (rest, [pattern, isNone]) =>
      rest.replace(pattern, (found, index) => (isNone(found, rest, index) ? blankOut(found) : found)),
    tight.replaceAll("\0", ""),
  );
  return { text, places };
}

const POSTPOSITIONS = new Set("前 后 前后 之前 以前 之后 以后 左右 多 整 内 之内 以内 起 之 性".split(" "));

/**
 * Whether a date or time cannot be taken out of the text without tearing a word beside it off: 改到周六, 周五前交报告,
 * 9点以后休息. It may be none at all, as in 周五前同事聚餐.
 */
export function belongsToNeighbour(text: string, start: number, end: number) {
  if (/(?:[在于从自每]|[\p{L}\d][到至]|\v[或和与、])$/u.test(text.slice(0, start))) return true;
  if (/^(?:[或和与、](?:\v|\d{1,2}[日号])|[-~～–—到至]\d)/.test(text.slice(end))) return true;
  const next = wordFrom(text, end);
  // 明天的会议 is a 会议, but 明天的士 no 士.
  if (next === "的") return /^\p{L}$/u.test(wordFrom(text, end + 1));
  return POSTPOSITIONS.has(next);
}
