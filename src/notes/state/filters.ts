import { plusDays, toLocalDateText } from "common/days";
import type { Page } from "./page";

export interface FilterActions {
  /** Shows the notes of a tag and of those below it. */
  selectTagFilter(name: string): void;
  searchNotes(text: string): void;
  /** Shows the daily notes of a day, "yyyy-MM-dd". */
  showDay(date: string): void;
  showToday(): void;
  /** One day back or forward, never past today. */
  stepDailyDate(step: -1 | 1): void;
  /** Leaves the view as it is. */
  clearFilters(): void;
  showAllNotes(): void;
}

const NO_FILTER = { tagFilter: "", dailyDate: "", search: "" };

const today = () => toLocalDateText(new Date());

export function createFilters({ getState, setState }: Page): FilterActions {
  const showDay = (dailyDate: string) => setState({ ...NO_FILTER, view: "notes", dailyDate });
  return {
    selectTagFilter: (tagFilter) => setState({ ...NO_FILTER, view: "notes", tagFilter }),
    searchNotes: (search) => setState({ ...NO_FILTER, view: "notes", search }),
    showDay,
    showToday: () => showDay(today()),
    stepDailyDate(step) {
      const from = getState().dailyDate || today();
      const date = plusDays(from, step);
      if (date <= today()) showDay(date);
    },
    clearFilters: () => setState(NO_FILTER),
    showAllNotes: () => setState({ ...NO_FILTER, view: "notes" }),
  };
}
