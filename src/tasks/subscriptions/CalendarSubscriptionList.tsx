/*
 * Draws a collapsible section with one button for each subscribed calendar and its number of
 * events. The parent owns the calendars, the loading flag, the error and the active source; only
 * whether the section is open is kept here. A click on a calendar passes its source up, and the
 * refresh button and the row shown on failure both ask the parent to load again.
 */
import { CalendarDays, ChevronRight, RefreshCw } from "lucide-react";
import { useState } from "react";
import { classes, IconButton } from "@/core/ui";
import { LoadAgain } from "../sidebar/SidebarHeading";
import type { CalendarSubscription } from "./subscriptions";

interface CalendarSubscriptionListProps {
  subscriptions: CalendarSubscription[];
  /**
   * Null or undefined marks no calendar as current.
   */
  activeSource?: string | null;
  onSelect(source: string): void;
  loading: boolean;
  /**
   * An empty string means no failure; other text is shown as it is in the row that loads again.
   */
  error: string;
  onRefresh(): void;
}

/**
 * Calendars already there stay listed during a reload and above an error. The note that there are
 * none waits until loading has ended without an error, so it does not flash before the first
 * result. Folding the section hides the error as well.
 */
export function CalendarSubscriptionList(props: CalendarSubscriptionListProps) {
  const { subscriptions, activeSource, onSelect, loading, error, onRefresh } = props;
  const [open, setOpen] = useState(true);

  return (
    <section aria-label="日历订阅">
      <div className="flex items-center justify-between">
        <button
          type="button"
          aria-expanded={open}
          onClick={() => setOpen(!open)}
          className="flex h-7 min-w-0 flex-1 items-center gap-1 rounded-md px-2 text-faint text-xs transition-colors hover:text-ink max-md:h-11 max-md:px-2.5 max-md:font-medium max-md:text-sm"
        >
          日历订阅
          <ChevronRight size={12} className={classes("shrink-0 transition-transform", open && "rotate-90")} />
        </button>
        <IconButton label="刷新日历订阅" size="sm" disabled={loading} onClick={() => onRefresh()}>
          <RefreshCw size={14} className={loading ? "animate-spin" : undefined} />
        </IconButton>
      </div>

      {open && (
        <>
          {subscriptions.map(({ source, name, events }) => (
            <button
              key={source}
              type="button"
              aria-label={`${name}，${events.length} 个日程`}
              aria-current={source === activeSource ? "page" : undefined}
              onClick={() => onSelect(source)}
              className="flex h-8 w-full items-center gap-2 rounded-md px-2 text-left text-sm transition-colors hover:bg-hover active:bg-pressed aria-[current=page]:bg-accent-soft aria-[current=page]:text-accent max-md:h-11 max-md:gap-2.5 max-md:px-2.5 max-md:text-lg"
            >
              <CalendarDays
                size={16}
                strokeWidth={1.75}
                className={classes("shrink-0", source !== activeSource && "text-muted")}
              />
              <span className="min-w-0 flex-1 truncate">{name}</span>
              <span className="text-faint text-xs tabular-nums max-md:text-sm">{events.length}</span>
            </button>
          ))}
          {error ? (
            <LoadAgain onClick={() => onRefresh()}>{error}</LoadAgain>
          ) : (
            !loading &&
            subscriptions.length === 0 && (
              <p className="px-2 py-1 text-faint text-sm max-md:px-2.5 max-md:py-2">暂无日历订阅</p>
            )
          )}
        </>
      )}
    </section>
  );
}
