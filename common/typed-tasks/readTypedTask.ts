import { addDays, isWeekend, nextMonday, startOfDay } from "date-fns";
import { monthDay, toLocalDateText } from "../days";
import { reminderCodeForMinutes } from "../reminder-codes";
import type { RepeatRule } from "../tasks";
import { onOneLine } from "../text";
import { WEB_ADDRESS } from "../web-address";
import { CLOCK, findTime, OCLOCK, PART_OF_DAY, SPOKEN_END } from "./typed-times";
import { belongsToNeighbour, DATE_BEFORE, searchableText } from "./typed-words";

export interface QuickAddParse {
  due_date: string;
  /** False when the text names no day and `due_date` was only filled in; a day chosen elsewhere then wins. */
  names_day: boolean;
  due_time: string | null;
  repeat_rule: RepeatRule | null;
  reminder: string | null;
}

const REMINDER_LEAD =
  /(?:提醒(?:我(?!们))?[\s，,]*)?提前\s*(?:(\d+)\s*(天|小时|时|分钟|分)|(\d+|半)\s*个?小时(?=\s*提醒))\s*(?:提醒(?:我(?!们))?)?/;
const UNIT_MINUTES: Record<string, number> = { 天: 1440, 小时: 60, 时: 60 };

const REPEATS: [RepeatRule, RegExp][] = [
  ["biweekly", /(?:每两周|每隔两周|每2周)[一二三四五六日天]?/],
  ["weekdays", /每工作日|每个工作日|工作日重复/],
  ["daily", /每天|每日/],
  ["weekly", /每周[一二三四五六日天]?/],
  ["monthly", /每月(?:\d{1,2}[日号])?/],
  ["yearly", /每年(?:\d{1,2}月\d{1,2}[日号]?)?/],
];

const DAY_WORDS: [number, RegExp][] = [
  [3, /大后天/],
  [2, /后天/],
  [1, /明天|明日/],
  [0, /今天|今日/],
  [-2, /(?<!大)前天/],
  [-1, /昨天|昨日/],
];

const DAY_WORD = DAY_WORDS.map(([, { source }]) => source).join("|");
/** 明天 后天 买票: somebody has changed their mind. */
const CORRECTED_DAY = new RegExp(String.raw`(?:${DAY_WORD})(?:\s+(?:${DAY_WORD}))+`);

const WEEKDAY = /(下下周|下周|本周|这周|周)([一二三四五六日天])/;
const WEEKS_AHEAD: Record<string, number | "nearest"> = {
  周: "nearest",
  本周: 0,
  这周: 0,
  下周: 1,
  下下周: 2,
};

const MONTH_AND_DAY = /(?:(?<!\d)(\d{4}|\d\d)年)?(?<!\d)(0?[1-9]|1[0-2])月(\d{1,2})(?!\d)[日号]?/;
const MONTHLY_DAY = /每月(\d{1,2})[日号]/;
const LONE_DAY = /(?<!\S)(\d{1,2})号(?!\S)/;

const everywhere = (pattern: RegExp) => new RegExp(pattern, `${pattern.flags}g`);

const DAY_PHRASES = [
  REMINDER_LEAD,
  ...REPEATS.map(([, pattern]) => pattern),
  CORRECTED_DAY,
  ...DAY_WORDS.map(([, pattern]) => pattern),
  WEEKDAY,
  MONTH_AND_DAY,
  LONE_DAY,
].map(everywhere);
const TIME_PHRASES = [PART_OF_DAY, CLOCK, OCLOCK, SPOKEN_END].map(everywhere);

// Stands for each sign of a phrase taken out; a blank that nobody types.
const GAP = "\v";

interface Phrase {
  index: number;
  found: string;
}

/** The phrases of a text, and what is left of it: a sign belongs only to the first pattern that finds it. */
function takeOut(text: string, patterns: RegExp[]) {
  const phrases: Phrase[] = [];
  let rest = text;
  for (const pattern of patterns) {
    phrases.push(...Array.from(rest.matchAll(pattern), ({ index, 0: found }) => ({ index, found })));
    rest = rest.replace(pattern, (found) => GAP.repeat(found.length));
  }
  return { phrases, rest };
}

/** A task has one day and one time. Phrases that name several stay in its title: 5月1日到5月5日去云南. */
function unambiguous(phrases: Phrase[], meaningOf: (found: string) => string | null) {
  const meanings = new Set(phrases.map(({ found }) => meaningOf(found)));
  meanings.delete(null);
  return meanings.size > 1 ? phrases.filter(({ found }) => meaningOf(found) === null) : phrases;
}

function findReminder(text: string) {
  const [, count, unit = "", hours] = REMINDER_LEAD.exec(text) ?? [];
  if (hours) return reminderCodeForMinutes(hours === "半" ? 30 : Number(hours) * 60);
  return reminderCodeForMinutes(Number(count) * (UNIT_MINUTES[unit] ?? 1));
}

/** The day itself, or the Monday after a weekend day. */
const firstWeekdayFrom = (day: Date) => (isWeekend(day) ? nextMonday(day) : day);

/**
 * The day with a weekday (0 is Sunday): the next one from today, or that of this or the following weeks, which run
 * from Monday to Sunday.
 */
function dayOnWeekday(today: Date, weekday: number, weeksAhead: number | "nearest") {
  if (weeksAhead === "nearest") return addDays(today, (weekday - today.getDay() + 7) % 7);
  const fromMonday = ((weekday + 6) % 7) - ((today.getDay() + 6) % 7);
  return addDays(today, fromMonday + 7 * weeksAhead);
}

function findDay(text: string, repeat: RepeatRule | null, today: Date) {
  const word = DAY_WORDS.find(([, pattern]) => pattern.test(text));
  if (word) return addDays(today, word[0]);
  // 明晚8点, 明早七点半
  if (PART_OF_DAY.exec(text)?.[0].startsWith("明")) return addDays(today, 1);

  const named = WEEKDAY.exec(text);
  if (named && !DATE_BEFORE.test(text.slice(0, named.index))) {
    const [, week = "", weekday = ""] = named;
    return dayOnWeekday(today, "日一二三四五六天".indexOf(weekday) % 7, WEEKS_AHEAD[week] ?? 0);
  }

  /** The day in this year or month, or when that has passed, in the one `months` later. */
  const coming = (monthIndex: number, day: string, months: number) => {
    const date = monthDay(today.getFullYear(), monthIndex, Number(day));
    return date && date < today ? monthDay(today.getFullYear(), monthIndex + months, Number(day)) : date;
  };

  const [, year, month, dayOfYear] = MONTH_AND_DAY.exec(text) ?? [];
  const dated =
    month &&
    dayOfYear &&
    (year
      ? monthDay(Number(year.padStart(4, "20")), Number(month) - 1, Number(dayOfYear))
      : coming(Number(month) - 1, dayOfYear, 12));
  if (dated) return dated;

  for (const pattern of repeat === "monthly" ? [MONTHLY_DAY, LONE_DAY] : [LONE_DAY]) {
    const day = pattern.exec(text)?.[1];
    const date = day && coming(today.getMonth(), day, 1);
    if (date) return date;
  }
  return null;
}

function parseQuickAdd(typed: string, now = new Date()): QuickAddParse | null {
  const { text } = searchableText(typed.trim());
  const today = startOfDay(now);
  const reminder = findReminder(text);
  const repeat = REPEATS.find(([, pattern]) => pattern.test(text))?.[0] ?? null;
  const day = findDay(text, repeat, today);
  const time = findTime(takeOut(text, DAY_PHRASES).rest);
  if (!day && !time && !repeat && !reminder) return null;
  return {
    due_date: toLocalDateText(day ?? (repeat === "weekdays" ? firstWeekdayFrom(today) : today)),
    names_day: day !== null,
    due_time: time,
    repeat_rule: repeat,
    reminder,
  };
}

// What only tied a phrase to the rest: 明天的会议, 3月7日（周五）.
const TIES = /(?<=\v)的|[（(【]\v+[）)】]/g;
const LOOSE_ENDS = /^[\s，,、；;：:]+|[\s，,、；;：:]+$/g;

/** The parse of a typed task, and as its title what is left without the phrases. */
export function stripQuickAddPhrases(typed: string, now = new Date()) {
  const parsed = parseQuickAdd(typed, now);
  const whole = typed.trim();
  if (!parsed) return { title: whole, parsed };
  const { text, places } = searchableText(typed);
  const days = takeOut(text, DAY_PHRASES);
  const times = takeOut(days.rest, TIME_PHRASES);
  const leaving = [
    ...unambiguous(days.phrases, (found) => {
      const day = findDay(found, "monthly", startOfDay(now));
      return day && toLocalDateText(day);
    }),
    // 四点 of 下午两点到四点 tells no time by itself.
    ...unambiguous(times.phrases, (found) => findTime(found) ?? findTime(`下午${found}`)),
  ];
  const gapped = leaving.reduce((rest, { index, found }) => {
    const [start = 0, last = 0] = [places[index], places[index + found.length - 1]];
    return rest.slice(0, start) + GAP.repeat(last + 1 - start) + rest.slice(last + 1);
  }, typed);
  const title = gapped.replace(/\v+/g, (gap, start) => {
    const end = start + gap.length;
    return belongsToNeighbour(gapped, start, end) ? typed.slice(start, end) : gap;
  });
  const tidied = title.replace(TIES, "").replace(/\s+/g, " ").replace(LOOSE_ENDS, "");
  return { title: tidied || whole, parsed };
}

const ADDRESS_OR_HASHTAG = new RegExp(String.raw`${WEB_ADDRESS.source}|#((?:(?!https?://)[^\s#])+)`, "giu");

/** Takes the "#tags" out of a typed line. The "#" of a web address begins none. */
export function splitHashtags(text: string) {
  const tags = new Set<string>();
  const title = text.replace(ADDRESS_OR_HASHTAG, (found, tag?: string) => {
    if (!tag) return found;
    tags.add(tag);
    return "";
  });
  return { title: onOneLine(title), tags: [...tags] };
}

/** What quick add and the agent make of a typed line. */
export function readTypedTask(line: string, now = new Date()) {
  const { title, tags } = splitHashtags(line);
  return { ...stripQuickAddPhrases(title, now), tags };
}
