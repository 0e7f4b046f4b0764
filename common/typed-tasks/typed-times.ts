const ONES = "一二三四五六七八九";
/** What nobody says without 分 is no minute without it: 十 of 三点十个人, 十一 of 三点十一假期. */
const CLOSED_MINUTE = `(?:零?[${ONES}]|[二三四五]?十[${ONES}]?)(?=分)`;
/** A single digit without 分 begins the next word: 8点5折, 下午2点3D打印课. */
const MINUTE_DIGITS = String.raw`\d{2}(?!\d|[点时])|\d(?=\s*分)`;
const MINUTE = `${MINUTE_DIGITS}|半|[一三]刻|${CLOSED_MINUTE}`;
const SPOKEN_MINUTE = `${MINUTE}|[二三四五]?十五|[二三四五]十|零[${ONES}]`;
/** Behind 半 and 刻 a 分 begins the next word: 3点半分析数据. */
const afterHour = (minute: string) => String.raw`[点时](?:(${minute})(?:(?<![半刻])\s*分|(?<=刻)钟)?|钟)?`;

const HOUR = String.raw`(?<!\d)(\d{1,2})(?!\d)`;
// Only beside a part of the day: 三点 alone may well be three points.
const SPOKEN_HOUR = `([${ONES}两]|十[一二]?)${afterHour(SPOKEN_MINUTE)}`;

// 周五晚7点, but not 晚一点, 最晚7点 or 一大早8点.
const brief = (sign: string) => String.raw`(?<![最大昨])${sign}(?=\s*(?:[2-9]|1\d)[点时:])`;
/** 中午11点半 is before noon, as 夜里11点 is before midnight. */
const before12 = (part: string) => String.raw`${part}(?=\s*(?:1[01]|十一?)[点时:])`;
const NIGHT = "(?:夜里|深夜|半夜)";
const PAST_MIDNIGHT = String.raw`${NIGHT}(?=\s*(?:[1-5]|[一两三四五])[点时:])`;
const MORNINGS = `凌晨|早上|早晨|清晨|上午|今早|明早|${brief("早")}|${before12("中午")}|${PAST_MIDNIGHT}`;
const EVENINGS = `傍晚|晚上|夜晚|[今明当]晚|${brief("晚")}|${before12(NIGHT)}`;
/** 下午3点半, 晚上八点, 早上7:30, 下午3 */
export const PART_OF_DAY = new RegExp(
  String.raw`(?:(${MORNINGS})|中午|下午|午后|${EVENINGS})\s*(?:${HOUR}(?:${afterHour(MINUTE)}|:(\d{1,2})(?!\d)(?:\s*分)?|(?![a-z]|对\d))|${SPOKEN_HOUR})`,
  "i",
);
/** 14:30 */
export const CLOCK = /(?<![\d:])(\d{1,2}):(\d{2})(?!:?\d)/;

// Inside a sentence 3点 may count points, and nobody means three in the night: 提3点建议, 和小王3点见面.
const MEANS_TIME = String.raw`(?:(?<![\p{L}\d])|(?<=[点时\v][到至])|(?=[06-9]|\d\d|\d[点时](?:${MINUTE_DIGITS}|[半一三钟]|[到至]\d|[^\p{L}\d]|$)))`;
/** 9点, 9点15分 */
export const OCLOCK = new RegExp(String.raw`(?<!\d\s*[-~–—])` + MEANS_TIME + HOUR + afterHour(MINUTE), "u");

/** The 四点 of 下午两点到四点, where the beginning has been taken out. */
export const SPOKEN_END = new RegExp(String.raw`(?<=\v\s*[到至]\s*)${SPOKEN_HOUR}`);

const hourInPart = (hour: number, isMorning: boolean) => {
  if (isMorning) return hour === 12 ? 0 : hour;
  return hour < 12 ? hour + 12 : hour;
};

const SPOKEN_QUARTERS: Record<string, number> = { 半: 30, 一刻: 15, 三刻: 45 };

/** 15 and 十五 are 15, 零五 is 5, 半 is 30. */
function numberOf(text = "0") {
  if (/^\d/.test(text)) return Number(text);
  if (SPOKEN_QUARTERS[text]) return SPOKEN_QUARTERS[text];
  const [tens = "", ones] = text.replace("两", "二").replace("零", "").split("十");
  const digit = (sign: string) => ONES.indexOf(sign) + 1;
  return ones === undefined ? digit(tens) : digit(tens || "一") * 10 + (ones ? digit(ones) : 0);
}

/** "HH:mm", or null for what no clock shows. */
const clockText = (hour: number, minute: number) =>
  hour <= 23 && minute <= 59 ? [hour, minute].map((part) => `${part}`.padStart(2, "0")).join(":") : null;

/** The first form that gives a time of day; an impossible one, such as 晚上30点, lets the next try. */
export function findTime(text: string) {
  const [part, morning, hour, minute, afterColon, spokenHour, spokenMinute] = PART_OF_DAY.exec(text) ?? [];
  const [, ...clock] = CLOCK.exec(text) ?? [];
  const [, ...oclock] = OCLOCK.exec(text) ?? [];
  return (
    (part &&
      clockText(
        hourInPart(numberOf(hour ?? spokenHour), !!morning),
        numberOf(minute ?? afterColon ?? spokenMinute),
      )) ||
    (clock[0] && clockText(numberOf(clock[0]), numberOf(clock[1]))) ||
    (oclock[0] && clockText(numberOf(oclock[0]), numberOf(oclock[1]))) ||
    null
  );
}
