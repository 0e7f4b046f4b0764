import { plusDays } from "common/days";
import type { QuickNoteStats } from "common/notes";

const WEEKS = 16;

export interface HeatmapDay {
  date: string;
  count: number;
}

/** The days of the last weeks up to today, "yyyy-MM-dd", each with its notes. */
export function heatmapDays(heatmap: QuickNoteStats["heatmap"], today: string): HeatmapDay[] {
  const counts = new Map(heatmap.map(({ date, count }) => [date, count]));
  return Array.from({ length: WEEKS * 7 }, (_, index) => {
    const date = plusDays(today, index + 1 - WEEKS * 7);
    return { date, count: counts.get(date) ?? 0 };
  });
}

/** 0 for none to 3 for the busiest days. */
export function shadeOf(count: number): 0 | 1 | 2 | 3 {
  if (count < 2) return count === 1 ? 1 : 0;
  return count < 4 ? 2 : 3;
}
