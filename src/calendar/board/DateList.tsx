import { isSameDay } from "date-fns";
import { useLayoutEffect, useRef } from "react";
import { calendarItemKey } from "@/core/calendar";
import { formatDate, formatMonthDay } from "@/core/format/dates";
import { classes } from "@/core/ui";
import {
  type BoardProps,
  COMPLETED_LOOK,
  CompletionButton,
  endTimeOf,
  ItemTitle,
  KIND_LABELS,
  tinted,
  useNow,
} from "./pieces";

export function DateList({
  state: { anchor },
  actions,
  days,
  getDayItems,
  isLoading,
}: BoardProps & { isLoading: boolean }) {
  const now = useNow();
  const anchorSection = useRef<HTMLElement>(null);
  const scrolledTo = useRef<Date>(undefined);
  // Once for each date, when its items are there: the reload after a tick must not take the list away.
  useLayoutEffect(() => {
    if (scrolledTo.current !== anchor) anchorSection.current?.scrollIntoView({ block: "start" });
    if (!isLoading) scrolledTo.current = anchor;
  }, [anchor, isLoading]);

  return (
    <section
      data-printed={actions.editor ? undefined : ""}
      aria-label="日程流水"
      className="min-h-0 flex-1 overflow-y-auto px-4 pb-24"
    >
      {days.map((day) => {
        const items = getDayItems(day);
        const isAnchor = isSameDay(day, anchor);
        if (items.length === 0 && !isAnchor) return null;
        const isToday = isSameDay(day, now);
        return (
          <section
            key={+day}
            ref={isAnchor ? anchorSection : undefined}
            className="mx-auto flex max-w-3xl break-inside-avoid flex-col gap-1 py-2"
          >
            <button
              type="button"
              className={classes(
                "flex h-8 items-center gap-2 self-start font-semibold max-md:h-11",
                isToday && "text-accent",
              )}
              onClick={() => actions.selectDay(day)}
            >
              {isToday ? "今天" : formatMonthDay(day)}
              <span className="font-normal text-faint text-sm">{formatDate(day, "EEEE")}</span>
            </button>
            {items.length === 0 && (
              <p className="text-faint text-sm">{isLoading ? "正在加载日程…" : "当天暂无安排"}</p>
            )}
            {items.map((item) => (
              <div
                key={calendarItemKey(item)}
                style={tinted(item)}
                className={classes(
                  "flex min-h-9 items-center gap-1 rounded-md border-(--item) border-l-3 bg-panel px-3 max-md:min-h-11",
                  item.completed && COMPLETED_LOOK,
                )}
              >
                <span className="w-20 shrink-0 text-muted text-sm tabular-nums">
                  {item.time ?? "全天"}
                  {endTimeOf(item) && <span className="text-faint text-xs">–{endTimeOf(item)}</span>}
                </span>
                <CompletionButton item={item} actions={actions} className="size-7 max-md:size-11" />
                <ItemTitle item={item} actions={actions} className="flex-1 py-1.5" />
                <span className="shrink-0 text-faint text-xs">{KIND_LABELS[item.type]}</span>
              </div>
            ))}
          </section>
        );
      })}
    </section>
  );
}
