/*
 * Draws sixteen weeks of note counts as a grid of squares, with month names above and a line of
 * text and a legend below. The store supplies the counts, heatmapDays turns them into 112
 * consecutive days, and squares and month names both work from that one list, so their columns
 * agree.
 */
import { useMemo, useState } from "react";
import { useToday } from "@/core/calendar/useToday";
import { classes } from "@/core/ui";
import { useNotes } from "../state/NotesProvider";
import { type HeatmapDay, heatmapDays, shadeOf } from "./heatmap-days";

/**
 * Indexed by shadeOf: one note gives the second shade, two or three the third, four or more the
 * last. The classes are also the legend's keys, so they must differ.
 */
const SHADES = ["bg-hover", "bg-accent/30", "bg-accent/60", "bg-accent"];

const describe = ({ date, count }: HeatmapDay) => `${date} · ${count} 条`;

/** One square a day, one column for seven of them. */
export function Heatmap() {
  const heatmap = useNotes((state) => state.stats.heatmap);
  const today = useToday();
  // Runs from the oldest day to today while the grid fills downwards, so the bottom right square
  // is today, whatever its weekday.
  const days = useMemo(() => heatmapDays(heatmap, today), [heatmap, today]);
  // Null while the pointer is off the grid; crossing a gap between squares keeps the last day.
  const [pointedAt, setPointedAt] = useState<HeatmapDay | null>(null);
  const written = days.filter(({ count }) => count > 0).length;
  return (
    <section aria-labelledby="note-heatmap">
      <h2 id="note-heatmap" className="font-medium text-sm">
        近 16 周热力图
      </h2>
      <MonthNames days={days} />
      <div
        className="grid grid-flow-col grid-cols-16 grid-rows-7 gap-1"
        onPointerLeave={() => setPointedAt(null)}
      >
        {days.map((day) => (
          <span
            key={day.date}
            title={describe(day)}
            onPointerEnter={() => setPointedAt(day)}
            className={classes("aspect-square rounded-[3px]", SHADES[shadeOf(day.count)])}
          />
        ))}
      </div>
      <div className="mt-2 flex items-center justify-between text-faint text-xs tabular-nums">
        <span>{pointedAt ? describe(pointedAt) : `${written} 天写过记录`}</span>
        <span aria-hidden className="flex items-center gap-1">
          少
          {SHADES.map((shade) => (
            <span key={shade} className={classes("size-2.5 rounded-[2px]", shade)} />
          ))}
          多
        </span>
      </div>
    </section>
  );
}

/** Each above the column in which its first day falls. */
const MonthNames = ({ days }: { days: HeatmapDay[] }) => (
  <div aria-hidden className="mt-3 mb-1 grid h-4 grid-cols-16 gap-1 text-faint text-xs">
    {days
      .filter(({ date }) => date.endsWith("-01"))
      .map(({ date }) => (
        <span
          key={date}
          style={{ gridColumnStart: Math.floor(days.findIndex((day) => day.date === date) / 7) + 1 }}
          className="row-start-1 w-0 whitespace-nowrap"
        >
          {Number(date.slice(5, 7))}月
        </span>
      ))}
  </div>
);
