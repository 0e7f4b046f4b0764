import { isSameDay } from "date-fns";
import { Clock } from "lucide-react";
import { calendarItemKey } from "@/core/calendar";
import { formatClock, formatDate, formatMonthDay } from "@/core/format/dates";
import { Button, classes, EmptyState, Notice } from "@/core/ui";
import {
  COMPLETED_LOOK,
  CompletionButton,
  endTimeOf,
  type ItemProps,
  ItemTitle,
  KIND_ICONS,
  KIND_LABELS,
  tinted,
  useNow,
} from "../board/pieces";
import { computeDayInsight } from "../rules/computeDayInsight";
import type { CalendarItem } from "../rules/items";

const lengthOf = (minutes: number) =>
  `${minutes >= 60 ? `${Math.floor(minutes / 60)}小时` : ""}${minutes % 60 ? `${minutes % 60}分` : ""}`;

const Figure = ({
  label,
  hours,
  className,
}: {
  label: string;
  hours: string | number;
  className?: string;
}) => (
  <p className="flex-1 rounded-lg bg-panel px-3 py-2 text-faint text-xs">
    <span className="block">{label}</span>
    <strong className={classes("mr-1 font-semibold text-xl tabular-nums", className ?? "text-ink")}>
      {hours}
    </strong>
    小时
  </p>
);

function AgendaCard({ item, actions }: ItemProps) {
  const Icon = KIND_ICONS[item.type];
  const look =
    item.type === "holiday" ? "border-[#facc15] bg-success-soft" : "border-(--item) bg-panel hover:bg-hover";
  return (
    <li
      style={tinted(item)}
      className={classes(
        "relative rounded-md border-l-3 px-3 py-2 transition-colors",
        look,
        item.completed && COMPLETED_LOOK,
      )}
    >
      <div className="flex items-center gap-1.5 text-sm">
        <CompletionButton item={item} actions={actions} className="z-1" />
        <Icon size={13} className="shrink-0 text-muted" />
        <ItemTitle item={item} actions={actions} className="font-medium after:absolute after:inset-0" />
      </div>
      {item.time && (
        <p className="mt-1 flex items-center gap-1 text-muted text-xs tabular-nums">
          <Clock size={11} />
          {item.time}
          {endTimeOf(item) && ` - ${endTimeOf(item)}`}
        </p>
      )}
      <p className="mt-1 text-faint text-xs">{KIND_LABELS[item.type]}</p>
    </li>
  );
}

export function DayInsightPanel({
  day,
  items,
  actions,
}: Pick<ItemProps, "actions"> & { day: Date; items: CalendarItem[] }) {
  const now = useNow();
  const { busyMinutes, freeMinutes, conflicts, freeSlots } = computeDayInsight(day, items, now);
  return (
    <aside
      aria-label="当日安排"
      className="flex w-68 shrink-0 flex-col gap-4 overflow-y-auto border-line border-l p-4 max-md:hidden"
    >
      <div>
        <p className="text-faint text-xs">Daily rhythm</p>
        <h2 className="font-semibold text-xl">
          {isSameDay(day, now) ? "今天的节奏" : `${formatMonthDay(day)}安排`}
        </h2>
        <p className="text-muted text-sm">{formatDate(day, "yyyy年M月d日 EEEE")}</p>
      </div>
      <div className="flex gap-2">
        <Figure label="已安排" hours={Math.floor(busyMinutes / 60)} />
        <Figure
          label="可支配"
          hours={(freeMinutes / 60).toFixed(1)}
          className={freeMinutes < 120 ? "text-warning" : "text-success"}
        />
      </div>
      {conflicts > 0 && (
        <Notice tone="warning" role="status">
          发现 {conflicts} 处日程重叠，请调整时间
        </Notice>
      )}
      {freeSlots.length > 0 && (
        <section aria-label="推荐空闲时段，点击即可排程" className="flex flex-col gap-1.5">
          <h3 className="flex items-center justify-between font-medium text-sm">
            适合专注的空档<span className="font-normal text-faint text-xs">点击排程</span>
          </h3>
          {freeSlots.map(({ start, end, minutes }) => (
            <Button
              key={start}
              className="tabular-nums"
              onClick={() => actions.openNewEventEditor(day, formatClock(new Date(start)))}
            >
              {formatClock(new Date(start))}–{formatClock(new Date(end))}
              <span className="ml-auto font-normal text-faint">{lengthOf(minutes)}</span>
            </Button>
          ))}
        </section>
      )}
      {items.length === 0 ? (
        <div>
          <EmptyState
            title="这一天还很自由"
            action={<Button onClick={() => actions.openNewEventEditor(day)}>添加第一项安排</Button>}
          />
        </div>
      ) : (
        <ul className="flex flex-col gap-1.5">
          {items.map((item) => (
            <AgendaCard key={calendarItemKey(item)} item={item} actions={actions} />
          ))}
        </ul>
      )}
    </aside>
  );
}
