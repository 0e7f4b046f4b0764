/*
 * Works out Brazil's national holidays for a year from a table of fixed dates and Good Friday,
 * which moves with Easter. A range is answered by building the list of each year it touches and
 * keeping the days inside it. Days are compared as "yyyy-MM-dd" texts, whose alphabetical order is
 * their order in time.
 */
import { composeDateText, plusDays, toLocalDateText } from "common/days";

export interface BrazilHoliday {
  id: string;
  /** "yyyy-MM-dd" */
  date: string;
  title: string;
  localName: string;
}

interface FixedHoliday extends Pick<BrazilHoliday, "title" | "localName"> {
  month: number;
  day: number;
  /** The first year in which it is national. */
  since?: number;
}

const BRAZIL_HOLIDAYS: readonly FixedHoliday[] = [
  { month: 1, day: 1, title: "元旦", localName: "Confraternização Universal" },
  { month: 4, day: 21, title: "蒂拉登特斯日", localName: "Tiradentes" },
  { month: 5, day: 1, title: "劳动节", localName: "Dia Mundial do Trabalho" },
  { month: 9, day: 7, title: "巴西独立日", localName: "Independência do Brasil" },
  { month: 10, day: 12, title: "阿帕雷西达圣母日", localName: "Nossa Senhora Aparecida" },
  { month: 11, day: 2, title: "追思亡者节", localName: "Finados" },
  { month: 11, day: 15, title: "共和国成立纪念日", localName: "Proclamação da República" },
  { month: 11, day: 20, title: "黑人意识日", localName: "Dia da Consciência Negra", since: 2024 },
  { month: 12, day: 25, title: "圣诞节", localName: "Natal" },
];

/** The anonymous Gregorian computus, with its usual letters. */
function easterSunday(year: number): { month: number; day: number } {
  // For 2024: a = 10, b = 20, c = 24, g = 6, h = 4, l = 5 and m = 0, so days = 123, which gives
  // month 3 and day 30 + 1: 31 March.
  const div = (dividend: number, divisor: number) => Math.floor(dividend / divisor);
  const a = year % 19;
  const b = div(year, 100);
  const c = year % 100;
  const g = div(b - div(b + 8, 25) + 1, 3);
  const h = (19 * a + b - div(b, 4) - g + 15) % 30;
  const l = (32 + 2 * (b % 4) + 2 * div(c, 4) - h - (c % 4)) % 7;
  const m = div(a + 11 * h + 22 * l, 451);
  // 114 is 3 × 31 + 21, so h + l = 0 means 22 March, the earliest Easter. As March has 31 days,
  // 124 rolls over to 1 April.
  const days = h + l - 7 * m + 114;
  return { month: div(days, 31), day: (days % 31) + 1 };
}

export function goodFriday(year: number): string {
  const { month, day } = easterSunday(year);
  return plusDays(composeDateText(year, month, day), -2);
}

/** The national holidays of a year, by date. */
export function getBrazilHolidays(year: number): BrazilHoliday[] {
  // A holiday without `since` gets the year itself as default and so passes. For 2023, `since:
  // 2024` drops out.
  const fixed = BRAZIL_HOLIDAYS.filter(({ since = year }) => since <= year);
  return [
    ...fixed.map(({ month, day, title, localName }) => ({
      id: `br-${year}-${month}-${day}`,
      date: composeDateText(year, month, day),
      title,
      localName,
    })),
    {
      id: `br-${year}-good-friday`,
      date: goodFriday(year),
      title: "耶稣受难日",
      localName: "Paixão de Cristo",
    },
  ].sort((a, b) => (a.date < b.date ? -1 : 1));
}

/** The holidays from one local day to another, both included. */
export function holidaysInRange(start: Date, end: Date): BrazilHoliday[] {
  // Day texts leave out the time, so an `end` at any hour still includes that day's holiday.
  const [first, last] = [toLocalDateText(start), toLocalDateText(end)];
  const found: BrazilHoliday[] = [];
  // Years go upwards and each list is sorted, so the result is in order of date. An end before the
  // start finds nothing.
  for (let year = start.getFullYear(); year <= end.getFullYear(); year++)
    found.push(...getBrazilHolidays(year).filter(({ date }) => first <= date && date <= last));
  return found;
}
