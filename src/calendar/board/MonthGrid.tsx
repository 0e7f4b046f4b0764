import { isSameDay, isSameMonth, isWeekend } from "date-fns";
import { useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { calendarItemKey, WEEKDAY_LABELS } from "@/core/calendar";
import { formatFullDay } from "@/core/format/dates";
import { classes } from "@/core/ui";
import {
  type BoardProps,
  COMPLETED_LOOK,
  CompletionButton,
  ItemTitle,
  TINTED_LOOK,
  tinted,
  useNow,
} from "./pieces";
import { useOpenFirst } from "./useOpenFirst";

/** Of a cell, in pixels: the day's number with the space above it, a chip and the line "+3" with the gaps above them. */
const [NUMBER, CHIP, MORE] = [28, 22, 18];

const CHIPS = {
  event: TINTED_LOOK,
  todo: "border-(--item) border-l-2 bg-hover",
  holiday: "border-[#facc15] border-l-3 bg-success-soft text-success",
};

interface CellProps extends BoardProps {
  day: Date;
  now: Date;
  height: number;
}

function MonthDayCell({ day, now, height, state, actions, getDayItems }: CellProps) {
  const { items, place } = useOpenFirst(getDayItems(day));
  const room = height - NUMBER;
  const shown = Math.max(0, Math.floor((items.length * CHIP <= room ? room : room - MORE) / CHIP));
  const isInMonth = isSameMonth(day, state.anchor);
  const numberLook = isSameDay(day, now)
    ? "bg-accent font-medium text-on-accent"
    : !isInMonth
      ? "text-faint"
      : isWeekend(day) && "text-danger";
  return (
    <div
      {...place}
      className={classes(
        "@container contain-size relative flex min-w-0 flex-col gap-0.5 overflow-clip border-line border-r border-b p-1 max-md:p-0.5",
        !isInMonth && "bg-panel",
      )}
    >
      {/* Lies under the chips, and not around them: a button holds no others. */}
      <button
        type="button"
        aria-label={`选择${formatFullDay(day)}`}
        aria-pressed={isSameDay(day, state.selected)}
        className="absolute inset-0 -outline-offset-2 transition-colors hover:bg-hover/50 aria-pressed:inset-ring aria-pressed:inset-ring-accent"
        // A first click outside the month turns the page, and the second would meet another day.
        data-control="day"
        onClick={({ detail }) => detail < 2 && actions.selectDay(day)}
        onDoubleClick={() => actions.openNewEventEditor(state.selected, "09:00")}
      />
      <span
        className={classes(
          "pointer-events-none relative flex size-6 shrink-0 items-center justify-center rounded-full text-sm tabular-nums max-md:self-center",
          numberLook,
        )}
      >
        {day.getDate()}
      </span>
      {items.slice(0, shown).map((item) => (
        <div
          key={calendarItemKey(item)}
          style={tinted(item)}
          className={classes(
            "relative flex h-5 shrink-0 items-center gap-1 rounded-sm px-1 text-xs max-md:border-l-2 max-md:pr-0 max-md:pl-0.5",
            CHIPS[item.type],
            item.completed && COMPLETED_LOOK,
          )}
        >
          <CompletionButton item={item} actions={actions} className="max-md:hidden" />
          <ItemTitle
            item={item}
            actions={actions}
            prefix={item.time}
            className="flex-1 leading-5 max-md:text-clip"
          />
        </div>
      ))}
      {items.length > shown && (
        <span className="pointer-events-none relative px-1 text-faint text-xs">+{items.length - shown}</span>
      )}
    </div>
  );
}

export function MonthGrid(props: BoardProps) {
  const now = useNow();
  const grid = useRef<HTMLDivElement>(null);
  const [cellHeight, setCellHeight] = useState(0);
  useLayoutEffect(() => {
    const cell = grid.current?.firstElementChild;
    if (!cell) return;
    // Before the paint: a month of six weeks has lower cells than one of five.
    const resizing = new ResizeObserver(() => flushSync(() => setCellHeight(cell.clientHeight)));
    resizing.observe(cell);
    return () => resizing.disconnect();
  }, []);
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className="grid grid-cols-7 border-line border-b py-1.5 text-center text-xs">
        {WEEKDAY_LABELS.map((label, place) => (
          <span key={label} className={place > 4 ? "text-danger" : "text-faint"}>
            {label}
          </span>
        ))}
      </div>
      {/* On a phone the last days can be drawn out from under the round button. */}
      <div className="min-h-0 flex-1 overflow-y-auto max-md:after:block max-md:after:h-20">
        <div
          ref={grid}
          className="grid min-h-full auto-rows-[minmax(7.25rem,1fr)] grid-cols-7 *:nth-[7n]:border-r-0"
        >
          {props.days.map((day, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a cell keeps its place, and the focus, when the month turns
            <MonthDayCell key={place} {...props} day={day} now={now} height={cellHeight} />
          ))}
        </div>
      </div>
    </div>
  );
}
