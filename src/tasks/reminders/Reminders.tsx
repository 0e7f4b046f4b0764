import { useEffect, useRef } from "react";
import { usePreferences } from "@/core/preferences";
import { useTasksStore } from "../state/TasksProvider";
import { readSnoozes } from "./due-reminders";
import { watchDueTimes, watchPlaces } from "./watch";

/** Reminds while the page is open, whatever it shows. It draws nothing: the cards stand above the tasks. */
export default function Reminders() {
  const store = useTasksStore();
  const { getPref } = usePreferences();
  const latest = useRef(getPref);
  latest.current = getPref;

  useEffect(() => {
    const stops = [
      watchDueTimes(store, () => readSnoozes(latest.current("todoSnoozedReminders", "{}"), store.currentId)),
      watchPlaces(store),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [store]);

  return null;
}
