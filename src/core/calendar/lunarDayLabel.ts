import { toLocalDateText } from "common/days";
import { LUNAR_DAY_NAMES, LUNAR_MONTH_NAMES, type LunarDate, solarToLunar } from "common/lunar";

let formatter: Intl.DateTimeFormat | undefined;

function platformDate(date: Date) {
  formatter ??= new Intl.DateTimeFormat("zh-CN-u-ca-chinese", { month: "long", day: "numeric" });
  const parts = formatter.formatToParts(date);
  const part = (type: string) => parts.find((each) => each.type === type)?.value;
  return { month: part("month"), day: Number.parseInt(part("day") ?? "", 10) };
}

function tableDate(date: Date): LunarDate | undefined {
  try {
    return solarToLunar(toLocalDateText(date));
  } catch {
    return undefined;
  }
}

/**
 * The lunar day under a date of the calendar; a month's first day shows the month. The day comes from our own table:
 * browsers are a day off in some months, the Spring Festival of 2027 among them.
 */
export function lunarDayLabel(date: Date): string {
  const known = tableDate(date);
  if (known && known.day > 1) return LUNAR_DAY_NAMES[known.day - 1] ?? "";
  const { month, day } = platformDate(date);
  if (day === 1) return month ?? "初一";
  if (known) return `${known.is_leap ? "闰" : ""}${LUNAR_MONTH_NAMES[known.month - 1]}`;
  return LUNAR_DAY_NAMES[day - 1] ?? "";
}
