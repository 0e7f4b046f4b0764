/*
 * Shows one calendar as an agenda with a search field, foldable days and a detail panel beside the
 * list. Each render filters the events and groups them by day, so search results and refreshed
 * data need no copy in state. The selection is kept as an id and looked up in the current events.
 * Once there are events, the list scrolls to today or the next day that has some.
 */
import { toLocalDateText } from "common/days";
import type { CalendarEvent } from "common/tasks";
import { CalendarDays, ChevronRight, RefreshCw } from "lucide-react";
import { useLayoutEffect, useRef, useState } from "react";
import { IconButton, SearchInput, Spinner } from "@/core/ui";
import { EventRow } from "../list/EventRow";
import { GroupHeading } from "../list/GroupHeading";
import { agendaDayLabel } from "../rules/dates";
import { eventClock } from "./event-times";
import { SubscribedEventDetail } from "./SubscribedEventDetail";
import type { CalendarSubscription } from "./subscriptions";

interface CalendarSubscriptionViewProps {
  /**
   * Its events must come earliest first: neither the grouping nor the jump to today sorts them.
   */
  subscription: CalendarSubscription;
  loading: boolean;
  error: string;
  onRefresh(): void;
}

/** What the search field covers at the top of the list. */
const SEARCH_HEIGHT = 44;

/**
 * The Map keeps the order of insertion, so the days come out in the order of the events. A blank
 * search keeps every event, because every text includes the empty string.
 */
function matchingDays(events: readonly CalendarEvent[], search: string) {
  const wanted = search.trim().toLowerCase();
  const days = new Map<string, CalendarEvent[]>();
  for (const event of events) {
    // Title and description are searched as one text, so "team sync" also finds the title "Team"
    // with the description "Sync at noon".
    if (!`${event.title} ${event.description ?? ""}`.toLowerCase().includes(wanted)) continue;
    // The day is taken from the instant, not cut from the text, so the same moment written with
    // two offsets lands in one group.
    const day = toLocalDateText(new Date(event.start_time));
    const known = days.get(day);
    if (known) known.push(event);
    else days.set(day, [event]);
  }
  return [...days];
}

/** The page of one subscribed calendar: its events by day, to look at. */
export function CalendarSubscriptionView(props: CalendarSubscriptionViewProps) {
  const { subscription, loading, error, onRefresh } = props;
  const [search, setSearch] = useState("");
  // Holds the folded days rather than the open ones, so a day that appears after a refresh starts
  // open.
  const [collapsed, setCollapsed] = useState<readonly string[]>([]);
  const [selectedId, setSelectedId] = useState<number>();
  const scroller = useRef<HTMLDivElement>(null);
  const days = matchingDays(subscription.events, search);
  // Looked up in all events, not the filtered ones, so a search that hides the row leaves its
  // detail open. If a refresh removes the event, this is undefined and the panel goes away.
  const selected = subscription.events.find(({ id }) => id === selectedId);

  // The effect depends on this flag alone. A refresh from 3 events to 5 leaves the reader's scroll
  // position, while going from none to some triggers the jump. As a layout effect it scrolls
  // before the browser paints.
  const hasEvents = subscription.events.length > 0;
  useLayoutEffect(() => {
    if (!hasEvents) return;
    // The past stays above, a scroll away.
    const sections = [...(scroller.current?.querySelectorAll<HTMLElement>("[data-day]") ?? [])];
    const today = toLocalDateText(new Date());
    // Comparing as strings needs day texts that sort by date. With sections for 2025-05-01,
    // 2025-05-04 and 2025-05-09 and today 2025-05-03, it picks 2025-05-04; if all are past, it
    // takes the last.
    const first = sections.find(({ dataset }) => (dataset.day ?? "") >= today) ?? sections.at(-1);
    // offsetTop counts from the scroller because that is positioned `relative`. A section at 500
    // scrolls to 456, which leaves its heading just below the sticky search field.
    if (first) scroller.current?.scrollTo({ top: first.offsetTop - SEARCH_HEIGHT });
  }, [hasEvents]);

  return (
    <div className="flex h-full min-w-0 flex-1">
      <div className="flex min-w-0 flex-1 flex-col">
        <header className="flex h-12 shrink-0 items-center gap-2.5 pt-1 pr-3 pl-6 max-md:pr-1 max-md:pl-4">
          <CalendarDays size={18} className="shrink-0 text-accent" />
          <h1 className="truncate font-semibold text-xl max-md:text-base">{subscription.name}</h1>
          <span className="flex-1 whitespace-nowrap text-faint text-sm">
            {subscription.events.length} 个日程
          </span>
          <IconButton label="刷新订阅日程" disabled={loading} onClick={() => onRefresh()}>
            {loading ? <Spinner size={16} /> : <RefreshCw size={16} />}
          </IconButton>
        </header>

        <div ref={scroller} className="relative min-h-0 flex-1 overflow-y-auto pb-6 max-md:pb-20 md:px-3">
          <div className="sticky top-0 z-10 bg-page py-1 max-md:px-3">
            <SearchInput label="搜索订阅日程" value={search} onChange={setSearch} />
          </div>
          {error && (
            <button
              type="button"
              onClick={() => onRefresh()}
              className="mb-2 min-h-9 w-full rounded-md bg-danger-soft px-3 text-danger text-sm max-md:min-h-11"
            >
              {error}
            </button>
          )}
          {days.length === 0 && (
            <p className="py-16 text-center text-faint text-base">
              {loading ? "正在加载日程…" : search ? "没有匹配的日程" : "暂无订阅日程，同步后将在这里显示"}
            </p>
          )}
          {days.map(([day, events]) => {
            // A day enters the map together with its first event, so events[0] exists here.
            const label = agendaDayLabel(new Date(events[0]?.start_time ?? ""));
            const isOpen = !collapsed.includes(day);
            return (
              <section key={day} aria-label={label} data-day={day}>
                <GroupHeading
                  label={label}
                  count={events.length}
                  isOpen={isOpen}
                  onToggle={() =>
                    setCollapsed(isOpen ? [...collapsed, day] : collapsed.filter((other) => other !== day))
                  }
                />
                {isOpen &&
                  events.map((event) => (
                    <EventRow
                      key={event.id}
                      event={event}
                      isSelected={event === selected}
                      onSelect={() => setSelectedId(event.id)}
                    >
                      {eventClock(event)}
                      <ChevronRight size={14} aria-hidden="true" className="text-faint" />
                    </EventRow>
                  ))}
              </section>
            );
          })}
        </div>
      </div>

      {selected && (
        <SubscribedEventDetail
          event={selected}
          calendarName={subscription.name}
          onClose={() => setSelectedId(undefined)}
        />
      )}
    </div>
  );
}
