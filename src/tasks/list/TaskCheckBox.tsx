import type { Todo } from "common/tasks";
import { useRef } from "react";
import { quadrantStyle } from "../rules/quadrants";
import "./TaskCheckBox.css";

const DOUBLE_CLICK_MS = 500;

interface TaskCheckBoxProps {
  todo: Pick<Todo, "title" | "completed" | "importance" | "urgency">;
  /** The accessible name, where the task's title stands beside the box anyway. */
  label?: string;
  disabled?: boolean;
  onToggle(): void;
}

/** The round box in the colour of the task's quadrant. */
export function TaskCheckBox({ todo, label, disabled, onToggle }: TaskCheckBoxProps) {
  const { label: quadrant, color } = quadrantStyle(todo.importance, todo.urgency);
  const name = todo.completed ? `恢复任务：${todo.title}` : `完成任务：${todo.title}，${quadrant}`;
  const pressedAt = useRef(Number.NEGATIVE_INFINITY);
  return (
    <button
      type="button"
      className="task-check"
      data-done={todo.completed || undefined}
      style={{ color }}
      title={label ?? (todo.completed ? "恢复任务" : `${quadrant}，点击完成`)}
      aria-label={label ?? name}
      disabled={disabled}
      // Held down, Enter would press it again and again.
      onKeyDown={(event) => event.repeat && event.key === "Enter" && event.preventDefault()}
      onClick={(event) => {
        event.stopPropagation();
        // A double click is one press. Browsers also count quick clicks on rows that move up under the pointer.
        const isSecond = event.detail > 1 && event.timeStamp - pressedAt.current < DOUBLE_CLICK_MS;
        pressedAt.current = event.timeStamp;
        if (!isSecond) onToggle();
      }}
    >
      <svg viewBox="0 0 20 20" aria-hidden="true">
        <circle cx="10" cy="10" r="8.25" />
        <path d="m6.4 10.3 2.5 2.5 4.8-5.1" pathLength="1" />
      </svg>
    </button>
  );
}
