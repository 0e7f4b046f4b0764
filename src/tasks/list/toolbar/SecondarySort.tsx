/*
 * Lets the user choose a second sort field and its direction, which go straight into the store.
 * The controls stay folded behind a button whose text tells whether a second sorting is in use.
 */
import { ArrowDown, ArrowUp } from "lucide-react";
import { useState } from "react";
import { Button, IconButton, Select } from "@/core/ui";
import type { SecondarySortBy } from "../../rules/todo-view-options";
import { useTasks, useTasksStore } from "../../state/TasksProvider";

/**
 * "none" is a real choice here: it turns the second sorting off and disables the direction button.
 */
const CHOICES: { value: SecondarySortBy; label: string }[] = [
  { value: "none", label: "不使用次排序" },
  { value: "due", label: "其次按日期" },
  { value: "priority", label: "其次按重要/紧急" },
  { value: "title", label: "其次按标题" },
  { value: "created", label: "其次按创建时间" },
  { value: "modified", label: "其次按修改时间" },
];

/** Decides where the first sorting leaves tasks level. */
export function SecondarySort() {
  const store = useTasksStore();
  // Taken out of the choices, since tasks level in the first sorting would be level in the same
  // field again. With "due" first, five of the six choices remain.
  const primary = useTasks((state) => state.sortBy);
  const sortBy = useTasks((state) => state.secondarySortBy);
  // The button writes the opposite value, so a press while ascending stores "desc".
  const isAscending = useTasks((state) => state.secondarySortDirection === "asc");
  // Local to this component, so it starts folded on each mount, even when a second sorting is set.
  const [isOpen, setOpen] = useState(false);
  return (
    <div className="-mt-1 flex flex-col gap-1">
      <Button
        kind="quiet"
        size="sm"
        title="配置次排序"
        aria-expanded={isOpen}
        className="-ml-2 self-start"
        onClick={() => setOpen(!isOpen)}
      >
        {sortBy === "none" ? "+ 次排序" : "主 + 次"}
      </Button>
      {isOpen && (
        <div className="flex gap-2">
          <Select
            aria-label="次排序"
            title="同一主排序结果下使用次排序"
            value={sortBy}
            onChange={({ target }) => store.setState({ secondarySortBy: target.value as SecondarySortBy })}
          >
            {CHOICES.filter(({ value }) => value !== primary).map(({ value, label }) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
          </Select>
          <IconButton
            label="切换次排序方向"
            title={isAscending ? "次排序当前顺序，点击反向" : "次排序反向，点击恢复"}
            disabled={sortBy === "none"}
            onClick={() => store.setState({ secondarySortDirection: isAscending ? "desc" : "asc" })}
          >
            {isAscending ? <ArrowUp size={16} /> : <ArrowDown size={16} />}
          </IconButton>
        </div>
      )}
    </div>
  );
}
