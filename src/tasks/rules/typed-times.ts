import { clockText } from "./dates";

const ONES = "一二三四五六七八九";
// 分 closes the minutes, unless it begins a word such as 分享 or 分析.
const MINUTE_MARK = String.raw`(?:\s*分(?![享析配组工类批发]))?`;
const MINUTE = String.raw`(\d{1,2})(?!\d)${MINUTE_MARK}`;
const SPOKEN_MINUTE = `(半|[一三]刻|钟|零[${ONES}]|[二三四五]?十[${ONES}]?)${MINUTE_MARK}`;
const AFTER_HOUR = `[点时](?:${MINUTE}|${SPOKEN_MINUTE})?`;
const HOUR = String.raw`(?<!\d)(\d{1,2})(?!\d)`;
// Only beside a part of the day: 三点 alone may well be three points.
const SPOKEN_HOUR = `([${ONES}两]|十[一二]?)(?=[点时])`;

const MORNINGS = "凌晨|早上|上午|今早|明早";
/** 下午3点半, 晚上八点, 早上7:30 */
export const PART_OF_DAY = new RegExp(
  String.raw`(?:(${MORNINGS})|中午|下午|晚上|今晚|明晚)\s*(?:${HOUR}|${SPOKEN_HOUR})(?:${AFTER_HOUR}|:${MINUTE}|(?!个|次|小时|分钟))`,
);
/** 14:30 */
export const CLOCK = /(?<!\d)(\d{1,2}):(\d{2})(?!\d)/;
/** 9点, 9点15分 */
export const OCLOCK = new RegExp(HOUR + AFTER_HOUR);

/** The 四点 of 下午两点到四点, where the beginning has been taken out. */
export const SPOKEN_END = new RegExp(String.raw`(?<=\v\s*[到至]\s*)${SPOKEN_HOUR}${AFTER_HOUR}`);

const hourInPart = (hour: number, isMorning: boolean) => {
  if (isMorning) return hour === 12 ? 0 : hour;
  return hour < 12 ? hour + 12 : hour;
};

/** 十二 is 12, 四十五 is 45, 零五 is 5. */
function spokenNumber(text: string) {
  const [tens = "", ones] = text.replace("两", "二").replace("零", "").split("十");
  const digit = (sign: string) => ONES.indexOf(sign) + 1;
  return ones === undefined ? digit(tens) : digit(tens || "一") * 10 + (ones ? digit(ones) : 0);
}

const SPOKEN_MINUTES: Record<string, number> = { 半: 30, 一刻: 15, 三刻: 45, 钟: 0 };

const minutesOf = (digits: string | undefined, spoken: string | undefined) =>
  spoken ? (SPOKEN_MINUTES[spoken] ?? spokenNumber(spoken)) : Number(digits ?? 0);

/** The first form that gives a time of day; an impossible one, such as 晚上30点, lets the next try. */
export function findTime(text: string) {
  const [part, morning, hour, spokenHour = "", ...minute] = PART_OF_DAY.exec(text) ?? [];
  const clock = CLOCK.exec(text);
  const oclock = OCLOCK.exec(text);
  return (
    (part &&
      clockText(
        hourInPart(hour ? Number(hour) : spokenNumber(spokenHour), !!morning),
        minutesOf(minute[0] ?? minute[2], minute[1]),
      )) ||
    (clock && clockText(Number(clock[1]), Number(clock[2]))) ||
    (oclock && clockText(Number(oclock[1]), minutesOf(oclock[2], oclock[3]))) ||
    null
  );
}
