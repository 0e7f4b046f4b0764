import { DAY_MS, plusDays } from "common/days";
import { Refusal } from "../core/http";
import { QUARTER_MS } from "./tallies";

export interface Period {
  zone: string;
  /** From `start` to just before `end`. Where clocks are changed, that is not 24 hours. */
  days: { date: string; start: number; end: number }[];
}

function calendarOf(timeZone: string) {
  try {
    // Swedish writes dates as "yyyy-MM-dd".
    return new Intl.DateTimeFormat("sv-SE", { timeZone });
  } catch {
    throw new Refusal(400, "无法识别这个时区");
  }
}

/** So many days on the clocks of a zone, today last. */
export function periodOf(length: number, zone: string, now: Date): Period {
  const { format: dayAt } = calendarOf(zone);

  function startOf(date: string, guess: number) {
    let start = guess;
    while (dayAt(start) < date) start += QUARTER_MS;
    while (dayAt(start - QUARTER_MS) >= date) start -= QUARTER_MS;
    return start;
  }

  const first = plusDays(dayAt(now), 1 - length);
  let end = startOf(first, Date.parse(first));
  const days = Array.from({ length }, (_, index) => {
    const start = end;
    end = startOf(plusDays(first, index + 1), start + DAY_MS);
    return { date: plusDays(first, index), start, end };
  });
  return { zone, days };
}
