/*
 * Shows six weeks around one month as buttons and hands a clicked day to the caller as text. The
 * caller owns the selection; the only state here is the month in view, so picking a grey day of a
 * neighbouring month does not turn the page. The dates and their texts run in parallel by index,
 * and those texts are compared with the selection, with today and with the one day that Tab
 * reaches.
 */
import { toLocalDateText } from "common/days";
import { addMonths, isSameMonth } from "date-fns";
import { CircleDot } from "lucide-react";
import { type KeyboardEvent, useRef, useState } from "react";
import { formatMonthDay } from "@/core/format/dates";
import { classes, IconButton } from "@/core/ui";

import { monthDays, monthOf } from "./schedule";

interface MonthGridProps {
  /** "yyyy-MM-dd" */
  selected: string[];
  /** The day whose month shows first. */
  opensOn: string;
  onPick(day: string): void;
}

/**
 * Offsets in cells: a row holds a week, so up and down move by seven.
 */
const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };

/** A month to pick days from. The arrow keys move between the days. */
export function MonthGrid({ selected, opensOn, onPick }: MonthGridProps) {
  // `opensOn` is read on the first render only; when it changes later, the month in view stays.
  // `monthOf` falls back to the current month if the day cannot be parsed.
  const [month, setMonth] = useState(() => monthOf(opensOn));
  const grid = useRef<HTMLDivElement>(null);
  const today = toLocalDateText(new Date());
  const days = monthDays(month);
  const keys = days.map(toLocalDateText);
  // Only one button takes part in the Tab order: the first selected day in the sheet, else today,
  // else the first of the month, which the sheet always holds. With 2025-03-09 selected and June
  // 2025 in view, the sheet runs from 05-26 to 07-06; if today lies outside it too, Tab lands on
  // 2025-06-01. An empty selected day matches no cell.
  const tabStop = [...selected, today].find((day) => keys.includes(day)) ?? toLocalDateText(month);

  function onKeyDown(event: KeyboardEvent) {
    const cells = [...(grid.current?.querySelectorAll("button") ?? [])];
    // Any other key adds NaN, and a step past either end gives an index without a cell: ArrowUp
    // from cell 3 asks for -4. Both find nothing, so the key keeps its default action and the
    // focus stays.
    const next = cells[cells.indexOf(event.target as HTMLButtonElement) + (STEPS[event.key] ?? Number.NaN)];
    if (!next) return;
    // Keeps the arrow keys from scrolling what lies around the grid as well.
    event.preventDefault();
    next.focus();
  }

  return (
    <div>
      <div className="flex items-center pl-1.5">
        <span aria-live="polite" className="flex-1 font-medium text-sm">
          {month.getFullYear()}年{month.getMonth() + 1}月
        </span>
        <IconButton label="上个月" size="sm" onClick={() => setMonth(addMonths(month, -1))}>
          <span className="pb-1 text-2xl leading-none">‹</span>
        </IconButton>
        <IconButton label="回到本月" size="sm" onClick={() => setMonth(monthOf(""))}>
          <CircleDot size={12} />
        </IconButton>
        <IconButton label="下个月" size="sm" onClick={() => setMonth(addMonths(month, 1))}>
          <span className="pb-1 text-2xl leading-none">›</span>
        </IconButton>
      </div>
      <div className="mt-1 grid grid-cols-7 text-center text-faint text-xs">
        {[..."一二三四五六日"].map((weekday) => (
          <span key={weekday} className="py-1">
            {weekday}
          </span>
        ))}
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys move between the buttons inside */}
      <div ref={grid} className="grid grid-cols-7 justify-items-center" onKeyDown={onKeyDown}>
        {days.map((date, index) => {
          // `keys` is mapped from `days`, so the fallback is for the type alone.
          const day = keys[index] ?? "";
          // Exact matches only: of a range the two ends are marked, not the days between.
          const isSelected = selected.includes(day);
          return (
            <button
              key={day}
              type="button"
              tabIndex={day === tabStop ? 0 : -1}
              aria-label={formatMonthDay(date)}
              aria-pressed={isSelected}
              aria-current={day === today ? "date" : undefined}
              onClick={() => onPick(day)}
              className={classes(
                "relative size-8 rounded-full text-sm tabular-nums transition-colors",
                isSelected ? "bg-accent font-medium text-on-accent" : "hover:bg-hover active:bg-pressed",
                !isSelected && !isSameMonth(date, month) && "text-faint",
                !isSelected &&
                  day === today &&
                  "font-semibold text-accent after:absolute after:inset-x-0 after:bottom-0.5 after:mx-auto after:size-1 after:rounded-full after:bg-accent",
              )}
            >
              {date.getDate()}
            </button>
          );
        })}
      </div>
    </div>
  );
}
