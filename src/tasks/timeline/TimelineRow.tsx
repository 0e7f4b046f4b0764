/*
 * Draws one task as a title and a bar whose place and width are shares of the fortnight. The row
 * finds its task in the store by id, derives the span and hands both down. While a drag runs, the
 * bar follows the preview span instead of the task's own; letting go changes the task in the
 * store, and the row is drawn from there again.
 */
import type { Todo } from "common/tasks";
import { Pin } from "lucide-react";
import { type CSSProperties, memo, type PointerEvent } from "react";
import { quadrantStyle } from "../rules/quadrants";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { barPlace, letterWidths, monthAndDay, type Span, spanOf, TIMELINE_DAYS } from "./timeline-days";
import { useBarDrag } from "./useBarDrag";

interface TimelineRowProps {
  todoId: number;
  /** The first of the shown days. */
  first: string;
}

/** A task with its bar. Changes of other tasks don't draw it again. */
export const TimelineRow = memo(function TimelineRow({ todoId, first }: TimelineRowProps) {
  const todo = useTasks((state) => state.todosById.get(todoId));
  // A task that is gone or has lost its dates yields no span, and the row then draws nothing.
  // Below this point both are present.
  const span = todo && spanOf(todo);
  return todo && span && <Row todo={todo} span={span} first={first} />;
});

interface RowProps {
  todo: Todo;
  span: Span;
  first: string;
}

function Row({ todo, span, first }: RowProps) {
  const store = useTasksStore();
  // Selecting a boolean instead of the id keeps the answer the same for a row that neither gains
  // nor loses the selection.
  const isSelected = useTasks((state) => state.selectedTodoId === todo.id);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu's entries are in the panel too
    <div
      className="timeline-row"
      data-selected={isSelected || undefined}
      onContextMenu={(event) => store.openTaskMenu(event, todo)}
    >
      <button
        type="button"
        className="timeline-title"
        title={todo.title}
        data-task-id={todo.id}
        onClick={() => store.openTodo(todo.id)}
      >
        {todo.pinned && <Pin size={12} role="img" aria-label="已置顶" />}
        <span>{todo.title}</span>
      </button>
      <div className="timeline-days">
        <Bar todo={todo} span={span} first={first} />
      </div>
    </div>
  );
}

/**
 * As a part of the fortnight: 7 days give "50%".
 */
const share = (days: number) => `${(days / TIMELINE_DAYS) * 100}%`;

function Bar({ todo, span, first }: RowProps) {
  const store = useTasksStore();
  const { preview, isDragEnd, onPointerDown } = useBarDrag(todo, span);
  const { from, to } = preview ?? span;
  const place = barPlace({ from, to }, first);
  // The title may stand beside a short bar, on the side with more room. Two days from column 3
  // leave 3 days before and 9 after, and 9 > 2, so it goes after. From column 10 they leave 10 and
  // 2, so it goes before. Equal sides count as after.
  const daysAfter = TIMELINE_DAYS - place.column - place.days;
  const freeDays = Math.max(place.column, daysAfter);
  const style = {
    "--quadrant": quadrantStyle(todo.importance, todo.urgency).color,
    "--label": `${letterWidths(todo.title)}em`,
    "--free": freeDays / place.days,
    left: share(place.column),
    width: share(place.days),
  } as CSSProperties;
  // The inner button has no handler of its own. Its clicks bubble up to the bar, where the one
  // that ends a drag is told from one that opens the task.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: dragging is a shortcut for the dates in the task's panel
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keys are those of the button inside
    <div
      className="timeline-bar"
      style={style}
      data-dragged={preview ? true : undefined}
      data-before={place.beginsBefore || undefined}
      data-after={place.endsAfter || undefined}
      // A finger that holds the bar wants to move it, not the menu.
      onContextMenu={(event) => {
        // Without a drag the event goes on to the row, which opens the task's menu. During one,
        // both that menu and the browser's are held back.
        if (!preview) return;
        event.preventDefault();
        event.stopPropagation();
      }}
      onPointerDown={(event) => onPointerDown(event, "move")}
      onClick={() => !isDragEnd() && store.openTodo(todo.id)}
    >
      <button
        type="button"
        tabIndex={-1}
        title={`${todo.title}：${monthAndDay(from)} 至 ${monthAndDay(to)}；拖动移动，拖两端调整时长`}
      >
        {place.beginsBefore && "‹ "}
        <span>{todo.title}</span>
        {place.endsAfter && " ›"}
      </button>
      {todo.access_role !== "viewer" && (
        <>
          <Handle label="调整开始日期" onPointerDown={(event) => onPointerDown(event, "start")} />
          <Handle label="调整结束日期" onPointerDown={(event) => onPointerDown(event, "end")} />
        </>
      )}
      {freeDays > place.days && (
        <span aria-hidden className="timeline-beside" data-side={daysAfter < freeDays ? "before" : "after"}>
          {todo.title}
        </span>
      )}
    </div>
  );
}

interface HandleProps {
  label: string;
  onPointerDown(event: PointerEvent): void;
}

/**
 * It lies inside the bar, whose own pointerdown means "move". The drag hook stops the event when
 * it accepts it, so that a stretch doesn't start a move as well.
 */
const Handle = ({ label, onPointerDown }: HandleProps) => (
  <button
    type="button"
    tabIndex={-1}
    className="timeline-handle"
    aria-label={label}
    onPointerDown={onPointerDown}
  />
);
