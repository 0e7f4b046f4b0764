import { useCallback, useEffect, useRef, useState } from "react";
import { api } from "@/core/api";
import { type CalendarSubscription, groupCalendarSubscriptions } from "./subscriptions";

interface CalendarSubscriptions {
  subscriptions: CalendarSubscription[];
  loading: boolean;
  error: string;
}

/** The subscribed calendars, loaded while `enabled` and again whenever the window gets the focus. */
export function useCalendarSubscriptions(enabled = true) {
  const [state, setState] = useState<CalendarSubscriptions>({ subscriptions: [], loading: true, error: "" });
  const running = useRef(false);
  const wanted = useRef(false);

  const refresh = useCallback(async () => {
    if (running.current) return;
    running.current = true;
    setState((before) => ({ ...before, loading: true }));
    const [events, automation] = await Promise.allSettled([
      api.calendarEvents.list(),
      api.feishu.calendarAutomation(),
    ]);
    running.current = false;
    if (!wanted.current) return;
    setState((before) =>
      events.status === "fulfilled"
        ? {
            subscriptions: groupCalendarSubscriptions(
              events.value,
              automation.status === "fulfilled" && automation.value.enabled === true,
            ),
            loading: false,
            error: "",
          }
        : { ...before, loading: false, error: "日历订阅加载失败，请重试" },
    );
  }, []);

  useEffect(() => {
    if (!enabled) return;
    wanted.current = true;
    void refresh();
    window.addEventListener("focus", refresh);
    return () => {
      wanted.current = false;
      window.removeEventListener("focus", refresh);
    };
  }, [enabled, refresh]);

  return { ...state, refresh };
}
