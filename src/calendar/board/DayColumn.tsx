import type { CalendarEvent } from "common/tasks";
import { isSameDay, isWeekend } from "date-fns";
import { GripVertical } from "lucide-react";
import type { CSSProperties, DragEvent, KeyboardEvent, ReactNode } from "react";
import { CALENDAR_DRAG_TYPE, calendarItemKey, HOUR_HEIGHT, minutesToTime } from "@/core/calendar";
import { formatMonthDay } from "@/core/format/dates";
import { classes } from "@/core/ui";
import { DAY_MINUTES, layoutTimedItems, minutesOnClock, type TimedPlacement } from "../rules/placement";
import {
  type BoardProps,
  COMPLETED_LOOK,
  CompletionButton,
  type ItemProps,
  ItemTitle,
  KIND_ICONS,
  TINTED_LOOK,
  tinted,
} from "./pieces";

const SLOTS = Array.from({ length: 48 }, (_, slot) => minutesToTime(slot * 30));
const LINE_HEIGHT = 16;
const TIMES_HEIGHT = 28;
const pixels = (minutes: number) => (minutes / 60) * HOUR_HEIGHT;

/** Tab stops at one slot of a day, or its items would lie 48 presses away. The arrows lead to the others. */
const TAB_STOP = "09:00";

function focusNeighbour(event: KeyboardEvent) {
  const { previousElementSibling, nextElementSibling } = event.currentTarget;
  const slot = { ArrowUp: previousElementSibling, ArrowDown: nextElementSibling }[event.key];
  if (!(slot instanceof HTMLButtonElement)) return;
  event.preventDefault();
  slot.focus({ preventScroll: true });
  slot.scrollIntoView({ block: "nearest" });
}

/** A drag changes attributes and no state, so that nothing is drawn again while it lasts. */
export interface EventDrag {
  held(): CalendarEvent | undefined;
  hold(event?: CalendarEvent, block?: Element): void;
  /** Takes the mark from any other slot: Firefox does not always tell one that the drag has left it. */
  mark(slot?: Element): void;
}

export function ItemCard({
  item,
  actions,
  isMovable,
  children,
}: ItemProps & { isMovable?: boolean; children?: ReactNode }) {
  const Icon = KIND_ICONS[item.type];
  return (
    <div
      style={tinted(item)}
      className={classes(
        "@container flex min-h-5 min-w-0 flex-1 shrink-0 flex-col overflow-clip rounded-sm in-data-block:group-has-focus-visible:min-w-32 text-xs",
        TINTED_LOOK,
        item.completed && COMPLETED_LOOK,
      )}
    >
      <div className="top-(--header-height) flex min-h-5 shrink-0 in-data-block:sticky items-center gap-1 bg-inherit px-1 @max-[5rem]:px-px">
        <CompletionButton
          item={item}
          actions={actions}
          // Under the title where there is no room beside it, and only for a pointer that rests there.
          className="@max-[5rem]:mt-0.5 @max-[5rem]:self-start @max-[3.2rem]:pointer-events-none @max-[3.2rem]:absolute @max-[3.2rem]:top-full @max-[3.2rem]:opacity-0 group-hover:pointer-events-auto group-hover:opacity-75"
        />
        <Icon size={12} className="shrink-0 text-muted @max-[7rem]:hidden" />
        {/* In a narrow column the title runs downwards. */}
        <ItemTitle
          item={item}
          actions={actions}
          className="flex-1 font-medium @max-[5rem]:wrap-anywhere @max-[5rem]:max-h-(--title-height) @max-[5rem]:whitespace-normal"
        />
        {isMovable && <GripVertical size={12} className="shrink-0 text-faint @max-[7rem]:hidden" />}
      </div>
      {children}
    </div>
  );
}

/** In a narrow block. The times follow below, unless the title would be cut for them in its first two lines. */
function titleLines(height: number) {
  const besideTimes = Math.floor((height - TIMES_HEIGHT) / LINE_HEIGHT);
  return besideTimes > 1 ? besideTimes : Math.floor(height / LINE_HEIGHT);
}

function Block({
  placement,
  day,
  actions,
  drag,
}: Pick<ItemProps, "actions"> & { placement: TimedPlacement; day: Date; drag: EventDrag }) {
  const { item, start, end, column, columns } = placement;
  const event = item.type === "event" ? item.raw : undefined;
  const isMovable = event !== undefined && !event.external_source && !event.repeat_rule;
  const times = `${minutesToTime(start)}–${minutesToTime(end)}`;
  const before = event && !isSameDay(event.start_time, day) ? "承接上日 · " : "";
  const after = event && end === DAY_MINUTES ? " · 延续至次日" : "";
  const gap = columns > 3 ? 1 : 3;
  const height = Math.max(20, pixels(end - start) - 2);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: without a pointer the editor moves an event
    <div
      data-block
      title={`${item.title} ${times}`}
      draggable={isMovable}
      // With the keyboard's focus it is as wide as it needs to be, to the side where there is room.
      className={classes(
        "group absolute flex has-focus-visible:z-1 in-data-dragging:pointer-events-none",
        column * 2 >= columns && "justify-end",
      )}
      style={
        {
          top: pixels(start),
          height,
          "--title-height": `${titleLines(height) * LINE_HEIGHT}px`,
          left: `calc(${(column / columns) * 100}% + ${gap}px)`,
          width: `calc(${100 / columns}% - ${2 * gap}px)`,
        } as CSSProperties
      }
      onDragStart={(dragging) => {
        if (!isMovable) return dragging.preventDefault();
        dragging.dataTransfer.setData(CALENDAR_DRAG_TYPE, String(item.id));
        dragging.dataTransfer.effectAllowed = "move";
        drag.hold(event, dragging.currentTarget);
        // A block that another device moves or deletes meanwhile leaves the page, and its end reaches nobody above it.
        dragging.currentTarget.addEventListener("dragend", () => drag.hold(), { once: true });
      }}
    >
      <ItemCard item={item} actions={actions} isMovable={isMovable}>
        <button
          type="button"
          tabIndex={-1}
          className="flex flex-1 px-1 text-left text-muted leading-3.5 tabular-nums @max-[3.2rem]:px-px @max-[3.2rem]:text-[10px] @max-[3.2rem]:group-hover:pt-3.5"
          onClick={() => actions.openCalendarItem(item)}
        >
          {before}
          {times}
          {after}
        </button>
      </ItemCard>
    </div>
  );
}

export function DayColumn({
  day,
  now,
  drag,
  actions,
  getDayItems,
}: BoardProps & { day: Date; now: Date; drag: EventDrag }) {
  const name = formatMonthDay(day);

  function offer(dragging: DragEvent) {
    if (!drag.held()) return;
    dragging.preventDefault();
    dragging.dataTransfer.dropEffect = "move";
    drag.mark(dragging.currentTarget);
  }
  const withdraw = ({ currentTarget }: DragEvent) => currentTarget.removeAttribute("data-target");

  function drop(dragging: DragEvent, time: string) {
    const event = drag.held();
    dragging.preventDefault();
    drag.hold();
    if (event && dragging.dataTransfer.getData(CALENDAR_DRAG_TYPE) === String(event.id))
      actions.moveEventToSlot(event, day, time);
  }

  return (
    <div className={classes("relative border-line border-l", isWeekend(day) && "bg-panel")}>
      {SLOTS.map((time) => (
        <button
          key={time}
          type="button"
          aria-label={`${name} ${time} 新建日程`}
          data-hint={`${time} +`}
          tabIndex={time === TAB_STOP ? 0 : -1}
          className="block h-9 w-full scroll-mt-48 border-line px-2 text-left text-accent text-xs -outline-offset-2 odd:border-t hover:bg-hover hover:after:content-[attr(data-hint)] focus-visible:after:content-[attr(data-hint)] data-target:bg-accent-soft data-target:after:content-[attr(data-hint)]"
          onClick={() => {
            actions.selectDay(day);
            actions.openNewEventEditor(day, time);
          }}
          onKeyDown={focusNeighbour}
          onDragEnter={offer}
          onDragOver={offer}
          onDragLeave={withdraw}
          onDrop={(dragging) => drop(dragging, time)}
        />
      ))}
      {layoutTimedItems(getDayItems(day), day).map((placement) => (
        <Block
          key={calendarItemKey(placement.item)}
          placement={placement}
          day={day}
          actions={actions}
          drag={drag}
        />
      ))}
      {isSameDay(day, now) && (
        <div
          className="pointer-events-none absolute inset-x-0 h-0.5 bg-danger"
          style={{ top: pixels(minutesOnClock(now)) }}
        />
      )}
    </div>
  );
}
