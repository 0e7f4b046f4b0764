import { CalendarDays, Circle, CircleCheck, Flag, ListTodo } from "lucide-react";
import { type CSSProperties, useState } from "react";
import { usePolling } from "@/core/async";
import { isExternalEvent } from "@/core/calendar";
import { classes } from "@/core/ui";
import type { CalendarItem, GetDayItems } from "../rules/items";
import type { CalendarActions } from "../state/useCalendarActions";
import type { CalendarViewState } from "../state/useCalendarView";

export interface BoardProps {
  state: CalendarViewState;
  actions: CalendarActions;
  /** Each at midnight. */
  days: Date[];
  getDayItems: GetDayItems;
}

export interface ItemProps {
  item: CalendarItem;
  actions: CalendarActions;
}

export const KIND_LABELS = { event: "日程", todo: "待办", holiday: "巴西法定节假日" };
export const KIND_ICONS = { event: CalendarDays, todo: ListTodo, holiday: Flag };

export const tinted = ({ color }: CalendarItem) => ({ "--item": color }) as CSSProperties;

export const TINTED_LOOK = "border-(--item) border-l-3 bg-[color-mix(in_oklab,var(--item)_18%,var(--page))]";

/** Faded by its colours: transparency would make the text too pale to read. */
export const COMPLETED_LOOK = "border-line-strong! bg-panel! text-faint!";

/** None for what begins and ends at one moment, such as a task that has only a time when it is due. */
export const endTimeOf = ({ time, endTime }: CalendarItem) => (endTime === time ? undefined : endTime);

/** The present, renewed every minute and when the user comes back. */
export function useNow() {
  const [now, setNow] = useState(() => new Date());
  usePolling({ everyMs: 60_000, whileOffline: true, ask: () => setNow(new Date()) });
  return now;
}

export function CompletionButton({ item, actions, className }: ItemProps & { className?: string }) {
  if (item.type === "holiday" || isExternalEvent(item)) return null;
  const Icon = item.completed ? CircleCheck : Circle;
  return (
    <button
      type="button"
      aria-label={item.completed ? "取消完成" : "标记完成"}
      className={classes(
        "relative flex shrink-0 items-center justify-center rounded-full opacity-75 transition-opacity hover:opacity-100",
        className,
      )}
      // The second click of a double click would take the tick back.
      onClick={({ detail }) => detail < 2 && actions.toggleItemCompleted(item)}
    >
      <Icon size={13} />
    </button>
  );
}

/** A holiday has nothing to open. */
export function ItemTitle({
  item,
  actions,
  className,
  prefix,
}: ItemProps & { className?: string; prefix?: string }) {
  const look = classes("min-w-0 truncate text-left", item.completed && "line-through", className);
  if (item.type === "holiday")
    return (
      <span title={item.title} className={look}>
        {item.title}
      </span>
    );
  return (
    <button type="button" title={item.title} className={look} onClick={() => actions.openCalendarItem(item)}>
      {prefix && <span className="@max-[7rem]:hidden mr-1 tabular-nums">{prefix}</span>}
      {item.title}
    </button>
  );
}
