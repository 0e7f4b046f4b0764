import type { AgendaGrouping } from "../rules/agenda";
import type { AgendaView } from "../rules/dates";
import type { TasksState } from "../state/state";

type Scope = Pick<
  TasksState,
  "smartView" | "selectedListId" | "selectedTag" | "activeCalendarSource" | "groupBy"
>;

const VIEWS: readonly string[] = ["today", "tomorrow", "week"] satisfies AgendaView[];

/** The days whose calendar events stand with the tasks, or null in views of no certain days. */
export const agendaView = (state: Scope) =>
  state.selectedListId === null &&
  !state.selectedTag &&
  state.activeCalendarSource === null &&
  VIEWS.includes(state.smartView)
    ? (state.smartView as AgendaView)
    : null;

/** How the agenda groups the tasks, or null where they stand in a list of their own. */
export const agendaGrouping = (state: Scope): AgendaGrouping | null =>
  agendaView(state) && (state.groupBy === "default" || state.groupBy === "none" || state.groupBy === "time")
    ? state.groupBy
    : null;
