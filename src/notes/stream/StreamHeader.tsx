/*
 * Heads the column with a title and, for the stream, the number of notes. A chosen day in the
 * stream gets a header of its own, with steps to the days around it, a date field and a way back
 * to today. Both only read the store and call it; the chosen day itself is kept there.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import { useNewDay } from "@/core/calendar/useToday";
import { Button, classes, IconButton, MomentField } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";

/**
 * Has to hold a title for each value that view can take, since it is indexed by it.
 */
const TITLES = { notes: "随手记", review: "每日回顾", stats: "记录统计", trash: "回收站" };

export function StreamHeader() {
  const view = useNotes((state) => state.view);
  const tagFilter = useNotes((state) => state.tagFilter);
  const dailyDate = useNotes((state) => state.dailyDate);
  // Nobody knows how many a search will find.
  const count = useNotes(({ search, tagFilter, tags, stats }) => {
    // Undefined hides the number, while a count of 0 is still shown.
    if (search.trim()) return undefined;
    // With a tag chosen the number comes from the tag list, and a tag that is not in it gives
    // undefined. Otherwise it is the total.
    return tagFilter ? tags.find(({ name }) => name === tagFilter)?.count : stats.total;
  });
  // Has to stay below the hooks above, because React needs the same hooks to run at every render.
  if (view === "notes" && dailyDate) return <DayHeader date={dailyDate} />;

  const isStream = view === "notes";
  // On phones the app bar already says where one is.
  const isKnown = isStream && !tagFilter;
  return (
    <header className={classes("flex items-end justify-between gap-4 pb-4", isKnown && "max-md:hidden")}>
      <div className="min-w-0">
        <h1 className="truncate font-semibold text-xl">
          {isStream && tagFilter ? `#${tagFilter}` : TITLES[view]}
        </h1>
        {isStream && <p className="mt-0.5 text-muted text-sm">随时写下，随时找回。</p>}
      </div>
      {isStream && count !== undefined && (
        <span className="shrink-0 text-faint text-sm tabular-nums">共 {count} 条记录</span>
      )}
    </header>
  );
}

/**
 * Dates are "yyyy-MM-dd" strings throughout. The date field ignores an empty value, so clearing it
 * leaves the day as it is.
 */
function DayHeader({ date }: { date: string }) {
  const store = useNotesStore();
  // Who keeps today's page open means today. A text goes to the day that it was begun on.
  const today = useNewDay((before) => date === before && !store.getState().draft && store.showToday());
  // Such strings sort like the days they name: "2026-03-08" >= "2026-03-07". A date ahead of today
  // counts as today too, which keeps the step forward disabled.
  const isToday = date >= today;
  return (
    <header className="flex flex-wrap items-center gap-x-1 gap-y-1 pb-2 md:pb-9">
      <h1 className="mr-auto font-semibold text-xl tabular-nums max-md:w-full">{date} · 每日记录</h1>
      {!isToday && (
        <Button kind="quiet" onClick={store.showToday} className="max-md:order-last max-md:ml-auto">
          回到今天
        </Button>
      )}
      <IconButton label="查看前一天记录" title="前一天" onClick={() => store.stepDailyDate(-1)}>
        <ChevronLeft size={16} />
      </IconButton>
      <MomentField
        look="quiet"
        type="date"
        label="选择每日记录日期"
        value={date}
        max={today}
        onChange={(day) => day && store.showDay(day)}
        className="text-muted text-sm"
      />
      <IconButton
        label="查看后一天记录"
        title="后一天"
        disabled={isToday}
        onClick={() => store.stepDailyDate(1)}
      >
        <ChevronRight size={16} />
      </IconButton>
    </header>
  );
}
