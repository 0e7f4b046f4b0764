/*
 * Lists the smart views as sidebar rows that can be selected, reordered by dragging, and in some
 * cases receive tasks. Dragging a row puts its key both into the drag data, for the row it is
 * dropped on, and into the store, so that the dragged row can fade. What a drop means depends on
 * its type: another view changes the order, a task goes to the store together with the view's key.
 */
import {
  CalendarClock,
  CalendarRange,
  CircleCheck,
  CircleSlash,
  Inbox,
  ListTodo,
  type LucideIcon,
  Sun,
  Sunrise,
  UserRound,
} from "lucide-react";
import { carry } from "../drag/carrying";
import { type Drop, useDropTarget } from "../drag/useDropTarget";
import type { SmartViewRow, TodoSmartView } from "../rules/smart-views";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { useSmartViewRows } from "../state/views";
import { SidebarHeading } from "./SidebarHeading";
import { SidebarRow } from "./SidebarRow";

const ICONS: Record<TodoSmartView, LucideIcon> = {
  inbox: Inbox,
  today: Sun,
  tomorrow: Sunrise,
  week: CalendarRange,
  all: ListTodo,
  overdue: CalendarClock,
  completed: CircleCheck,
  abandoned: CircleSlash,
  assigned: UserRound,
};

/** A task dropped on one of these gets its day. */
const SCHEDULING: TodoSmartView[] = ["today", "tomorrow", "week", "overdue"];

export function SmartViewSection() {
  const rows = useSmartViewRows();
  return (
    <section aria-label="智能清单">
      <SidebarHeading title="智能清单" />
      {rows.map((view, index) => (
        <SmartView key={view.key} view={view} isLast={index === rows.length - 1} />
      ))}
    </section>
  );
}

function SmartView({ view: { key, label, count }, isLast }: { view: SmartViewRow; isLast: boolean }) {
  const store = useTasksStore();
  const isDragged = useTasks((state) => state.draggedSmartView === key);
  // The view's key can match while a list, a tag or a calendar source is what is selected, so all
  // three have to be empty before the row is marked.
  const isCurrent = useTasks(
    (state) =>
      state.smartView === key &&
      state.selectedListId === null &&
      !state.selectedTag &&
      !state.activeCalendarSource,
  );
  const drops: Drop[] = [
    {
      type: "smart-view",
      // Only behind the last one is there no other to be dropped before.
      place: isLast ? "beside" : "before",
      self: key,
      // The dragged value is the key that onDragStart carried as "smart-view", which makes the
      // cast hold.
      drop: (dragged, position) => store.reorderSmartViews(dragged as TodoSmartView, key, position),
    },
  ];
  // Views outside SCHEDULING, such as "completed", never register for tasks and so do not take
  // them.
  if (SCHEDULING.includes(key))
    drops.push({ type: "todo", place: "into", drop: (id) => store.dropTodosOnSmartView(Number(id), key) });
  const Icon = ICONS[key];

  return (
    <SidebarRow
      icon={<Icon size={16} strokeWidth={1.75} className={isCurrent ? "shrink-0" : "shrink-0 text-muted"} />}
      label={label}
      title="拖动调整智能清单顺序"
      count={count}
      isCurrent={isCurrent}
      onClick={() => store.selectSmartView(key)}
      className={isDragged ? "opacity-40" : undefined}
      draggable
      onDragStart={(event) => {
        carry(event, { "smart-view": key });
        store.setState({ draggedSmartView: key });
      }}
      onDragEnd={() => {
        // The browser fires dragend on the source even when the drag is given up, so the fading is
        // undone without a drop too.
        store.endDrag();
        store.setState({ draggedSmartView: null });
      }}
      {...useDropTarget(`view:${key}`, drops)}
    />
  );
}
