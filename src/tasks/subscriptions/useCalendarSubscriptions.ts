import { useEffect, useRef } from "react";
import { api } from "@/core/api";
import { useLoad } from "@/core/async";
import { type CalendarSubscription, groupCalendarSubscriptions } from "./subscriptions";

const NONE: CalendarSubscription[] = [];

/** The subscribed calendars, loaded while `enabled` and again whenever the focus or the network comes back. */
export function useCalendarSubscriptions(enabled = true) {
  const isFeishuConnected = useRef(false);
  async function loadSubscriptions() {
    const [events, automation] = await Promise.all([
      api.calendarEvents.list(),
      api.feishu.calendarAutomation().catch(() => undefined),
    ]);
    if (automation) isFeishuConnected.current = automation.enabled;
    return groupCalendarSubscriptions(events, isFeishuConnected.current);
  }
  const {
    data,
    isLoading,
    error,
    reloadCached: refresh,
  } = useLoad("subscriptions", loadSubscriptions, { enabled });
  // The failure stays on show while it is tried again, so that the list does not jump at every focus.
  const hasFailed = useRef(false);
  if (enabled && !isLoading) hasFailed.current = error !== "";

  useEffect(() => {
    const life = new AbortController();
    for (const event of ["focus", "online"]) window.addEventListener(event, refresh, life);
    return () => life.abort();
  }, [refresh]);

  return {
    subscriptions: data ?? NONE,
    loading: isLoading,
    error: hasFailed.current ? "日历订阅加载失败，请重试" : "",
    refresh,
  };
}
