/*
 * Offers the choice of grouping as radio buttons and the choice of sorting as a select with a
 * direction button. It holds no choice itself: the current values come in as props, each change
 * goes out through a callback, and the controls show it once the parent passes the new value back.
 */
import { ArrowDown, ArrowUp, Check } from "lucide-react";
import { useId } from "react";
import { Button, classes, Select } from "@/core/ui";
import {
  type SortDirection,
  sortDirectionLabel,
  TODO_GROUP_OPTIONS,
  TODO_SORT_OPTIONS,
  type TodoGroupBy,
  type TodoSortBy,
} from "../rules/todo-view-options";

interface TodoGroupSortControlsProps {
  groupBy: TodoGroupBy;
  onGroupChange(groupBy: TodoGroupBy): void;
  sortBy: TodoSortBy;
  onSortChange(sortBy: TodoSortBy): void;
  direction: SortDirection;
  /**
   * Receives the direction to change to, the opposite of the current one: a press while "asc" is
   * set passes "desc". Sorting by "order" disables the button, so no call comes then.
   */
  onDirectionChange(direction: SortDirection): void;
  /** Takes away the choice of grouping; sorting stays. */
  disabled?: boolean;
}

const LEGEND = "mb-1.5 font-medium text-muted text-sm";

/**
 * Disabling covers the first fieldset alone, and the browser passes it on to the radio buttons
 * inside. The hint below them shows only for the "default" grouping.
 */
export function TodoGroupSortControls(props: TodoGroupSortControlsProps) {
  const { groupBy, sortBy, direction, disabled = false } = props;
  // Radio buttons with the same name exclude one another, so a unique name keeps two copies of
  // these controls on one page apart.
  const group = useId();
  // Names the direction now in force, not the one a press would bring. The wording depends on the
  // sort field as well, so both are passed.
  const directionLabel = sortDirectionLabel(sortBy, direction);
  return (
    <div className="flex flex-col gap-3">
      <fieldset disabled={disabled} className="disabled:opacity-50">
        <legend className={LEGEND}>任务分组</legend>
        <div role="radiogroup" aria-label="分组方式" className="grid grid-cols-2 gap-1">
          {TODO_GROUP_OPTIONS.map(({ value, label }) => (
            <label
              key={value}
              className={classes(
                "relative flex h-8 cursor-pointer items-center justify-between rounded-md px-2.5 text-sm transition-colors max-md:h-11",
                value === groupBy ? "bg-accent-soft text-accent" : "text-ink hover:bg-hover",
              )}
            >
              <input
                type="radio"
                name={group}
                className="peer sr-only"
                checked={value === groupBy}
                onChange={() => props.onGroupChange(value)}
              />
              <span className="absolute inset-0 rounded-md outline-accent peer-focus-visible:outline-2" />
              {label}
              {value === groupBy && <Check size={14} aria-hidden="true" />}
            </label>
          ))}
        </div>
        {groupBy === "default" && (
          <p className="mt-1.5 text-faint text-xs">待办与日历订阅分别成组，可独立收起。</p>
        )}
      </fieldset>
      <fieldset>
        <legend className={LEGEND}>组内排序</legend>
        <div className="flex gap-2">
          <Select
            aria-label="排序方式"
            value={sortBy}
            onChange={(event) => props.onSortChange(event.target.value as TodoSortBy)}
          >
            {TODO_SORT_OPTIONS.map(({ value, label }) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
          </Select>
          <Button
            className="min-w-28"
            icon={direction === "asc" ? <ArrowUp size={14} /> : <ArrowDown size={14} />}
            aria-label={`排序方向：${directionLabel}`}
            disabled={sortBy === "order"}
            onClick={() => props.onDirectionChange(direction === "asc" ? "desc" : "asc")}
          >
            {directionLabel}
          </Button>
        </div>
      </fieldset>
    </div>
  );
}
