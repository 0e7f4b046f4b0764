/*
 * Boils a list of notes down to totals, a heatmap, a streak and the commonest tags. Notes are
 * first counted per day, keyed by the first ten characters of `created_at`; the heatmap and the
 * streak both read that map.
 */
import type { QuickNote, QuickNoteStats } from "common/notes";
import { format, subDays } from "date-fns";
import { countTags } from "./tags";

const HEATMAP_DAYS = 366;
const TOP_TAGS = 10;

const dayOf = (date: Date) => format(date, "yyyy-MM-dd");

export function noteStats(notes: QuickNote[], now: Date): QuickNoteStats {
  const days = new Map<string, number>();
  for (const { created_at } of notes) {
    const day = created_at.slice(0, 10);
    days.set(day, (days.get(day) ?? 0) + 1);
  }
  const month = format(now, "yyyy-MM");
  // The heatmap keeps dates strictly after this one, so the day exactly 366 days back drops out.
  const since = dayOf(subDays(now, HEATMAP_DAYS));
  const tags = countTags(notes);
  return {
    total: notes.length,
    monthCount: notes.filter(({ created_at }) => created_at.startsWith(month)).length,
    streak: streak(days, now),
    tagCount: tags.length,
    heatmap: [...days].map(([date, count]) => ({ date, count })).filter(({ date }) => date > since),
    topTags: tags.sort((a, b) => b.count - a.count).slice(0, TOP_TAGS),
  };
}

/** Days in a row with a note. A day that has none yet does not end the row. */
function streak(days: Map<string, number>, now: Date) {
  // With notes on the 3rd and 4th and `now` on the 5th, counting starts at the 4th and gives 2.
  let day = days.has(dayOf(now)) ? now : subDays(now, 1);
  let length = 0;
  while (days.has(dayOf(day))) {
    length++;
    day = subDays(day, 1);
  }
  return length;
}
