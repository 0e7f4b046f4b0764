import type { CalendarEvent, Todo } from "common/tasks";
import { useMemo, useRef, useState } from "react";
import { useFailureToast, useLoad } from "@/core/async";
import {
  type CalendarRange,
  type CalendarRangeData,
  calendarRangeKey,
  fetchCalendarRange,
  invalidateCalendarCache,
  peekCalendarRange,
} from "@/core/calendar";
import { useAuth } from "@/core/session";
import { useFollowServer } from "../useFollowServer";

/** The tasks too: those that were shown, where an answer has none. */
export type ShownCalendar = Required<CalendarRangeData>;

const NOTHING: ShownCalendar = { events: [], todos: [], updatedAt: 0 };

interface Tick {
  list: "events" | "todos";
  id: number;
  completed: boolean;
}

const withTick = (data: ShownCalendar, { list, id, completed }: Tick): ShownCalendar => ({
  ...data,
  [list]: data[list].map((record: CalendarEvent | Todo) =>
    record.id === id ? { ...record, completed } : record,
  ),
});

/** The events and tasks of a range. What is known of it shows at once, however old, and is renewed behind that. */
export function useCalendarData(range: CalendarRange) {
  const userId = useAuth().user?.id ?? 0;
  // Forced, since other pages write too: the request cache knows of that, and answers by itself when none has.
  const ask = () => fetchCalendarRange(userId, range, true);
  const load = useLoad(calendarRangeKey(userId, range), ask, { failure: "日历数据加载失败" });
  const { data, isLoading, reload, set } = load;
  useFollowServer(ask, load);
  const shown = useRef(NOTHING);
  const answer = data ?? peekCalendarRange(userId, range);
  const loaded = useMemo((): ShownCalendar => {
    const { todos, ...rest } = answer ?? shown.current;
    return todos ? { ...rest, todos } : { ...shown.current, events: rest.events };
  }, [answer]);
  shown.current = loaded;
  const error = load.error || (answer && !answer.todos ? "待办加载失败" : "");
  useFailureToast(error);

  // A write may end after the user has gone on to another range.
  const shownLoad = useRef({ reload, set });
  shownLoad.current = { reload, set };
  function refresh() {
    invalidateCalendarCache(userId);
    return shownLoad.current.reload();
  }
  /** At once: while the reload is slow or has failed, the editor would open on the old fields and save those. */
  function showSaved(saved: CalendarEvent) {
    const { events } = shown.current;
    const place = events.findIndex(({ id }) => id === saved.id);
    shownLoad.current.set({
      ...shown.current,
      events: place < 0 ? [...events, saved] : events.with(place, saved),
    });
    return refresh();
  }

  const [ticks, setTicks] = useState<Tick[]>([]);
  const lastSent = useRef(new Map<string, Promise<unknown>>());
  /**
   * Shows a tick at once, sends it after the item's earlier ones, and takes it back when it fails. Only the item's last
   * tick counts: another one gives false, also when it fails.
   */
  async function showTick(tick: Tick, send: () => Promise<unknown>) {
    setTicks((earlier) => [...earlier, tick]);
    const item = `${tick.list}-${tick.id}`;
    const sent = lastSent.current.get(item)?.then(send, send) ?? send();
    lastSent.current.set(item, sent);
    const isLast = () => lastSent.current.get(item) === sent;
    try {
      await sent;
      shownLoad.current.set(withTick(shown.current, tick));
      refresh();
      return isLast();
    } catch (error) {
      if (isLast()) throw error;
      return false;
    } finally {
      setTicks((all) => all.filter((each) => each !== tick));
    }
  }
  return {
    data: useMemo(() => ticks.reduce(withTick, loaded), [loaded, ticks]),
    isLoading,
    error,
    refresh,
    showSaved,
    showTick,
  };
}

export type CalendarData = ReturnType<typeof useCalendarData>;
