/*
 * Draws one task as a card that can be opened, renamed, dragged, ticked off and dropped on. The
 * card gets just an id and looks the task up in the store; clicks, keys and menus go back to the
 * store, while dragging and renaming come from hooks shared with other task views. Due date, tags
 * and subtask progress form a part of their own that vanishes when it has nothing to show.
 */
import { isSourceTag, splitCodes } from "common/task-codes";
import type { Todo } from "common/tasks";
import { CloudUpload, Pin } from "lucide-react";
import { memo } from "react";
import { useIsMobile } from "@/core/ui";
import { useTaskDrag } from "../drag/useTaskDrag";
import { RenameField } from "../list/RenameField";
import { TaskCheckBox } from "../list/TaskCheckBox";
import { useRename } from "../list/useRename";
import { TaskMenuButton } from "../menu/TaskMenuButton";
import { handleTodoRowKey } from "../palette/task-keys";
import { dueDayOf, dueLabel, isOverdue } from "../rules/dates";
import { quadrantStyle } from "../rules/quadrants";
import { NO_SUBTASKS } from "../rules/todo-tree";
import { useTaskParts, useTasks, useTasksStore } from "../state/TasksProvider";
import "./BoardCard.css";

/** A task on the board. Changes of other tasks don't draw it again. */
export const BoardCard = memo(function BoardCard({ todoId }: { todoId: number }) {
  // Undefined once the task has left the store, for instance while the column still lists its id;
  // the card then draws nothing.
  const todo = useTasks((state) => state.todosById.get(todoId));
  return todo && <Card todo={todo} />;
});

function Card({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  const { id, title } = todo;
  const isPhone = useIsMobile();
  // Takes from the store what concerns this card, as plain booleans and the day, rather than whole
  // selections that change with other cards.
  const { isSelected, isInBatch, isRenaming, isDragged, today } = useTaskParts((state) => ({
    isSelected: state.selectedTodoId === id,
    isInBatch: state.batchSelection.has(id),
    isDragged: state.draggedTodoId === id,
    today: state.today,
    isRenaming: state.renamingTodoId === id,
  }));
  // The rest, `drag`, holds the event handlers; the named values describe the card as a drop
  // target.
  const { isDragTarget, isNestTarget, dragInsertPosition, ...drag } = useTaskDrag(todo);
  // The parts that a screen reader hears in place of the card's content. Empty ones, such as the
  // due label of a task without a date, are filtered out before joining.
  const name = [
    title,
    quadrantStyle(todo.importance, todo.urgency).label,
    dueLabel(todo.due_date, todo.due_time),
  ];
  const { firstTitle, rename } = useRename(todo, isRenaming);

  // Keys count only when the card itself has the focus, so typing in the rename field or pressing
  // an inner button does not trigger task commands. For the same reason a click does not select
  // while renaming. `|| undefined` removes an attribute altogether where `false` would be written
  // out as text and still match a selector for its presence. A drop target without an insert
  // position is marked `into`.
  return (
    // biome-ignore lint/a11y/useSemanticElements: as a button it would hide its own buttons from screen readers
    <div
      className="board-card"
      role="group"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the card takes the task keys
      tabIndex={0}
      aria-label={name.filter(Boolean).join("，")}
      aria-current={isSelected || undefined}
      data-task-id={id}
      data-batch={isInBatch || undefined}
      data-dragged={isDragged || undefined}
      data-done={todo.completed || undefined}
      data-unanchored={isSelected || todo.pinned || undefined}
      data-drop={isDragTarget ? (dragInsertPosition ?? "into") : undefined}
      draggable={!isPhone && !isRenaming && todo.access_role !== "viewer"}
      onClick={(event) => !isRenaming && store.selectTodoRow(event, todo)}
      onKeyDown={(event) => event.target === event.currentTarget && handleTodoRowKey(store, event, todo)}
      onContextMenu={(event) => store.openTaskMenu(event, todo)}
      onDragStart={(event) => drag.onDragStart(event, todo)}
      onDragEnd={drag.onDragEnd}
      onDragOver={(event) => drag.onDragOverTask(event, todo)}
      onDrop={(event) => drag.onDropOnTask(event, todo)}
    >
      <TaskCheckBox todo={todo} label="完成任务" onToggle={() => store.toggleTodoCompleted(id)} />
      <div className="board-card-text">
        <div className="flex items-start gap-1.5">
          {isRenaming ? (
            <RenameField
              label={`重命名任务：${title}`}
              name={title}
              value={firstTitle}
              onRename={rename}
              onCancel={rename}
            />
          ) : (
            <span className="board-card-title">{title}</span>
          )}
          {todo.pending_sync && (
            <CloudUpload
              size={13}
              role="img"
              aria-label="等待联网同步"
              className="mt-1 shrink-0 text-warning"
            />
          )}
          {todo.pinned && (
            <Pin size={12} role="img" aria-label="已置顶" className="mt-1 shrink-0 text-faint" />
          )}
        </div>
        <CardDetails todo={todo} today={today} />
      </div>
      <TaskMenuButton onOpen={(event) => store.openTaskMenu(event, todo)} />
    </div>
  );
}

function CardDetails({ todo, today }: { todo: Todo; today: string }) {
  // `NO_SUBTASKS` is one shared value; a literal `[]` would be a new reference at each read and
  // look like a change.
  const subtasks = useTasks((state) => state.subtasks.get(todo.id) ?? NO_SUBTASKS);
  const due = dueLabel(todo.due_date, todo.due_time);
  // Tags that mark a source are left out here, so a task with no others counts as having none.
  const tags = splitCodes(todo.tags).filter((tag) => !isSourceTag(tag));
  // Checked before drawing, so that no empty row takes up space under the title.
  if (!due && tags.length + subtasks.length === 0) return null;
  const done = subtasks.filter(({ completed }) => completed).length;
  // Overdue goes before today, so a task due earlier today can already be red if `isOverdue` says
  // so. Of the tags `a`, `b` and `c` the first two are shown. With one of three subtasks completed
  // the count reads `1/3`.
  return (
    <div className="board-card-details">
      {due && (
        <span
          className={
            isOverdue(todo, today) ? "text-danger" : dueDayOf(todo) === today ? "text-accent" : "text-muted"
          }
        >
          {due}
        </span>
      )}
      {tags.slice(0, 2).map((tag) => (
        <span key={tag} className="truncate">
          #{tag}
        </span>
      ))}
      {subtasks.length > 0 && (
        <span className="whitespace-nowrap">
          {done}/{subtasks.length} 子任务
        </span>
      )}
    </div>
  );
}
