/*
 * Draws the small facts of a task: date, list, assignee, tags, subtask progress and marks. Some
 * depend on the switches in `shown` as well as on the task having the value, while source tags,
 * the reminder, the place and the repeat mark show whenever the task has them. The fold state
 * belongs to the parent row, so the progress button only reports a press.
 */
import { isSourceTag, splitCodes } from "common/task-codes";
import type { Todo } from "common/tasks";
import { Bell, ChevronDown, ChevronRight, MapPin, Repeat, UserRound } from "lucide-react";
import type { TodoRowDetails } from "../rules/options";

interface TaskRowDetailsProps {
  todo: Todo;
  subtasks: Todo[];
  shown: TodoRowDetails;
  isGivenUp: boolean;
  /**
   * Ready-made text; an empty one draws no date even when dates are switched on.
   */
  date: string;
  listName: string;
  isOpen: boolean;
  onToggleOpen(): void;
}

/** What stands at the end of a task's row, or below its title on phones. */
export function TaskRowDetails(props: TaskRowDetailsProps) {
  const { todo, subtasks, shown, isGivenUp, date, listName, isOpen, onToggleOpen } = props;
  const tags = splitCodes(todo.tags);
  // Only the first ordinary tag is written out and the rest are counted: tags a, b and c give "a"
  // and "+2". The tooltip still names all tags, source tags included.
  const [firstTag, ...moreTags] = tags.filter((tag) => !isSourceTag(tag));
  const done = subtasks.filter((subtask) => subtask.completed).length;
  // Three subtasks with one completed give "1/3". Only the subtasks passed in count, not those
  // nested deeper.
  const progress = `${done}/${subtasks.length}`;
  // Stands in for a missing or empty place name in the reminder tooltip.
  const place = todo.location_name || "指定位置";
  return (
    <div className="task-details">
      {isGivenUp && <span className="task-source">不做</span>}
      {shown.date && date && <span className="task-date">{date}</span>}
      {shown.list && (
        <span className="task-list-name" title={`清单：${listName}`}>
          {listName}
        </span>
      )}
      {shown.assignee && todo.assignee_id && (
        <span className="task-assignee" title={`负责人：${todo.assignee_name || "清单成员"}`}>
          <UserRound size={12} aria-hidden="true" />
          {todo.assignee_name || "已分配"}
        </span>
      )}
      {tags.filter(isSourceTag).map((source) => (
        <span key={source} className="task-source">
          {source}
        </span>
      ))}
      {shown.tags && firstTag && (
        <span className="task-tag" title={tags.join("、")}>
          <span>{firstTag}</span>
          {moreTags.length > 0 && `+${moreTags.length}`}
        </span>
      )}
      {shown.subtasks && subtasks.length > 0 && (
        <button
          type="button"
          className="task-progress"
          title={`子任务 ${progress}`}
          aria-expanded={isOpen}
          onClick={(event) => {
            // Without this the click would also reach the row around the button and select the
            // task.
            event.stopPropagation();
            onToggleOpen();
          }}
        >
          {isOpen ? (
            <ChevronDown size={12} aria-hidden="true" />
          ) : (
            <ChevronRight size={12} aria-hidden="true" />
          )}
          {progress}
        </button>
      )}
      {todo.reminder && (
        <span className="task-mark" title="已设置提醒">
          <Bell size={13} role="img" aria-label="已设置提醒" />
        </span>
      )}
      {todo.location_trigger && (
        <span
          className="task-mark"
          title={todo.location_trigger === "enter" ? `到达${place}时提醒` : `离开${place}时提醒`}
        >
          <MapPin size={13} role="img" aria-label="位置提醒" />
        </span>
      )}
      {todo.repeat_rule && (
        <span className="task-mark" title="重复任务">
          <Repeat size={13} role="img" aria-label="重复任务" />
        </span>
      )}
    </div>
  );
}
