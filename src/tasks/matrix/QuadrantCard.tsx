/*
 * Draws one task in a quadrant, with its tick box, title, flag menu and, if there are any, its due
 * date and tags. Dragging passes the task's id in two ways: in the drag data for the panel it is
 * dropped on, and in the matrix store for what is drawn meanwhile.
 */
import { splitCodes } from "common/task-codes";
import type { Todo } from "common/tasks";
import { memo } from "react";
import { Link } from "react-router";
import { useStore } from "zustand";
import { Chip, classes } from "@/core/ui";
import { TaskCheckBox } from "../list/TaskCheckBox";
import { isOverdue } from "../rules/dates";
import { FlagMenu } from "./FlagMenu";
import type { Matrix } from "./matrix-store";
import { cardDate } from "./quadrant-tasks";

interface QuadrantCardProps {
  todo: Todo;
  matrix: Matrix;
  today: string;
}

export const QuadrantCard = memo(function QuadrantCard({ todo, matrix, today }: QuadrantCardProps) {
  // Selects a yes or no instead of the id. When a drag starts, just the card whose answer changes
  // is drawn again, not the whole quadrant.
  const isDragged = useStore(matrix, (state) => state.draggedTodoId === todo.id);
  const date = cardDate(todo);
  const overdue = isOverdue(todo, today);
  // At most three tags fit the card; further ones are left out without a sign.
  const tags = splitCodes(todo.tags).slice(0, 3);

  return (
    <li
      className="quadrant-card"
      data-done={todo.completed || undefined}
      data-overdue={overdue || undefined}
      data-dragged={isDragged || undefined}
      draggable={todo.access_role !== "viewer"}
      onDragStart={(event) => {
        event.dataTransfer.effectAllowed = "move";
        // Drag data holds text alone, so the panel turns the id back into a number.
        event.dataTransfer.setData("text/plain", String(todo.id));
        matrix.setState({ draggedTodoId: todo.id });
      }}
      onDragEnd={() => matrix.setState({ draggedTodoId: null })}
    >
      <TaskCheckBox todo={todo} onToggle={() => matrix.toggleTodo(todo)} />
      <Link to={`/todos?todo=${todo.id}`} draggable={false} className="quadrant-card-title">
        {todo.title}
      </Link>
      <FlagMenu todo={todo} matrix={matrix} />
      {(date || tags.length > 0) && (
        <div className="quadrant-card-details">
          {date && <span className={classes("tabular-nums", overdue && "text-danger")}>{date}</span>}
          {tags.map((tag) => (
            <Chip key={tag}>{tag}</Chip>
          ))}
        </div>
      )}
    </li>
  );
});
