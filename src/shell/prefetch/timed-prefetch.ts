import { useEffect, useRef } from "react";
import { usePreferences } from "@/core/preferences";
import { useAuth } from "@/core/session";
import { preloadModuleChunk, warmModuleData } from "./modules";
import { startWarmUp } from "./warm-up";

const TASKS_AFTER_MS = 5000;
const CALENDAR_AFTER_MS = 6000;

/** Set by browser tests, so that each pays only for the pages that it opens. */
const isSwitchedOff = () => "withoutPrefetch" in window;

const isAt = (path: string) => location.hash.slice(1).split("?")[0] === path;

function useCalendarPrefetch() {
  const userId = useAuth().user?.id;
  const { getPref } = usePreferences();
  return async () => {
    if (userId === undefined) return;
    preloadModuleChunk("calendar");
    try {
      const { normaliseCalendarView, prefetchCalendarRange } = await import("@/core/calendar");
      const view = normaliseCalendarView(getPref("calendarDefaultView", "month"));
      prefetchCalendarRange(userId, new Date(), view);
    } catch {
      // The calendar itself tells what is missing.
    }
  };
}

/** Handlers for the link to a module: whoever points at it will probably open it. */
export function useEntryPrefetch() {
  const prefetchCalendar = useCalendarPrefetch();
  return (key: string) => {
    const prefetch = () => {
      if (key === "calendar") return prefetchCalendar();
      preloadModuleChunk(key);
      // The task page shows its own stored tasks at once.
      if (key !== "todos") warmModuleData(key);
    };
    return { onPointerEnter: prefetch, onFocus: prefetch, onTouchStart: prefetch };
  };
}

/** Fetches pages and data ahead of time while the frame of the signed-in user stands. */
export function useTimedPrefetch() {
  const userId = useAuth().user?.id;
  const prefetchCalendar = useCalendarPrefetch();
  const latest = useRef(prefetchCalendar);
  latest.current = prefetchCalendar;

  useEffect(() => {
    if (isAt("/todos") || isSwitchedOff()) return;
    const timer = setTimeout(preloadModuleChunk, TASKS_AFTER_MS, "todos");
    return () => clearTimeout(timer);
  }, []);

  useEffect(() => {
    if (userId === undefined || isSwitchedOff()) return;
    const timer = isAt("/calendar") ? undefined : setTimeout(() => latest.current(), CALENDAR_AFTER_MS);
    const stopWarmUp = startWarmUp();
    return () => {
      clearTimeout(timer);
      stopWarmUp();
    };
  }, [userId]);
}
