/*
 * Lays out the tasks and calendar events of an agenda view in groups that can be folded. Buckets
 * are built from the records, grouped, and their events sorted; each group then draws its heading,
 * its events and as many tasks as the shared limit still allows. Which groups are folded is kept
 * in the preferences, so it outlasts this component. Drawing a task is left to the caller through
 * renderTodo.
 */
import { toggledList } from "common/collections";
import { toLocalDateText } from "common/days";
import { parseTextList } from "common/json";
import type { CalendarEvent, Todo } from "common/tasks";
import { CalendarCheck } from "lucide-react";
import { Fragment, type ReactNode, useMemo } from "react";
import { formatDate } from "@/core/format/dates";
import { usePreferences } from "@/core/preferences";
import { EmptyState } from "@/core/ui";
import { type AgendaGrouping, buildAgendaBuckets, groupAgendaBuckets } from "../rules/agenda";
import type { AgendaView } from "../rules/dates";
import { sortAgendaEvents } from "../rules/sortAgendaEvents";
import type { TodoSort } from "../rules/todo-view-options";
import { eventClock } from "../subscriptions/event-times";
import { calendarSourceName } from "../subscriptions/subscriptions";
import { EventRow } from "./EventRow";
import { GroupHeading } from "./GroupHeading";

interface TodoDateAgendaProps extends Partial<TodoSort> {
  todos: Todo[];
  events: CalendarEvent[];
  view: AgendaView;
  /** Narrows the events. */
  query: string;
  /** The most tasks drawn. */
  todoLimit: number;
  /**
   * The key joins group and task id, such as "today-7" for a group keyed "today", so one task may
   * stand in two groups without a clash of React keys.
   */
  renderTodo(todo: Todo, key: string): ReactNode;
  /** The occurrence that is open in the detail panel. */
  selectedEvent?: CalendarEvent | null;
  onSelectEvent(occurrence: CalendarEvent): void;
  loading?: boolean;
  error?: string;
  onRetry(): void;
  /** Says nothing when there is nothing to show. */
  hideEmpty?: boolean;
  grouping?: AgendaGrouping;
  /** Stands below the words that there is nothing to show. */
  children?: ReactNode;
}

const COLLAPSED_GROUPS = "todoAgendaCollapsedGroups";
/**
 * Caps the stored list, which would otherwise grow with each new group key that is folded.
 */
const MOST_REMEMBERED = 100;

/**
 * The start time is part of the key because occurrences of one repeating event can share an id.
 */
const occurrenceKey = ({ id, start_time }: CalendarEvent) => `${id} ${start_time}`;

/** Tasks and events of one or several days, overdue tasks first. */
export function TodoDateAgenda(props: TodoDateAgendaProps) {
  const { todos, events, view, query, grouping = "default", loading = false, error = "" } = props;
  const { sortBy = "order", sortDirection = "asc" } = props;
  const { secondarySortBy = "none", secondarySortDirection = "asc" } = props;
  const { getPref, setPref } = usePreferences();
  // Holds the keys of folded groups; a group that isn't listed is open, so new groups start
  // unfolded.
  const collapsed = parseTextList(getPref(COLLAPSED_GROUPS, "[]"));

  // Serves only as a dependency of the memo below. The date text stays equal all day, so renders
  // on the same day reuse the groups, while the first render after midnight builds them again with
  // a new Date.
  const today = toLocalDateText(new Date());
  // biome-ignore lint/correctness/useExhaustiveDependencies: another day regroups the same records
  const groups = useMemo(
    () =>
      groupAgendaBuckets(buildAgendaBuckets(todos, events, view, new Date(), query), todos, grouping).map(
        (group) => ({
          ...group,
          events: sortAgendaEvents(
            group.events,
            sortBy,
            sortDirection,
            secondarySortBy,
            secondarySortDirection,
          ),
        }),
      ),
    [
      todos,
      events,
      view,
      query,
      grouping,
      sortBy,
      sortDirection,
      secondarySortBy,
      secondarySortDirection,
      today,
    ],
  );

  // Keeps the last 100 keys: with 101 in the list the first is dropped, and that group shows as
  // open again.
  const toggle = (key: string) =>
    setPref(COLLAPSED_GROUPS, JSON.stringify(toggledList(collapsed, key).slice(-MOST_REMEMBERED)));

  // Also chooses the full-height layout, which the empty message needs to fill the page. An error
  // does not suppress the message, so both can show together.
  const saysEmpty = groups.length === 0 && !props.hideEmpty;
  // Stays null or undefined when no event is open, which equals no occurrence key, so no row is
  // marked.
  const selectedKey = props.selectedEvent && occurrenceKey(props.selectedEvent);
  // One allowance for all groups, used up from top to bottom during the render. With a limit of 50
  // and open groups of 30 and 40 tasks, the first draws 30, the second 20, and later groups none.
  // Events are not limited.
  let tasksLeft = props.todoLimit;
  return (
    <div className={saysEmpty ? "flex h-full flex-col" : undefined}>
      {error && (
        <button
          type="button"
          className="flex h-9 w-full shrink-0 items-center bg-danger-soft px-3 text-danger text-sm hover:underline max-md:h-11 md:rounded-md focus-visible:-outline-offset-2"
          onClick={props.onRetry}
        >
          {error}，点击重试
        </button>
      )}
      {saysEmpty && (
        <EmptyState
          icon={<CalendarCheck size={28} strokeWidth={1.5} />}
          title={loading ? "正在加载日程…" : query.trim() ? "没有匹配的日程或待办" : "当前没有日程或待办"}
        >
          {props.children}
        </EmptyState>
      )}
      {groups.map((group) => {
        // Without grouping there is no heading to unfold a group with, so stored folds are
        // ignored.
        const isOpen = grouping === "none" || !collapsed.includes(group.key);
        // A folded group draws no tasks and so leaves its share to the groups below. The heading
        // still counts all its tasks and events.
        const shown = isOpen ? group.todos.slice(0, tasksLeft) : [];
        // Subtracts what was drawn, not the size of the group, so a limit of zero or more never
        // turns negative; a negative end would make slice count from the back.
        tasksLeft -= shown.length;
        return (
          <Fragment key={group.key}>
            {grouping !== "none" && (
              <GroupHeading
                label={group.label}
                count={group.todos.length + group.events.length}
                isOpen={isOpen}
                onToggle={() => toggle(group.key)}
              />
            )}
            {isOpen &&
              group.events.map((event) => (
                <EventRow
                  key={occurrenceKey(event)}
                  event={event}
                  isSelected={occurrenceKey(event) === selectedKey}
                  onSelect={() => props.onSelectEvent(event)}
                >
                  {event.external_source && (
                    <span className="text-faint max-md:hidden">
                      {calendarSourceName(event.external_source)}
                    </span>
                  )}
                  {view === "week" && grouping !== "time" && formatDate(event.start_time, "M/d ")}
                  {eventClock(event)}
                </EventRow>
              ))}
            {shown.map((todo) => props.renderTodo(todo, `${group.key}-${todo.id}`))}
          </Fragment>
        );
      })}
    </div>
  );
}
