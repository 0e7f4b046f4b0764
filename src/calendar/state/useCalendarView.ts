import { toLocalDateText } from "common/days";
import { isSameMonth } from "date-fns";
import { useMemo, useState } from "react";
import { type CalendarView, normaliseCalendarView } from "@/core/calendar";
import { useNewDay } from "@/core/calendar/useToday";
import { usePreferences } from "@/core/preferences";
import type { CalendarFilters } from "../rules/items";
import { stepped } from "../rules/periods";

const UNFILTERED = { showEvents: true, hiddenSources: [] as string[], tag: "", list: "" };
const SWITCHES = {
  showLunar: "calendarShowLunar",
  showTodos: "calendarShowTodos",
  showHolidays: "calendarShowBrazilHolidays",
};

/** Where the calendar stands and what it shows. The view that it opens in and three of the switches are preferences. */
export function useCalendarView() {
  const { getPref, setPrefs, loadedFromServer } = usePreferences();
  const [{ anchor, selected }, setDates] = useState(() => ({ anchor: new Date(), selected: new Date() }));
  const [own, setOwn] = useState(UNFILTERED);
  const storedView = normaliseCalendarView(getPref("calendarDefaultView", "month"));
  // Taken over once: who goes on in another view elsewhere finds this window as it was left.
  const [ownView, setOwnView] = useState<CalendarView>();
  if (!ownView && loadedFromServer) setOwnView(storedView);
  const view = ownView ?? storedView;
  const isOn = (name: keyof typeof SWITCHES) => getPref(SWITCHES[name], "true") !== "false";
  const [showTodos, showHolidays] = [isOn("showTodos"), isOn("showHolidays")];
  const filters = useMemo(
    (): CalendarFilters => ({ ...own, showTodos, showHolidays }),
    [own, showTodos, showHolidays],
  );
  const jumpToDate = (date: Date) => setDates({ anchor: date, selected: date });
  const goToToday = () => jumpToDate(new Date());
  const focusDay = view === "day" ? anchor : selected;
  useNewDay((before) => toLocalDateText(focusDay) === before && goToToday());

  return {
    view,
    anchor,
    selected,
    /** The day that new events and the day's summary refer to. */
    focusDay,
    filters,
    showLunar: isOn("showLunar"),
    jumpToDate,
    goToToday,
    stepPeriod: (step: number) => jumpToDate(stepped(anchor, view, step)),
    selectDay: (day: Date) =>
      setDates({ anchor: view === "month" && !isSameMonth(day, anchor) ? day : anchor, selected: day }),
    changeView(next: CalendarView) {
      jumpToDate(next === "list" ? new Date() : selected);
      setOwnView(next);
      setPrefs({ calendarDefaultView: next });
    },
    toggle: (name: keyof typeof SWITCHES) => setPrefs({ [SWITCHES[name]]: String(!isOn(name)) }),
    filter: (change: Partial<typeof UNFILTERED>) => setOwn({ ...own, ...change }),
    showAll() {
      setOwn(UNFILTERED);
      setPrefs({ [SWITCHES.showTodos]: "true", [SWITCHES.showHolidays]: "true" });
    },
  };
}

export type CalendarViewState = ReturnType<typeof useCalendarView>;
