import { addMonths, eachDayOfInterval, isSameDay, isSameMonth, isToday } from "date-fns";
import { ChevronLeft, ChevronRight, CircleDot } from "lucide-react";
import { useState } from "react";
import { getViewRange, lunarDayLabel, WEEKDAY_LABELS } from "@/core/calendar";
import { formatDate, formatFullDay } from "@/core/format/dates";
import { classes, IconButton } from "@/core/ui";
import { windowOf } from "../rules/periods";
import type { CalendarViewState } from "../state/useCalendarView";

export function MiniMonth({ state }: { state: CalendarViewState }) {
  const { selected, anchor, view, showLunar } = state;
  // Paged by itself, until the selected day moves into another month.
  const [paged, setPaged] = useState({ from: selected, month: selected });
  if (!isSameMonth(paged.from, selected)) setPaged({ from: selected, month: selected });
  const { month } = paged;
  const show = (month: Date) => setPaged({ from: selected, month });
  const range = getViewRange(anchor, view);

  function lookOf(day: Date) {
    if (isSameDay(day, selected)) return "bg-accent text-on-accent";
    const color = isToday(day) ? "font-semibold text-accent" : !isSameMonth(day, month) && "text-faint";
    return classes("hover:bg-pressed", color, day >= range.start && day <= range.end && "bg-accent-soft/60");
  }

  return (
    <div>
      <div className="flex h-9 items-center pl-2">
        <h2 className="mr-auto font-medium">{formatDate(month, "yyyy年M月")}</h2>
        <IconButton size="sm" label="迷你月历上一月" onClick={() => show(addMonths(month, -1))}>
          <ChevronLeft size={14} />
        </IconButton>
        <IconButton
          size="sm"
          label="迷你月历回到今天"
          onClick={() => {
            show(new Date());
            state.goToToday();
          }}
        >
          <CircleDot size={12} />
        </IconButton>
        <IconButton size="sm" label="迷你月历下一月" onClick={() => show(addMonths(month, 1))}>
          <ChevronRight size={14} />
        </IconButton>
      </div>
      <div className="grid grid-cols-7 gap-px text-center text-xs">
        {WEEKDAY_LABELS.map((label) => (
          <span key={label} className="py-1 text-faint">
            {label}
          </span>
        ))}
        {eachDayOfInterval(windowOf(month, "month")).map((day) => (
          <button
            key={+day}
            type="button"
            aria-label={`跳转到${formatFullDay(day)}`}
            aria-pressed={isSameDay(day, selected)}
            aria-current={isToday(day) ? "date" : undefined}
            className={classes(
              "min-h-8 rounded-md py-0.5 tabular-nums transition-colors max-md:min-h-11",
              lookOf(day),
            )}
            onClick={() => state.jumpToDate(day)}
          >
            {day.getDate()}
            {showLunar && (
              <span className="block whitespace-nowrap font-normal text-[10px] leading-3">
                {lunarDayLabel(day)}
              </span>
            )}
          </button>
        ))}
      </div>
    </div>
  );
}
