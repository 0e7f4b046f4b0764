import { isWeekend, nextMonday, startOfDay } from "date-fns";
import { toLocalDateText } from "../days";
import type { RepeatRule } from "../tasks";
import { onOneLine } from "../text";
import { WEB_ADDRESS } from "../web-address";
import { FOUND, findPhrases, KEPT_WORD, type Phrase } from "./typed-phrases";

export interface QuickAddParse {
  due_date: string;
  /** False when the text names no day and `due_date` was only filled in; a day chosen elsewhere then wins. */
  names_day: boolean;
  due_time: string | null;
  repeat_rule: RepeatRule | null;
  reminder: string | null;
}

/** A weekday goes before a date, but not side by side: 周三（3月12日）. */
function findDay(typed: string, phrases: Phrase[]) {
  const named = phrases.find(({ day }) => day);
  const date = phrases.find(({ day, isWeekday, start, end }) => {
    if (!named?.isWeekday || !day || isWeekday) return false;
    return /^[\s（(]*$/.test(typed.slice(Math.min(end, named.end), Math.max(start, named.start)));
  });
  return (date ?? named)?.day;
}

function parseQuickAdd(typed: string, phrases: Phrase[], today: Date): QuickAddParse | null {
  const day = findDay(typed, phrases);
  const due_time = phrases.find(({ time }) => time)?.time ?? null;
  const repeat_rule = phrases.find(({ repeat }) => repeat)?.repeat ?? null;
  const reminder = phrases.find((phrase) => phrase.reminder)?.reminder ?? null;
  if (!day && !due_time) {
    // 3天后9点复诊，提前1小时提醒 is not due today.
    const isOfAnotherDay = phrases.some((phrase) => phrase.day === null);
    if (isOfAnotherDay || !(repeat_rule || reminder)) return null;
  }
  const filledIn = repeat_rule === "weekdays" && isWeekend(today) ? nextMonday(today) : today;
  return { due_date: toLocalDateText(day ?? filledIn), names_day: !!day, due_time, repeat_rule, reminder };
}

// Nobody types these. They stand around each phrase that may leave the title, and around words that keep their signs,
// which are looked for behind what has been found.
const [OPEN, CLOSE, WORD] = ["\uE000", FOUND, "\uE002"];
const PHRASE = `${OPEN}[^${CLOSE}]*${CLOSE}`;

/**
 * What stands behind a phrase and would be torn off without it: 周五前交报告, 9点以后休息. But 周五前台值班 and
 * 明天起床跑步 go on with a word of their own.
 */
const HOLDS_LAST = [
  String.raw`[或和与、](?:${OPEN}|\d\d?[日号])|[-~～–—到至]\d|[之以][前后内]|[前后内起]|左右|(?<=点${CLOSE})[整多]`,
  // 明天的会议 is a 会议, but 明天的票 no 票.
  String.raw`[的之]\p{L}(?![\p{L}${WORD}])|(?<=明${CLOSE})[早晚]`,
].join("|");
/** The same before a phrase: 改到周六, 明晚8点. */
const HOLDS_NEXT = String.raw`[在于从自每]|明(?=${OPEN}[早晚])|[\p{L}\d${WORD}][到至]|${CLOSE}[或和与、]`;
const BRACKET = `[（(]${PHRASE}[）)]`;
// Of 3/20（周四）前交材料 both are held.
const HELD = new RegExp(`(?<=${HOLDS_NEXT})${PHRASE}|${PHRASE}(?:${BRACKET})?(?=${HOLDS_LAST})`, "gu");

const BREAK = "[，,、；;：:]";
const GAP = String.raw`\s*(?:${PHRASE}\s*){1,9}`;
/** What only tied a phrase to the rest leaves with it: 明天的会议, 会议（明天，302）. */
const TIES = new RegExp(
  [
    `[（(【]${GAP}[）)】]`,
    String.raw`(?<=[（(【])${GAP}(?:${BREAK}\s*)*`,
    `${BREAK}?${GAP}(?=${BREAK}|[）)】。！？!?])`,
    `(?<=${CLOSE}(?:${BRACKET})?)的`,
  ].join("|"),
  "g",
);

const LOOSE_ENDS = new RegExp(String.raw`^(?:\s|${BREAK})+|(?:\s|${BREAK})+$`, "g");

const withoutPhrases = (text: string) =>
  onOneLine(text.replace(TIES, "").replace(new RegExp(PHRASE, "g"), " ")).replace(LOOSE_ENDS, "");

function titleOf(typed: string, phrases: Phrase[]) {
  // A task has one day and one time. Phrases that name several stay: 5月1日到5月5日去云南.
  const several = (["day", "time"] as const).filter(
    (part) => new Set(phrases.flatMap((phrase) => (phrase[part] ? `${phrase[part]}` : []))).size > 1,
  );
  const signs = typed.split("");
  for (const phrase of phrases) {
    if (phrase.day === null || several.some((part) => phrase[part])) continue;
    signs[phrase.start] = OPEN + signs[phrase.start];
    signs[phrase.end - 1] += CLOSE;
  }
  const marked = signs
    .join("")
    .replaceAll(CLOSE + OPEN, "")
    .replace(KEPT_WORD, `${WORD}$&${WORD}`);
  const title = withoutPhrases(
    marked.replace(HELD, (found) => found.replaceAll(OPEN, "").replaceAll(CLOSE, "")),
  );
  return title.replaceAll(WORD, "") || typed;
}

/** The parse of a typed task, and as its title what is left without the phrases. */
export function stripQuickAddPhrases(typed: string, now = new Date()) {
  const [whole, today] = [typed.trim(), startOfDay(now)];
  const phrases = findPhrases(whole, today);
  const parsed = parseQuickAdd(whole, phrases, today);
  return { title: parsed ? titleOf(whole, phrases) : whole, parsed };
}

const ADDRESS_OR_HASHTAG = new RegExp(
  String.raw`${WEB_ADDRESS.source}|#((?:(?!https?://)[^\s#，。；：！？、,;!?])+)`,
  "giu",
);

/** Takes the "#tags" out of a typed line. The "#" of a web address begins none, the sign of a sentence ends one. */
export function splitHashtags(text: string) {
  const tags = new Set<string>();
  if (!text.includes("#")) return { title: onOneLine(text), tags: [] };
  const marked = text.replace(ADDRESS_OR_HASHTAG, (found, tag?: string) => {
    if (tag) tags.add(tag);
    return tag ? OPEN + CLOSE : found;
  });
  return { title: tags.size > 0 ? withoutPhrases(marked) : onOneLine(text), tags: [...tags] };
}

/** What quick add and the agent make of a typed line. */
export function readTypedTask(line: string, now = new Date()) {
  const { title, tags } = splitHashtags(line);
  return { ...stripQuickAddPhrases(title, now), tags };
}
