import { toLocalDateText } from "common/days";
import type { CalendarEvent, Todo } from "common/tasks";
import { api } from "../api";
import { type CalendarRange, getViewRange } from "./views";

/** Younger data is shown without asking the server. */
export const CALENDAR_RANGE_FRESH_MS = 60_000;

export interface CalendarRangeData {
  events: CalendarEvent[];
  /** None when they did not load: the events go on without them. */
  todos?: Todo[];
  /** When all of it was fetched, in milliseconds. */
  updatedAt: number;
}

interface Entry {
  data?: CalendarRangeData;
  inFlight?: Promise<CalendarRangeData>;
}

type UserId = number | string;

const calendarRangeCache = new Map<string, Entry>();
/** Counts each user's changes: what was fetched before one is not kept after it. */
const calendarCacheGenerations = new Map<UserId, number>();

const generationOf = (userId: UserId) => calendarCacheGenerations.get(userId) ?? 0;

export const calendarRangeKey = (userId: UserId, { start, end }: CalendarRange) =>
  `${userId}:${start.toISOString()}:${end.toISOString()}`;

/** What is known of a range, however old. */
export const peekCalendarRange = (userId: UserId, range: CalendarRange) =>
  calendarRangeCache.get(calendarRangeKey(userId, range))?.data;

async function load({ start, end }: CalendarRange): Promise<CalendarRangeData> {
  const [events, todos] = await Promise.all([
    api.calendarEvents.list({ start: start.toISOString(), end: end.toISOString() }),
    api.todos
      .list({ start_date: toLocalDateText(start), end_date: toLocalDateText(end), compact: true })
      .catch(() => undefined),
  ]);
  return { events, todos, updatedAt: todos ? Date.now() : 0 };
}

/** The events and tasks of a range, fetched once for all who ask. `force` asks the server also for fresh data. */
export function fetchCalendarRange(
  userId: UserId,
  range: CalendarRange,
  force = false,
): Promise<CalendarRangeData> {
  const key = calendarRangeKey(userId, range);
  const generation = generationOf(userId);
  const { data, inFlight } = calendarRangeCache.get(key) ?? {};
  if (inFlight) return inFlight;
  if (!force && data && Date.now() - data.updatedAt < CALENDAR_RANGE_FRESH_MS) return Promise.resolve(data);

  function keep(known: CalendarRangeData | undefined) {
    if (generation !== generationOf(userId)) return;
    if (known) calendarRangeCache.set(key, { data: known });
    else calendarRangeCache.delete(key);
  }
  const fetching = load(range).then(
    (answer) => {
      keep(answer);
      return answer;
    },
    (error) => {
      keep(data);
      throw error;
    },
  );
  calendarRangeCache.set(key, { data, inFlight: fetching });
  return fetching;
}

/** Fetches what the calendar would show first. Nobody hears of a failure: the page asks again. */
export function prefetchCalendarRange(userId: UserId, date: Date, view: string) {
  fetchCalendarRange(userId, getViewRange(date, view)).catch(() => {});
}

/** Forgets a user's ranges, after a change to events or tasks. */
export function invalidateCalendarCache(userId: UserId) {
  calendarCacheGenerations.set(userId, generationOf(userId) + 1);
  for (const key of calendarRangeCache.keys())
    if (key.startsWith(`${userId}:`)) calendarRangeCache.delete(key);
}
