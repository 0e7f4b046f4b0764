import { splitCodes } from "common/task-codes";
import type { Todo, TodoList } from "common/tasks";
import { withoutEscapes } from "common/text";
import { CloudUpload, CornerLeftUp, Pin } from "lucide-react";
import { type DragEvent, type KeyboardEvent, type MouseEvent, type ReactNode, useState } from "react";
import { TaskMenuButton } from "../menu/TaskMenuButton";
import { dateRangeLabel, dueDayOf, isOverdue } from "../rules/dates";
import { listLabel } from "../rules/lists";
import { MAX_TODO_DEPTH, type TodoRowDetails } from "../rules/options";
import { quadrantStyle } from "../rules/quadrants";
import { AddSubtaskForm } from "./AddSubtaskForm";
import { RenameField } from "./RenameField";
import { TaskCheckBox } from "./TaskCheckBox";
import { TaskRowDetails } from "./TaskRowDetails";
import "./TodoTaskRow.css";

interface TodoTaskRowProps {
  todo: Todo;
  subtasks: Todo[];
  lists: TodoList[];
  rowDetails: TodoRowDetails;
  /** The local day, by which dates are named and fall overdue. */
  today: string;
  /** 0 for a top-level row. */
  depth?: number;
  isRenaming: boolean;
  /** Open in the detail panel. */
  isSelected?: boolean;
  isBatchSelected?: boolean;
  isDragged?: boolean;
  isDragTarget?: boolean;
  /** The dragged task would become a subtask of this one. */
  isNestTarget?: boolean;
  dragInsertPosition?: "before" | "after" | null;
  onToggle(): void;
  onSelect(event: MouseEvent, todo: Todo): void;
  onKeyDown(event: KeyboardEvent, todo: Todo): void;
  onContextMenu(event: MouseEvent, todo: Todo): void;
  onStartRename(todo: Todo): void;
  /** What the rename field starts with. */
  firstTitle?: string;
  onRename(title: string): void;
  onCancelRename(): void;
  onDragStart(event: DragEvent, todo: Todo): void;
  onDragEnd(): void;
  onDragOverTask(event: DragEvent, todo: Todo): void;
  onDropOnTask(event: DragEvent, todo: Todo): void;
  onPromoteSubtask(todo: Todo): void;
  onAddSubtask(title: string): void;
  renderSubtask(subtask: Todo, depth: number): ReactNode;
}

/** One task with its subtasks below it. What a press, a key or a drop means is for the page to say. */
export function TodoTaskRow(props: TodoTaskRowProps) {
  const { todo, subtasks, depth = 0, isRenaming, isSelected, isNestTarget } = props;
  const [isFolded, setFolded] = useState(false);
  const isReadOnly = todo.access_role === "viewer";
  const date = dateRangeLabel(todo);
  const overdue = isOverdue(todo, props.today);
  const listName = listLabel(props.lists, todo.list_id);
  // A subtask stays below its parent, while other tasks have a view for those that are given up.
  const isGivenUp = todo.abandoned && depth > 0;
  const tags = splitCodes(todo.tags).join("、");
  const name = [
    todo.title,
    quadrantStyle(todo.importance, todo.urgency).label,
    isGivenUp && "不做",
    date,
    tags && `标签 ${tags}`,
    listName && `清单 ${listName}`,
  ];

  return (
    <div className="task" data-unanchored={isSelected || todo.pinned || undefined}>
      {/* biome-ignore lint/a11y/useSemanticElements: as a button it would hide its own buttons from screen readers */}
      <div
        className="task-row"
        role="group"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the row takes the task keys
        tabIndex={0}
        aria-label={name.filter(Boolean).join("，")}
        aria-current={isSelected || undefined}
        data-task-id={todo.id}
        data-done={todo.completed || isGivenUp || undefined}
        data-overdue={overdue || undefined}
        data-today={(!todo.completed && dueDayOf(todo) === props.today) || undefined}
        data-dragged={props.isDragged || undefined}
        data-batch={props.isBatchSelected || undefined}
        data-nest={isNestTarget || undefined}
        data-insert={(props.isDragTarget && !isNestTarget && props.dragInsertPosition) || undefined}
        draggable={!isReadOnly && !isRenaming}
        onClick={(event) => !isRenaming && props.onSelect(event, todo)}
        onDoubleClick={(event) => {
          event.stopPropagation();
          // Two quick clicks on the check box or the fold arrow are no wish for a new title.
          const onButton = event.target instanceof Element && event.target.closest("button");
          if (!onButton && !isRenaming) props.onStartRename(todo);
        }}
        // A key pressed on a button inside the row is for that button.
        onKeyDown={(event) => event.target === event.currentTarget && props.onKeyDown(event, todo)}
        onContextMenu={(event) => props.onContextMenu(event, todo)}
        onDragStart={(event) => props.onDragStart(event, todo)}
        onDragEnd={props.onDragEnd}
        onDragOver={(event) => props.onDragOverTask(event, todo)}
        onDrop={(event) => props.onDropOnTask(event, todo)}
      >
        <TaskCheckBox todo={todo} onToggle={props.onToggle} />
        <div className="task-text">
          <div className="task-heading">
            {todo.pinned && <Pin className="task-pin" size={13} role="img" aria-label="已置顶" />}
            {todo.pending_sync && (
              <CloudUpload className="task-pending" size={14} role="img" aria-label="等待联网同步" />
            )}
            {isRenaming ? (
              <RenameField
                label={`重命名任务：${todo.title}`}
                name={todo.title}
                value={props.firstTitle}
                onRename={props.onRename}
                onCancel={props.onCancelRename}
              />
            ) : (
              <span
                className="task-title"
                title={todo.description ? `${todo.title}\n${withoutEscapes(todo.description)}` : todo.title}
              >
                {todo.title}
              </span>
            )}
          </div>
          <TaskRowDetails
            todo={todo}
            subtasks={subtasks}
            shown={props.rowDetails}
            isGivenUp={isGivenUp}
            date={date}
            listName={listName}
            isOpen={!isFolded}
            onToggleOpen={() => setFolded(!isFolded)}
          />
        </div>
        {isNestTarget && <span className="task-nest">设为子任务</span>}
        {depth > 0 && !isReadOnly && (
          <button
            type="button"
            className="task-promote"
            title="提升一级"
            aria-label="提升一级"
            onClick={(event) => {
              event.stopPropagation();
              props.onPromoteSubtask(todo);
            }}
          >
            <CornerLeftUp size={14} aria-hidden="true" />
          </button>
        )}
        <TaskMenuButton onOpen={(event) => props.onContextMenu(event, todo)} />
      </div>
      {subtasks.length > 0 && !isFolded && (
        <div className="task-subtasks">
          {subtasks.map((subtask) => props.renderSubtask(subtask, depth + 1))}
          {depth < MAX_TODO_DEPTH && !isReadOnly && (
            <AddSubtaskForm parentId={todo.id} onAdd={props.onAddSubtask} />
          )}
        </div>
      )}
    </div>
  );
}
